#include "Pdf/LanguageFinder.h"

#include "Pdf/Document.h"
#include "Pdf/PageReader.h"

#include <cstring>

namespace PdfService {

/// The page reader has the texts, and tells their languages at once. A page that it can't read has none.
VObj::CArray<CLanguageShare> CLanguageFinder::FindLanguages(IPdfDocument& document,
                                                            const VObj::CArray<int32_t>& pageIndexes) {
    CPdfFile& file = dynamic_cast<CPdfDocument&>(document).GetFile();
    CPageReader reader(file.GetContent());
    PdfReader::CRequest request{};
    request.task = PdfReader::ETask::FindLanguages;
    file.GetPassword().copy(request.password, sizeof(request.password) - 1);
    VObj::CMap<uint16_t, int64_t> lengths;
    for (const int32_t index : pageIndexes) {
        VObj::Verify(index >= 0 && index < file.GetPageCount());
        request.page = index;
        const VObj::CBytes found = reader.Ask(request).value_or(VObj::CBytes());
        for (std::size_t i = 0; i + sizeof(PdfReader::CLanguage) <= found.size(); i += sizeof(PdfReader::CLanguage)) {
            PdfReader::CLanguage language{};
            std::memcpy(&language, found.data() + i, sizeof(language));
            lengths[language.id] += std::max(language.length, 0);
        }
    }
    VObj::CArray<CLanguageShare> shares;
    for (const auto& [id, length] : lengths) {
        shares.push_back({id, length});
    }
    return shares;
}

}  // namespace PdfService
