/*
 * Keeps the passwords and permissions of PDF export. The public methods that set or clear a
 * password all end in ChangePassword, which overwrites the old text, stores the new one and
 * updates the flag beside it. Text and flag are separate because a password may be set and yet be
 * empty. When settings are copied, the Keep helpers bring the target's flag into line after the
 * texts have gone over.
 */
#include "Options/Export/PdfSecuritySettings.h"

#include "Options/Export/DefaultExportOptions.h"

#include <cstring>

namespace Kavari {

namespace {

/// Leaves nothing of the password in memory.
void Wipe(VObj::CUnicodeString& password) noexcept {
    // An ordinary memset might be optimised away, as nothing reads the text afterwards. The length
    // is in bytes, 16 for 8 characters, and must be taken before clear sets the size to 0.
    explicit_bzero(password.data(), password.size() * sizeof(char16_t));
    password.clear();
}

// Passwords are copied first. One that isn't there is then cleared; an empty one counts as unchanged where there was
// none, and is still to be set.

void KeepOwnerPassword(IPdfSecuritySettings& settings, bool hasPassword) {
    if (!hasPassword) {
        settings.ClearOwnerPassword();
    } else if (!settings.HasOwnerPassword()) {
        settings.SetOwnerPassword({});
    }
}

void KeepUserPassword(IPdfSecuritySettings& settings, bool hasPassword) {
    if (!hasPassword) {
        settings.ClearUserPassword();
    } else if (!settings.HasUserPassword()) {
        settings.SetUserPassword({});
    }
}

}  // namespace

// The body runs before the members are destroyed, while both texts are still there to overwrite.
CPdfSecuritySettings::~CPdfSecuritySettings() {
    Wipe(values.ownerPassword);
    Wipe(values.userPassword);
}

void CPdfSecuritySettings::ChangePassword(bool& hasPassword, VObj::CUnicodeString& password,
                                          const VObj::CUnicodeString* changed) {
    // Stops when the same password is set already or when there is none to clear. An empty text on
    // an object without a password goes on, since the flag still has to turn true.
    if (changed != nullptr ? hasPassword && password == *changed : !hasPassword) {
        return;
    }
    // Copying may run out of memory, so it comes before anything is changed: if it throws, the old
    // password and its flag are still in place.
    VObj::CUnicodeString next = changed != nullptr ? *changed : VObj::CUnicodeString();
    // Created after the early return, so an unchanged password makes no sender. It lives until
    // both text and flag have their new values.
    const COptionsNotifySender sender(*this);
    Wipe(password);
    password = std::move(next);
    hasPassword = changed != nullptr;
}

void CPdfSecuritySettings::SetUserPassword(const VObj::CUnicodeString& value) {
    ChangePassword(values.hasUserPassword, values.userPassword, &value);
}

void CPdfSecuritySettings::ClearUserPassword() {
    ChangePassword(values.hasUserPassword, values.userPassword, nullptr);
}

void CPdfSecuritySettings::SetOwnerPassword(const VObj::CUnicodeString& value) {
    ChangePassword(values.hasOwnerPassword, values.ownerPassword, &value);
}

void CPdfSecuritySettings::ClearOwnerPassword() {
    ChangePassword(values.hasOwnerPassword, values.ownerPassword, nullptr);
}

const COptionTable& CPdfSecuritySettings::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        CFields::Value<&CValues::hasOwnerPassword, &IInterface::HasOwnerPassword, KeepOwnerPassword>(
            u"SetOwnerPassword")
            .NoKey(),
        CFields::Value<&CValues::hasUserPassword, &IInterface::HasUserPassword, KeepUserPassword>(u"SetUserPassword")
            .NoKey(),
        KAVARI_FIELD(OwnerPassword, ownerPassword),
        KAVARI_FIELD(UserPassword, userPassword),
        KAVARI_FIELD(PrintSettings, printSettings).Item(u"printSecuritySettings"),
        KAVARI_FIELD(IsModifyContentsAllowed, isModifyContentsAllowed),
        KAVARI_FIELD(IsFillFormAllowed, isFillFormAllowed),
        KAVARI_FIELD(IsModifyInteractiveContentAllowed, isModifyInteractiveContentAllowed),
        KAVARI_FIELD(IsAssembleDocumentAllowed, isAssembleDocumentAllowed),
        KAVARI_FIELD(IsAllowInformationCopy, isAllowInformationCopy).Item(u"allowInformationCopy"),
        KAVARI_FIELD(IsAllowDisabilityAccess, isAllowDisabilityAccess).Item(u"allowDisabilityAccess"),
        KAVARI_FIELD(EncryptionType, encryptionType),
        KAVARI_FIELD(Rc4KeyLength, rc4KeyLength),
        KAVARI_FIELD(EncryptionScope, encryptionScope).Item(u"documentEncryptionType"),
    };
    // These are positions in the fields above, so a field inserted there means renumbering here.
    // The texts, 3 and 4, go before the flags, 1 and 2. If the target has a password and the
    // source has none, copying the empty text leaves the target's flag on, and the flag's entry
    // then clears it; the other way round, the flag would be wrong at the end.
    static constexpr uint8_t copyOrder[] = {0, 3, 4, 1, 2, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14};
    static constexpr COptionTable table({.fields = fields, .copyOrder = copyOrder});
    return table;
}

const IPdfSecuritySettings* CPdfSecuritySettings::Defaults() const {
    return DefaultExportOptions().GetPdfOptions()->GetSecuritySettings();
}

}  // namespace Kavari
