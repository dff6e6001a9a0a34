#include "Document/Processor/BatchSupport.h"

#include "Document/Batch/Batch.h"
#include "Document/Batch/DocumentFolder.h"
#include "Document/Page/BatchPage.h"
#include "Document/Pdf/PasswordCallbacks.h"
#include "Document/Pdf/PdfOutlineExtractor.h"
#include "Document/Pdf/PdfPageTypeDetector.h"
#include "Document/Records/PageWarnings.h"
#include "Document/Storage/BatchPageFileDataStorage.h"
#include "Foundation/ForeignCalls.h"
#include "Foundation/Messages.h"
#include "Library/DefaultOptions.h"
#include "Options/LanguageDatabase/DefaultLanguages.h"
#include "Options/LanguageDatabase/LanguageClassification.h"
#include "Options/Merge/OptionsMerge.h"
#include "Options/Translators/OcrOptionsTranslator.h"
#include "Options/Translators/RecognitionValues.h"

#include <DocumentProcessing/ILanguageServices.h>
#include <Image/IImageServices.h>
#include <Kavari/ErrorText.h>
#include <Kavari/IOcrLanguage.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

bool IsCheck(const std::exception& exception, const VObj::CError& error) {
    const auto* const check = dynamic_cast<const VObj::CCheckException*>(&exception);
    return check != nullptr && check->Is(error);
}

TTextGraphicsType CombineTypes(const VObj::CArray<int32_t>& types) {
    const auto services =
        VObj::CreateObject<DocumentProcessing::ILanguageServices>(u"DocumentProcessing.LanguageServices");
    return ToTextGraphicsType(services->ChooseTextGraphicsType(types));
}

TTextGraphicsType GetTextGraphicsType(const COcrOptionsTranslator& translator) {
    const auto services =
        VObj::CreateObject<DocumentProcessing::ILanguageServices>(u"DocumentProcessing.LanguageServices");
    return CombineTypes(services->GetTextGraphicsTypes(translator.CreateRecognizerParams(false)));
}

/// A PDF file that is looked into once.
class CInspectedPdf {
public:
    CInspectedPdf(VObj::CUnicodeStringView filePath, const VObj::CPtr<IDocumentAddImagesCallback>& callback)
        : path(filePath), isOpen(holder->Open(path, VObj::Make<CImagePasswordCallback>(path, callback))) {}

    bool IsOpen() const noexcept { return isOpen; }
    PdfService::IPdfDocument& GetDocument() const { return *holder->GetDocument(); }
    bool HasUsableText() const {
        CPdfPageTypeDetector detector(holder, nullptr);
        for (int32_t page = 0; isOpen && page < GetDocument().GetPageCount(); ++page) {
            const ETextLayerType type = detector.DetectPageType(path, {}, page);
            if (type == ETextLayerType::Text || type == ETextLayerType::ScanWithText) {
                return true;
            }
        }
        return false;
    }

private:
    const VObj::CUnicodeString path;
    const VObj::CPtr<CPdfDocumentHolder> holder = VObj::Make<CPdfDocumentHolder>();
    const bool isOpen;
};

}  // namespace

// Documents

void CBatchSupport::DeleteFolderContents(VObj::CUnicodeStringView folder) {
    for (const FileSystem::CEntry& lockFile : FileSystem::List(folder, u"*.loc")) {
        FileSystem::Remove(FileSystem::MergePath(folder, lockFile.name));  // raises when its session is alive
    }
    if (FileSystem::AccessFile(FileSystem::MergePath(folder, u"header.bin"))) {
        DocumentFolder::MarkDeleted(folder);
    }
    DocumentFolder::Empty(folder);
}

VObj::CUnicodeString CBatchSupport::GetPageFolder(const IDocumentPage& page) {
    return FileSystem::MergePath(page.GetDocument().GetFolder(), GetPageFolderName(page.GetId()));
}

int32_t CBatchSupport::GetForeignSessionCount(IDocument& document) {
    return dynamic_cast<CBatch&>(document).GetLocks().GetForeignSessionCount();
}

// Languages

VObj::CPtr<IOcrLanguage> CBatchSupport::CreateLanguage(bool several, const ILanguageDatabase& database) {
    return Kavari::CreateLanguage(several, database);
}

VObj::CArray<VObj::CUnicodeString> CBatchSupport::GetSystemLanguages(const ILanguageDatabase& database) {
    return Kavari::GetSystemLanguages(database);
}

VObj::CArray<VObj::CUnicodeString> CBatchSupport::GetSystemLanguagesExtended(const ILanguageDatabase& database) {
    return Kavari::GetSystemLanguagesExtended(database);
}

bool CBatchSupport::AreOcrLanguagesAvailable(IDocumentOptions& options) {
    const IStdLanguages& known = *options.GetLanguageDatabase()->GetStdLanguages();
    return std::ranges::all_of(options.GetOcrOptions()->GetLanguage().GetLanguageNames(),
                               [&](const VObj::CUnicodeString& name) {
                                   const int32_t index = known.Find(name);
                                   return index >= 0 && known.GetAt(index)->IsAvailable();
                               });
}

bool CBatchSupport::IsEastAsianLanguageName(VObj::CUnicodeStringView name) {
    return Kavari::IsEastAsianLanguageName(name);
}

bool CBatchSupport::IsEastAsianLanguageId(uint16_t id) {
    return Kavari::IsEastAsianLanguageId(id);
}

bool CBatchSupport::IsThaiLanguageId(uint16_t id) {
    return Kavari::IsThaiLanguageId(id);
}

bool CBatchSupport::IsHistoricLanguageName(VObj::CUnicodeStringView name) {
    return Kavari::IsHistoricLanguageName(name);
}

bool CBatchSupport::IsSimpleNonAsianLanguage(const IStdLanguage& language) {
    return Kavari::IsSimpleNonAsianLanguage(language);
}

TTextGraphicsType CBatchSupport::GetTextGraphicsTypeForBlock(const INullableOcrOptions& block) {
    return GetTextGraphicsTypeForOcrOptions(*MergeOptions(*DefaultDocumentOptions().GetOcrOptions(), block));
}

TTextGraphicsType CBatchSupport::GetTextGraphicsTypeForOcrOptions(const IOcrOptions& options) {
    const auto documentOptions = VObj::CreateObject<IDocumentOptions>(u"Kavari.DocumentOptions");
    VObj::CopyObject(options, *documentOptions->GetOcrOptions());
    const VObj::CPtr<IOcrLanguage> language = options.GetLanguage().Clone();
    language->ClearDictionaries();  // those of another document, and no script depends on them
    documentOptions->GetOcrOptions()->SetLanguage(*language);
    return GetTextGraphicsType(COcrOptionsTranslator(documentOptions));
}

TTextGraphicsType CBatchSupport::CombineTextGraphicsTypes(const VObj::CArray<TTextGraphicsType>& types) {
    VObj::CArray<int32_t> scripts;
    std::ranges::transform(types, std::back_inserter(scripts), ToComponentTextGraphics);
    return CombineTypes(scripts);
}

// Errors

bool CBatchSupport::IsPagesLockedError(const std::exception& exception) {
    return IsCheck(exception, ERR_KV_SOME_PAGES_ARE_LOCKED);
}

bool CBatchSupport::IsPagesDeletedError(const std::exception& exception) {
    return IsCheck(exception, ERR_KV_SOME_PAGES_ARE_DELETED);
}

bool CBatchSupport::IsConvertFromOldVersionError(const std::exception& exception) {
    return IsCheck(exception, ERR_KV_CONVERT_FROM_OLD_VERSION);
}

bool CBatchSupport::IsBadHeaderError(const std::exception& exception) {
    return IsCheck(exception, ERR_KV_BAD_BATCH_HEADER);
}

VObj::CUnicodeString CBatchSupport::GetPagesDeletedMessage() {
    return ERR_KV_SOME_PAGES_ARE_DELETED.UnicodeStr();
}

// Files

bool CBatchSupport::DetectPdfPageTypes(VObj::CUnicodeStringView path,
                                       const VObj::CPtr<IDocumentAddImagesCallback>& callback) {
    return CInspectedPdf(path, callback).HasUsableText();
}

bool CBatchSupport::QueryPdfDocumentFlag(VObj::CUnicodeStringView path,
                                         const VObj::CPtr<IDocumentAddImagesCallback>& callback) {
    const CInspectedPdf pdf(path, callback);
    return pdf.IsOpen() && pdf.GetDocument().IsPortfolio();
}

int32_t CBatchSupport::GetImageFilePageCount(VObj::CUnicodeStringView path, VObj::CUnicodeStringView displayName,
                                             const VObj::CPtr<IDocumentAddImagesCallback>& callback) {
    try {
        const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
        const auto file = services->Open(path, VObj::Make<CImagePasswordCallback>(path, callback));
        const auto tiff = VObj::As<Image::ITiffImageFile>(file);
        return tiff && tiff->IsSinglePage() ? 1 : file->GetPageCount();
    } catch (const VObj::CException& exception) {
        if (callback) {
            const CBatchPageErrorTranslator translator{VObj::CUnicodeString(path), VObj::CUnicodeString(displayName)};
            const CProcessingMessage message = translator.Translate(MakeErrorText(exception));
            CallForeign([&] { callback->OnFileError(path, message); });
        }
        return 0;
    }
}

bool CBatchSupport::CheckPdfPassword(VObj::CUnicodeStringView path,
                                     const VObj::CPtr<IDocumentAddImagesCallback>& callback) {
    return CInspectedPdf(path, callback).IsOpen();
}

VObj::CPtr<Export::IPdfOutlineExtractor> CBatchSupport::CreatePdfOutlineExtractor(const CDocumentPagesArray& pages,
                                                                                  IPdfAttachments& attachments) {
    return VObj::Make<CPdfOutlineExtractor>(MakeBatchPagesArray(pages), attachments);
}

}  // namespace Kavari
