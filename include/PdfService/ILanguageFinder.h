#pragma once

#include <PdfService/IPdfDocument.h>

namespace PdfService {

/// How much of some texts is written in a language.
struct CLanguageShare {
    /// As in the language database.
    uint16_t languageId = 0;
    /// In bytes of UTF-8.
    int64_t length = 0;
};

/// "Export.PdfLanguageFinder": judges by the texts that a PDF file holds. Nothing is recognised.
class ILanguageFinder : public virtual VObj::IObject {
public:
    /// Each language once, in any order. Pages without a text add nothing. An index outside is an internal error.
    virtual VObj::CArray<CLanguageShare> FindLanguages(IPdfDocument& document,
                                                       const VObj::CArray<int32_t>& pageIndexes) = 0;
};

}  // namespace PdfService
