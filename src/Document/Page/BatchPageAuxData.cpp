/// What the PDF file that a page comes from says of its text. The page has it once somebody has brought it; until then
/// the file is asked.

#include "Document/Page/BatchPage.h"
#include "Document/Page/ErasedWords.h"
#include "Document/Storage/BatchPageStorageAuxData.h"

#include <Brisca/IPdfDocumentsCache.h>
#include <Kavari/IImageDocumentContainer.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using Type = TDocumentPageDataType;
using VObj::Verify;

static VObj::CPtr<AuxInfo::IDocumentAuxData> ReadPdfAuxData(VObj::CUnicodeStringView path,
                                                            VObj::CUnicodeStringView password) {
    return VObj::CreateObject<Brisca::IPdfDocumentsCache>(u"Brisca.BriscaPdfDocumentsCache")
        ->GetDocumentAuxData(path, password);
}

VObj::CPtr<AuxInfo::IDocumentAuxData> CBatchPage::GetStorageAuxData() {
    VerifyLockHeld();
    if (!HasAuxData()) {
        return nullptr;
    }
    if (GetAttributes().flags.Has(TPageFlag::HasAuxData)) {
        auto file = GetItem<CBatchPageStorageAuxData>(Type::AuxData)->LoadAuxData(GetAuxDataPageIndex());
        Verify(static_cast<bool>(file));
        return file;
    }
    return ReadPdfAuxData(GetSourceImagePath(), GetAttributes().sourceImage.password);
}

VObj::CPtr<AuxInfo::IPageAuxData> CBatchPage::GetSourceAuxData() {
    const VObj::CPtr<AuxInfo::IDocumentAuxData> file = GetStorageAuxData();
    if (!file) {
        return nullptr;
    }
    constexpr int32_t usualResolution = 300;
    const auto source = GetAttributes().picture.sourceInfo;  // loading the picture may give the page another record
    const auto converter = GetImageDocument()->GetCoordinatesConverter();
    return file->MakePageAuxData(GetAuxDataPageIndex(), source ? source->resolution.width : usualResolution, converter)
        ->WithoutTextIn(FindErasedPlaces(GetAttributes().picture.history));
}

void CBatchPage::SetSourceAuxData(const AuxInfo::IPageAuxData& auxData) {
    Verify(IsLockHeld() && HasAuxData() && GetAttributes().flags.Has(TPageFlag::HasAuxData));
    const VObj::CPtr<CBufferedObject> documentPart =
        GetItem<CBatchPageStorageAuxData>(Type::AuxData)->GetDocumentAuxData();
    SetAuxData(documentPart, VObj::Make<CBufferedObject>(&auxData));
}

void CBatchPage::SetAuxData(VObj::CUnicodeStringView pdfPath, VObj::CUnicodeStringView password, int32_t pageIndex,
                            const VObj::CGuid& auxDataId) {
    const auto source = GetAttributes().picture.sourceInfo;
    if (!source || source->fileFormat != TSourceFileFormat::Pdf) {
        return;
    }
    // The page is as good without it.
    VObj::WarnAndContinue([&] {
        const auto file = ReadPdfAuxData(pdfPath, password);
        const auto part = file->MakePageAuxData(pageIndex, source->resolution.width, nullptr);
        SetAuxData(StoreDocumentAuxData(file), VObj::Make<CBufferedObject>(part.Get()));
        Edit([&](CBatchPageAttributes& record) {
            record.picture.auxData = {CGuidBasedIdentifier(auxDataId), pageIndex};
        });
    });
}

}  // namespace Kavari
