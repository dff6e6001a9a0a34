#pragma once

#include <Kavari/IDocumentSupport.h>

namespace Kavari {

class CBatchSupport final : public IDocumentSupport {
public:
    void DeleteFolderContents(VObj::CUnicodeStringView folder) override;
    VObj::CUnicodeString GetPageFolder(const IDocumentPage& page) override;
    int32_t GetForeignSessionCount(IDocument& document) override;

    VObj::CPtr<IOcrLanguage> CreateLanguage(bool several, const ILanguageDatabase& database) override;
    VObj::CArray<VObj::CUnicodeString> GetSystemLanguages(const ILanguageDatabase& database) override;
    VObj::CArray<VObj::CUnicodeString> GetSystemLanguagesExtended(const ILanguageDatabase& database) override;
    bool AreOcrLanguagesAvailable(IDocumentOptions& options) override;
    bool IsEastAsianLanguageName(VObj::CUnicodeStringView name) override;
    bool IsEastAsianLanguageId(uint16_t id) override;
    bool IsThaiLanguageId(uint16_t id) override;
    bool IsHistoricLanguageName(VObj::CUnicodeStringView name) override;
    bool IsSimpleNonAsianLanguage(const IStdLanguage& language) override;
    TTextGraphicsType GetTextGraphicsTypeForBlock(const INullableOcrOptions& block) override;
    TTextGraphicsType GetTextGraphicsTypeForOcrOptions(const IOcrOptions& options) override;
    TTextGraphicsType CombineTextGraphicsTypes(const VObj::CArray<TTextGraphicsType>& types) override;

    bool IsPagesLockedError(const std::exception& exception) override;
    bool IsPagesDeletedError(const std::exception& exception) override;
    bool IsConvertFromOldVersionError(const std::exception& exception) override;
    bool IsBadHeaderError(const std::exception& exception) override;
    VObj::CUnicodeString GetPagesDeletedMessage() override;

    bool DetectPdfPageTypes(VObj::CUnicodeStringView path,
                            const VObj::CPtr<IDocumentAddImagesCallback>& callback) override;
    bool QueryPdfDocumentFlag(VObj::CUnicodeStringView path,
                              const VObj::CPtr<IDocumentAddImagesCallback>& callback) override;
    int32_t GetImageFilePageCount(VObj::CUnicodeStringView path, VObj::CUnicodeStringView displayName,
                                  const VObj::CPtr<IDocumentAddImagesCallback>& callback) override;
    bool CheckPdfPassword(VObj::CUnicodeStringView path,
                          const VObj::CPtr<IDocumentAddImagesCallback>& callback) override;
    VObj::CPtr<Export::IPdfOutlineExtractor> CreatePdfOutlineExtractor(const CDocumentPagesArray& pages,
                                                                       IPdfAttachments& attachments) override;
};

}  // namespace Kavari
