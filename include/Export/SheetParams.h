#pragma once

#include <Export/PageParams.h>
#include <Export/PictureParams.h>
#include <Fonts/IFontServices.h>

/// Spreadsheets and presentations.
namespace Export {

/// "Export.XLExportParams"
struct CSheetParams {
    static constexpr const char16_t* ClassName = u"Export.XLExportParams";

    /// `RetainLayout` lays a grid over all blocks of a page.
    VObj::CEnumSet<Kavari::TExcelExportOptions> attributes{Kavari::TExcelExportOptions::ConvertStringsToNumbers};
    /// Has no effect: XLS files are those of the years 1997 to 2003.
    Kavari::TExcelFileFormat fileFormat = Kavari::TExcelFileFormat::Excel03;
    /// `PlainText`: without the looks of the text.
    Kavari::TExcelExportPageFormat format = Kavari::TExcelExportPageFormat::FormattedText;
    Kavari::TExcelRunningTitleMode runningTitles = Kavari::TExcelRunningTitleMode::AsNative;
    Kavari::TBackgroundColorMode backgroundColors = Kavari::TBackgroundColorMode::Color;
    Kavari::TXLSXPaperSize paperSize = Kavari::TXLSXPaperSize::NotSpecified;
    Kavari::TExcelExportPageOrientation orientation = Kavari::TExcelExportPageOrientation::Auto;
    /// None: pictures are left out.
    VObj::COptional<CPictureParams> pictures = CPictureParams();
    CDocumentInformation information;
    /// Those that the document may have, beside what every spreadsheet program knows. Has no stored form.
    VObj::CPtr<Fonts::IFontFactory> fonts;

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"fileFormat", fileFormat)(u"format", format)(
            u"runningTitles", runningTitles)(u"backgroundColors", backgroundColors)(u"paperSize", paperSize)(
            u"orientation", orientation)(u"pictures", pictures)(u"information", information);
    }
    friend bool operator==(const CSheetParams&, const CSheetParams&) = default;
};
using IXLExportParams = VObj::TParams<CSheetParams>;

/// "Export.PPTExportParams"
struct CSlideParams {
    static constexpr const char16_t* ClassName = u"Export.PPTExportParams";

    VObj::CEnumSet<Kavari::TPptExportOptions> attributes{Kavari::TPptExportOptions::KeepLines,
                                                         Kavari::TPptExportOptions::KeepTextColor};
    Kavari::TBackgroundColorMode backgroundColors = Kavari::TBackgroundColorMode::Color;
    /// The same for all slides, and at least an inch.
    CPaper paper{Kavari::TPaperSizeExportMode::MaxImageSize, {}, {1440, 1440}};
    /// None: pictures are left out.
    VObj::COptional<CPictureParams> pictures = CPictureParams();
    CDocumentInformation information;
    bool writesLinks = true;
    /// What texts may have beside the fonts of offices, and are measured with; null: a guess. Has no stored form.
    VObj::CPtr<Fonts::IFontFactory> fonts;

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"backgroundColors", backgroundColors)(u"paper", paper)(
            u"pictures", pictures)(u"information", information)(u"writesLinks", writesLinks);
    }
    friend bool operator==(const CSlideParams&, const CSlideParams&) = default;
};
using IPPTExportParams = VObj::TParams<CSlideParams>;

}  // namespace Export
