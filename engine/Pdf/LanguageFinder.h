#pragma once

#include <PdfService/ILanguageFinder.h>

namespace PdfService {

/// "Export.PdfLanguageFinder"
class CLanguageFinder final : public ILanguageFinder {
public:
    VObj::CArray<CLanguageShare> FindLanguages(IPdfDocument& document,
                                               const VObj::CArray<int32_t>& pageIndexes) override;
};

}  // namespace PdfService
