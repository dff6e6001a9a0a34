/*
 * Declares the password, permission and encryption settings of PDF export. Most options get their
 * accessors from macros, but the passwords have methods written out, because a text and the flag
 * that says it is set must change together. ChangePassword is the common path for that, with a
 * null pointer standing for clearing.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"

#include <Kavari/Export/IPdfExportOptions.h>

namespace Kavari {

// A new object has no passwords, asks for no encryption and has all its permission flags on.
struct CPdfSecuritySettingsValues {
    VObj::CEnumSet<TPdfSecuritySettingsAttribute> attributes;
    // Tells no password from an empty one: the text has length 0 in both cases, and the flag is
    // true just in the second.
    bool hasOwnerPassword = false;
    bool hasUserPassword = false;
    VObj::CUnicodeString ownerPassword;
    VObj::CUnicodeString userPassword;
    TPdfPrintSecurity printSettings = TPdfPrintSecurity::HighResolution;
    bool isModifyContentsAllowed = true;
    bool isFillFormAllowed = true;
    bool isModifyInteractiveContentAllowed = true;
    bool isAssembleDocumentAllowed = true;
    bool isAllowInformationCopy = true;
    bool isAllowDisabilityAccess = true;
    TPdfEncryptionType encryptionType = TPdfEncryptionType::None;
    int32_t rc4KeyLength = 0;
    TPdfEncryptionScope encryptionScope = TPdfEncryptionScope::AllContent;
};

/// "Kavari.PdfSecuritySettings". Nothing of a password may reach a message or a trace.
class CPdfSecuritySettings final : public TOptions<IPdfSecuritySettings, CPdfSecuritySettingsValues> {
public:
    using TOptions::TOptions;
    // Written out because the passwords have to be overwritten before their memory is given back.
    ~CPdfSecuritySettings() override;

    KAVARI_OPTION_FIELD(Attributes, attributes)

    bool HasUserPassword() const override { return values.hasUserPassword; }
    // An empty result doesn't show whether a password is set; HasUserPassword does. The reference
    // leads into this object, so setting or clearing the password changes the text behind it.
    const VObj::CUnicodeString& GetUserPassword() const override { return values.userPassword; }
    void SetUserPassword(const VObj::CUnicodeString& value) override;
    // Turns the flag off, which setting an empty text doesn't do.
    void ClearUserPassword() override;
    bool HasOwnerPassword() const override { return values.hasOwnerPassword; }
    const VObj::CUnicodeString& GetOwnerPassword() const override { return values.ownerPassword; }
    void SetOwnerPassword(const VObj::CUnicodeString& value) override;
    void ClearOwnerPassword() override;

    KAVARI_OPTION_FIELD(PrintSettings, printSettings)
    KAVARI_OPTION_FIELD(IsModifyContentsAllowed, isModifyContentsAllowed)
    KAVARI_OPTION_FIELD(IsFillFormAllowed, isFillFormAllowed)
    KAVARI_OPTION_FIELD(IsModifyInteractiveContentAllowed, isModifyInteractiveContentAllowed)
    KAVARI_OPTION_FIELD(IsAssembleDocumentAllowed, isAssembleDocumentAllowed)
    KAVARI_OPTION_FIELD(IsAllowInformationCopy, isAllowInformationCopy)
    KAVARI_OPTION_FIELD(IsAllowDisabilityAccess, isAllowDisabilityAccess)
    KAVARI_OPTION_FIELD(EncryptionType, encryptionType)
    KAVARI_OPTION_FIELD(Rc4KeyLength, rc4KeyLength)
    KAVARI_OPTION_FIELD(EncryptionScope, encryptionScope)

private:
    /// Sets a password, or clears it.
    void ChangePassword(bool& hasPassword, VObj::CUnicodeString& password, const VObj::CUnicodeString* changed);

    const COptionTable& Table() const override;
    const IPdfSecuritySettings* Defaults() const override;
};

}  // namespace Kavari
