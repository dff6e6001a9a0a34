/*
 * Loads, stores and edits the language that options hold. Copies of a field share the language, so
 * it is not changed in place: loading and the debug option both prepare another object and then
 * swap the pointer. The kind is written before the language, since loading must know which class
 * to create.
 */
#include "Options/OcrLanguageField.h"

#include "OptionKernel/DebugOption/SettingForm.h"
#include "Options/OcrLanguage.h"

#include <Kavari/IOcrOptions.h>

namespace Kavari {

namespace {

/// The object to load: what the stored form says nothing of stays as it is.
VObj::CPtr<IOcrLanguage> MakeToLoad(bool isTextLanguage, const VObj::CPtr<const IOcrLanguage>& present) {
    // True when the present language is of the wanted kind: a text language answers false while
    // isTextLanguage is true. Only then is a clone of use as the start; otherwise a new, empty
    // object of the wanted kind is made.
    if (present && present->IsLanguageDatabaseLanguage() != isTextLanguage) {
        return present->Clone();
    }
    if (isTextLanguage) {
        return VObj::Make<CTextLanguageOcrLanguage>();
    }
    return VObj::Make<CLanguageDatabaseOcrLanguage>();
}

}  // namespace

COcrLanguageField::COcrLanguageField(VObj::CUnicodeStringView name)
    : language(VObj::Make<CLanguageDatabaseOcrLanguage>(IOcrLanguage::Names{VObj::CUnicodeString(name)})) {}

void COcrLanguageField::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    if (archive.IsStoring()) {
        archive.Store(!language->IsLanguageDatabaseLanguage());
        archive.Store(*language);
    } else {
        const VObj::CPtr<IOcrLanguage> loaded = MakeToLoad(archive.Load<bool>(), language);
        loaded->Serialize(archive);
        // Replaced only after the whole record was read, so an exception before this keeps the old
        // language.
        language = loaded;
    }
}

void COcrLanguageField::Serialize(CArchiveNode& node) {
    // When loading, the language is not touched here, so a field that holds none can be loaded
    // too.
    bool isTextLanguage = node.IsStoring() && !language->IsLanguageDatabaseLanguage();
    node.SerializeValue(u"isTextLanguage", isTextLanguage);
    // Storing needs a clone because the held language is const, while SerializeObject takes an
    // object that it may change.
    const VObj::CPtr<IOcrLanguage> exchanged =
        node.IsStoring() ? language->Clone() : MakeToLoad(isTextLanguage, language);
    if (node.SerializeObject(u"language", dynamic_cast<ISerializable&>(*exchanged))) {
        language = exchanged;
    }
}

bool COcrLanguageField::Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output,
                                const COcrLanguageField& defaultValue) {
    if (!language->IsLanguageDatabaseLanguage()) {
        return false;
    }
    IOcrLanguage::Names names = language->GetLanguageNames();
    const bool isHandled =
        Settings::Process(u"Names", request, depth, output, names, defaultValue.language->GetLanguageNames());
    if (isHandled && request.mode == TDebugOptionMode::Set) {
        // The constructor sorts the new names but starts without dictionaries, so these are
        // carried over from the old language.
        const auto changed = VObj::Make<CLanguageDatabaseOcrLanguage>(std::move(names));
        changed->GetDictionariesRef() = language->GetDictionaries();
        language = changed;
    }
    return isHandled;
}

// g++ 12 overlooks that the overrides of blocks need them.
template COcrLanguageField GetLanguageField(const IOcrOptions& options);
template void SetLanguageField(IOcrOptions& options, const COcrLanguageField& language);

}  // namespace Kavari
