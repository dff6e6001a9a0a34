#include "Document/Read/PageSessionHolder.h"

#include "Document/Image/PageProcessingData.h"
#include "Document/Page/ErasedWords.h"
#include "Document/Storage/BatchPageStorageAuxData.h"
#include "Library/KavariOptions.h"

#include <Image/IImageServices.h>
#include <ImageDocument/IImageDocument.h>

#include <VObj/Files/FileSystem.h>

namespace Kavari {

namespace {

bool IsSwitchedOn(const IPageProcessingData& page, TDocumentDebugOptions option) {
    return page.GetDocumentDebugOptions().GetAttributes().Has(option);
}

}  // namespace

VObj::CPtr<CDocumentProcessingSession> CPageSessionHolder::GetPageSession(IPageProcessingData& page) {
    const bool keepsSession = !IsSwitchedOn(page, TDocumentDebugOptions::DontCachePageSessions);
    const int32_t key = GetImageKey(page);
    if (keepsSession && session && page.GetPageId() == pageId && key == imageKey) {
        return session;
    }
    const auto picture = page.GetImageLoadData().GetImageDocument(page.GetDocumentOptions());
    VObj::Verify(static_cast<bool>(picture));
    Forget();  // two prepared pictures at a time would be one too many
    auto made = GetRecognizerSessionHolder().CreatePageSession(page.GetStoredPageId(), FindSourcePage(page, *picture),
                                                               picture->GetImageDocument());
    if (keepsSession) {
        session = made;
        pageId = page.GetPageId();
        imageKey = key;
    }
    return made;
}

static VObj::CPtr<AuxInfo::IPageAuxData> MakePageAuxData(AuxInfo::IDocumentAuxData& file,
                                                         const CBatchPageAttributesBase& page,
                                                         CImageDocument& picture) {
    const int32_t resolution = page.picture.sourceInfo ? page.picture.sourceInfo->resolution.width
                                                       : picture.GetImageDocument()->GetResolution();
    return file.MakePageAuxData(page.picture.auxData.pageIndex, resolution, picture.GetCoordinatesConverter())
        ->WithoutTextIn(FindErasedPlaces(page.picture.history));
}

/// The page can be read as well without it.
CDocumentProcessingSession::CSourcePage CPageSessionHolder::FindSourcePage(IPageProcessingData& page,
                                                                           CImageDocument& picture) {
    const CBatchPageAttributesBase& record = page.GetAttributes();
    if (record.picture.auxData.IsEmpty() || IsSwitchedOn(page, TDocumentDebugOptions::DontUsePDFAuxInfo)) {
        return {};
    }
    CDocumentProcessingSession::CSourcePage source;
    VObj::WarnAndContinue([&] {
        if (const auto file = FindAuxData(page.GetImageLoadData())) {
            source = {file, record.picture.auxData.pageIndex, MakePageAuxData(*file, record, picture)};
        }
    });
    return source;
}

VObj::CPtr<AuxInfo::IPageAuxData> CPageSessionHolder::FindSourceAuxData(CImageLoadData page,
                                                                        const IDocumentOptions& options) {
    const auto file = page.GetAttributes().picture.auxData.IsEmpty() ? nullptr : FindAuxData(page);
    return file ? MakePageAuxData(*file, page.GetAttributes(), *page.GetImageDocument(options)) : nullptr;
}

VObj::CPtr<AuxInfo::IDocumentAuxData> CPageSessionHolder::FindAuxData(const CImageLoadData& page) {
    const CBatchPageAttributesBase& record = page.GetAttributes();
    if (const auto& own = page.GetAuxData()) {
        return VObj::As<CBatchPageStorageAuxData>(own->CreateObject())->LoadAuxData(record.picture.auxData.pageIndex);
    }
    return VObj::FileSystem::AccessFile(page.GetSourceImagePath())
               ? GetPdfDocumentsCache().GetDocumentAuxData(page.GetSourceImagePath(), record.sourceImage.password)
               : nullptr;
}

void CPageSessionHolder::ReleasePageSession(CPageId id) {
    if (!session || id != pageId) {
        return;
    }
    Forget();
    if (recognizer) {
        recognizer->OnPageReleased();
    }
}

void CPageSessionHolder::ReleaseAllSessions() {
    Forget();
    if (recognizer) {
        recognizer->ReleaseSession();
    }
}

void CPageSessionHolder::Forget() noexcept {
    session = nullptr;
    pageId = {};
    imageKey = -1;
}

CRecognizerSessionHolder& CPageSessionHolder::GetRecognizerSessionHolder() {
    if (!recognizer) {
        recognizer = VObj::Make<CRecognizerSessionHolder>(params);
    }
    return *recognizer;
}

Brisca::IPdfDocumentsCache& CPageSessionHolder::GetPdfDocumentsCache() {
    if (!pdfDocuments) {
        pdfDocuments = VObj::CreateObject<Brisca::IPdfDocumentsCache>(u"Brisca.BriscaPdfDocumentsCache");
    }
    return *pdfDocuments;
}

void CPageSessionHolder::ClearPdfDocumentsCache() {
    VObj::WarnAndContinue([this] {
        if (pdfDocuments) {
            pdfDocuments->Clear();
        }
        VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")->ReleaseMemory();
    });
}

void CPageSessionHolder::OnPageProcessed() {
    if (GetKavariOptions()->GetMemoryConsumptionPolicy() == TMemoryConsumptionPolicy::Minimal) {
        Forget();
        ClearPdfDocumentsCache();
    } else if (pdfDocuments) {
        pdfDocuments->OnPageDone();
    }
}

}  // namespace Kavari
