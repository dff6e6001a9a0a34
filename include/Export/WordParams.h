#pragma once

#include <Export/PageParams.h>
#include <Export/PictureParams.h>
#include <Fonts/IFontServices.h>
#include <Kavari/Color.h>

namespace Export {

/// A piece of the page that goes before a text with tracked changes.
struct CIntroRun {
    VObj::CUnicodeString text;
    int32_t languageId = 0;
    VObj::CUnicodeString fontName;
    /// In half points.
    int32_t fontSize = 24;
    bool isBold = false;

    void Serialize(auto& archive) {
        Fields(archive)(u"text", text)(u"languageId", languageId)(u"fontName", fontName)(u"fontSize", fontSize)(
            u"isBold", isBold);
    }
    friend bool operator==(const CIntroRun&, const CIntroRun&) = default;
};
using CIntroParagraph = VObj::CArray<CIntroRun>;

/// "Export.RTFExportParams": for RTF, DOCX and ODT.
struct CWordParams {
    static constexpr const char16_t* ClassName = u"Export.RTFExportParams";

    VObj::CEnumSet<Kavari::TRtfExportOptions> attributes{
        Kavari::TRtfExportOptions::KeepTextAndBackgroundColor, Kavari::TRtfExportOptions::KeepRunningTitles,
        Kavari::TRtfExportOptions::RemoveSoftHyphens,          Kavari::TRtfExportOptions::KeepSeparators,
        Kavari::TRtfExportOptions::UseDocumentStructure,       Kavari::TRtfExportOptions::WriteStyles};
    Kavari::TRtfExportPageFormat layout = Kavari::TRtfExportPageFormat::PageLayout;
    /// Each page of the document begins a new one.
    bool keepsPageBreaks = true;
    bool writesLinks = true;
    /// None: links look as the text does.
    VObj::COptional<Kavari::CColor> hyperlinksColor;
    // Of characters that were recognised with doubt, when the attributes ask for them.
    Kavari::CColor errorTextColor{0x0000FF};
    Kavari::CColor errorBackgroundColor{0x00FFFF};
    Kavari::TFontFlagSaveMode bold = Kavari::TFontFlagSaveMode::Auto;
    Kavari::TFontFlagSaveMode italic = Kavari::TFontFlagSaveMode::Auto;
    Kavari::TFontFlagSaveMode underlined = Kavari::TFontFlagSaveMode::Auto;
    Kavari::TFontFlagSaveMode strikeout = Kavari::TFontFlagSaveMode::Auto;
    Kavari::TFontFlagSaveMode smallCaps = Kavari::TFontFlagSaveMode::Auto;
    VObj::CUnicodeString plainTextFont = u"Arial";
    CPaper paper;
    /// In twentieths of a point, for text that flows.
    VObj::CRect margins{1440, 1440, 1440, 1440};
    /// None: pictures are left out.
    VObj::COptional<CPictureParams> pictures = CPictureParams();
    CDocumentInformation information;
    VObj::CArray<CIntroParagraph> introPage;
    /// What texts may have beside the fonts of offices, and are measured with; null: a guess. Has no stored form.
    VObj::CPtr<Fonts::IFontFactory> fonts;

    void Serialize(auto& archive) {
        Fields(archive)(u"attributes", attributes)(u"layout", layout)(u"keepsPageBreaks", keepsPageBreaks)(
            u"writesLinks", writesLinks)(u"hyperlinksColor", hyperlinksColor)(u"errorTextColor", errorTextColor)(
            u"errorBackgroundColor", errorBackgroundColor)(u"bold", bold)(u"italic", italic)(u"underlined", underlined)(
            u"strikeout", strikeout)(u"smallCaps", smallCaps)(u"plainTextFont", plainTextFont)(u"paper", paper)(
            u"margins", margins)(u"pictures", pictures)(u"information", information)(u"introPage", introPage);
    }
    friend bool operator==(const CWordParams&, const CWordParams&) = default;
};
using IRTFExportParams = VObj::TParams<CWordParams>;

}  // namespace Export
