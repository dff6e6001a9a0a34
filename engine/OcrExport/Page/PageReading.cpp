#include "OcrExport/Page/PageReading.h"

#include "OcrExport/Page/BlockReading.h"
#include "OcrExport/Page/Grounds.h"
#include "OcrExport/Page/PictureLabels.h"
#include "OcrExport/Page/ScanPlaces.h"
#include "OcrExport/Page/Tabs.h"

#include <DocumentProcessing/IImageDocumentEditor.h>
#include <ImageDocument/Params.h>

#include <VObj/Errors/ExportErrors.h>
#include <VObj/Modules/ClassRegistry.h>

namespace OcrExport {

static void PaintOver(CPage& page, const Image::CPaintRegions& regions) {
    const VObj::CRect whole{0, 0, page.size.width, page.size.height};
    bool isNeeded = false;
    for (const Image::CRegionFill& fill : regions.fills) {
        if (!fill.region->IsEmpty() && !whole.IncludesRect(fill.region->GetBoundingRect())) {
            VObj::GenerateCheck(VObj::ERR_EXPORT_HIDDEN_OUTSIDE_PAGE, VObj::UnicodeStr(page.number));
        }
        isNeeded = isNeeded || !fill.region->IsEmpty();
    }
    if (isNeeded && page.picture != nullptr) {
        const auto editor =
            VObj::CreateObject<ImageDocument::IImageDocumentEditor>(u"DocumentProcessing.ImageDocumentEditor");
        page.picture = editor->Paint(page.picture, regions);
        VObj::Verify(page.picture != nullptr);
    }
}

/// The page's picture as it is, where nobody knows how to make another one that its texts lie on.
static VObj::CPtr<ImageDocument::IImageDocument> RecreatePicture(TextLayout::IPageData& data) {
    const auto source = data.GetSourceImageDocument();
    const ImageDocument::CDocumentCreationParams* const params = data.GetImageDocumentCreationParams();
    if (source != nullptr && params != nullptr) {
        const auto made =
            VObj::CreateObject<ImageDocument::IImageDocumentCreator>(u"ImageDocument.ImageDocumentCreator")
                ->Create(source->GetImage(), VObj::Make<ImageDocument::IDocumentCreationParams>(*params).Get());
        if (made.size() == 1 && made.front()->GetSize() == data.GetImageSize()) {
            return made.front();
        }
    }
    return data.GetImageDocument();
}

CPage ReadPicture(TextLayout::IPageData& data, int32_t number, const CReadingRules& rules, const CHiddenParts& hidden) {
    CPage page;
    page.number = number;
    page.size = data.GetImageSize();
    page.resolution = data.GetImageResolution() > 0 ? data.GetImageResolution() : page.resolution;
    if (page.size.width <= 0 || page.size.height <= 0) {  // A4, where nobody knows better
        page.size = {page.resolution * 827 / 100, page.resolution * 1169 / 100};
    }
    page.picture = rules.recreatesPicture ? RecreatePicture(data) : data.GetImageDocument();
    page.pictureRect = {0, 0, page.size.width, page.size.height};
    page.converter = data.GetCoordinatesConverter();
    PaintOver(page, hidden.regions);
    return page;
}

CPage ReadPage(TextLayout::IPageData& data, int32_t number, const CReadingRules& rules,
               const TextLayout::IStyleCollection* styles, const CHiddenParts& hidden, const CPageChanges& changes) {
    CPage page = ReadPicture(data, number, rules, hidden);
    VObj::CArray<VObj::CRect> hiddenTexts;
    if (!hidden.keepsText) {
        for (const Image::CRegionFill& fill : hidden.regions.fills) {
            hiddenTexts.insert(hiddenTexts.end(), fill.region->GetRects().begin(), fill.region->GetRects().end());
        }
    }
    const CPageTexts source{data.GetLayout(), data.GetTextStorage(),
                            rules.takesReadings ? data.GetTextVariantsStorage() : nullptr,
                            data.GetPageStructureForRead(), rules.takesLabels ? ReadPictureLabels(data) : nullptr};
    const bool isBound = source.structure == nullptr || source.structure->IsReady();
    if (!isBound) {  // nothing is asked for but what stands on the page
        source.structure->Bind(source.texts,
                               VObj::CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData"));
    }
    const VObj::CRollback detaching([&] {
        if (!isBound) {
            source.structure->Detach();
        }
    });
    page.blocks = ReadBlocks(source, rules, styles, page.resolution, std::move(hiddenTexts), changes);
    std::ptrdiff_t typed = 0;
    ForEachText(page.blocks, [&](const CBlock& block) { typed += CountTyped(block.paragraphs); });
    page.isTyped = typed > 0;
    if (rules.colorsCells) {
        const bool asSeen = rules.keepsColors && rules.backgroundColors == Kavari::TBackgroundColorMode::Color;
        ColorCells(page, asSeen, rules.doubtfulBackground);
    }
    if (rules.usesScanPlaces && page.converter != nullptr) {
        MoveToScan(page, *page.converter);
    }
    return page;
}

}  // namespace OcrExport
