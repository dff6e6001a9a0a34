/*
 * Creates languages of both kinds and exchanges a language pointer with either sort of archive.
 * Both ways of serializing go through a temporary COcrLanguageField, so the record has the same
 * form as a language inside options.
 */
#pragma once

#include "Options/OcrLanguage.h"
#include "Options/OcrLanguageField.h"

namespace Kavari {

class COcrLanguageCreator final : public IOcrLanguageCreator {
public:
    VObj::CPtr<IOcrLanguage> CreateFromNames(IOcrLanguage::Names names) override {
        return VObj::Make<CLanguageDatabaseOcrLanguage>(std::move(names));
    }
    VObj::CPtr<IOcrLanguage> CreateFromTextLanguage(VObj::CPtr<ITextLanguage> textLanguage) override {
        return VObj::Make<CTextLanguageOcrLanguage>(std::move(textLanguage));
    }
    void SerializeNamed(CArchiveNode& node, VObj::CPtr<const IOcrLanguage>& language) override {
        Exchange(node, language);
    }
    void SerializeBinary(VObj::CArchive& archive, VObj::CPtr<const IOcrLanguage>& language) override {
        Exchange(archive, language);
    }

private:
    template <class Archive>
    static void Exchange(Archive& archive, VObj::CPtr<const IOcrLanguage>& language) {
        // The caller's pointer may be null for loading but not for storing, where the field
        // dereferences it.
        COcrLanguageField field(language);
        field.Serialize(archive);
        language = field.Get();
    }
};

}  // namespace Kavari
