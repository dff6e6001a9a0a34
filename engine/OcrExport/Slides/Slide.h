#pragma once

#include "OcrExport/Files/DrawnBackdrop.h"
#include "OcrExport/Files/OfficePackage.h"
#include "OcrExport/Page/TextFitter.h"

#include <Export/SheetParams.h>

#include <functional>

namespace OcrExport {

/// The shapes of a slide, each where it stands on its page.
class CSlide {
public:
    /// `picturesKeeper` answers where a picture lies, seen from the slide.
    CSlide(const CPage& slidePage, const Export::CSlideParams& slideParams, CTextFitter& textFitter,
           std::function<std::string(const CPackedPicture&)> picturesKeeper);

    const std::string& GetShapes() const { return shapes; }
    /// Of the whole slide; none for a white one.
    Kavari::CBlockColor GetGround() const { return page.ground; }
    const CRelations& GetRelations() const { return relations; }

private:
    const CPage page;
    const Export::CSlideParams& params;
    CTextFitter& fitter;
    const std::function<std::string(const CPackedPicture&)> keepPicture;
    std::string shapes;
    CRelations relations;
    int32_t shapeCount = 1;
    bool hasTitle = false;

    bool Has(Kavari::TPptExportOptions attribute) const { return params.attributes.Has(attribute); }

    void AddWholePicture();
    void AddPicture(const CPackedPicture& picture, const VObj::CRect& place);
    void AddGround(const VObj::CRect& place, Kavari::CBlockColor color);
    void AddTable(const CBlock& table);
    void AddCell(const CBlock& table, int32_t padding, const CTableCell* cell, int32_t column, int32_t row);
    void AddTexts(const CBlock& block);
    void AddBox(const CBlock& block, std::span<const CParagraph> paragraphs, bool isTitle);
    std::string MakeParagraph(const CParagraph& paragraph, std::string_view properties);
    std::string MakeRun(const CRun& run);
    std::string MakeRunProperties(const CRun& run);
};

}  // namespace OcrExport
