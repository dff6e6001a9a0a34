/*
 * Holds the picture settings of one export format and decides what they start from, what counts as
 * their default and how they are reset. The format given at construction steers this: BuiltIn
 * picks the starting numbers by it, Defaults walks to the matching picture object inside the
 * shared default export options, and Reset takes the profile path for PDF. A PDF object must have
 * its profile by the time Reset runs on that path.
 */
#include "Options/Export/ExportPictureOptions.h"

#include "Library/KavariOptions.h"
#include "Options/Export/DefaultExportOptions.h"

#include <Kavari/Export/IDjVuExportOptions.h>
#include <Kavari/Export/IEbookExportOptions.h>
#include <Kavari/Export/IExcelExportOptions.h>
#include <Kavari/Export/IHtmlExportOptions.h>
#include <Kavari/Export/IPdfExportOptions.h>
#include <Kavari/Export/IPdfExportProfileLoader.h>
#include <Kavari/Export/IPptExportOptions.h>
#include <Kavari/Export/IRtfExportOptions.h>
#include <Kavari/Export/IXMLExportOptions.h>
#include <Kavari/Export/IXpsExportOptions.h>

namespace Kavari {

CExportPictureOptions::CExportPictureOptions(COptionsNotify* notifyParent, TDocumentExportFormat ownerFormat,
                                             VObj::COptional<TPdfExportProfile> pdfProfile)
    : TOptions(notifyParent), format(ownerFormat), profile(pdfProfile) {
    // The base constructor runs before this class exists, so it cannot reach this override or read
    // format; the values are filled here, once format is set. Without this, a DjVu object would
    // start with resolution 150 instead of -1.
    values = CExportPictureOptions::BuiltIn();
}

const COptionTable& CExportPictureOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(ColourControlType, colourControlType),
        KAVARI_FIELD(ResolutionType, resolutionType),
        KAVARI_FIELD(Resolution, resolution),
        KAVARI_FIELD(JpegQuality, jpegQuality),
        KAVARI_FIELD(ProhibitedColorFormats, prohibitedColorFormats),
        KAVARI_FIELD(ProhibitedGrayFormats, prohibitedGrayFormats),
        KAVARI_FIELD(ProhibitedBlackAndWhiteFormats, prohibitedBlackAndWhiteFormats),
        KAVARI_FIELD(BwQuality, bwQuality),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 1});
    return table;
}

const IExportPictureOptions* CExportPictureOptions::Defaults() const {
    const IExportOptions& defaults = DefaultExportOptions();
    switch (format) {
        case TDocumentExportFormat::Rtf_A:
            return defaults.GetRtfOptions()->GetPictureOptions();
        case TDocumentExportFormat::XL_A:
            return defaults.GetExcelOptions()->GetPictureOptions();
        case TDocumentExportFormat::Pdf:
            // PDF keeps these settings one level deeper: the first call gives the PDF picture
            // group, the second the general settings inside it.
            return defaults.GetPdfOptions()->GetPictureOptions()->GetPictureOptions();
        case TDocumentExportFormat::Html:
            return defaults.GetHtmlOptions()->GetPictureOptions();
        case TDocumentExportFormat::Ppt:
            return defaults.GetPptOptions()->GetPictureOptions();
        case TDocumentExportFormat::Xml:
            return defaults.GetXmlOptions()->GetPictureOptions();
        case TDocumentExportFormat::Ebook:
            return defaults.GetEbookOptions()->GetPictureOptions();
        case TDocumentExportFormat::Djvu:
            return defaults.GetDjVuOptions()->GetPictureOptions();
        case TDocumentExportFormat::Xps:
            return defaults.GetXpsOptions()->GetPictureOptions();
        default:
            VObj::GenerateInternalError();
    }
}

CExportPictureOptionsValues CExportPictureOptions::BuiltIn() const {
    CValues builtIn;
    // These two formats start with Source and -1 in place of Desired and 150, and with both
    // qualities at 80 in place of 50; the remaining fields keep the initial values of the struct.
    if (format == TDocumentExportFormat::Djvu || format == TDocumentExportFormat::Xps) {
        builtIn.resolutionType = TResolutionType::Source;
        builtIn.resolution = -1;
        builtIn.jpegQuality = 80;
        builtIn.bwQuality = 80;
    }
    return builtIn;
}

void CExportPictureOptions::Reset() {
    if (format != TDocumentExportFormat::Pdf ||
        GetKavariOptions()->GetAttributes().Has(TKavariOptions::PdfProfileProhibited)) {
        TOptions::Reset();
        return;
    }
    // The constructor accepts PDF without a profile, so a missing one is first noticed here.
    VObj::Verify(profile.has_value());
    const auto loader = VObj::CreateObject<IPdfExportProfileLoader>(u"Kavari.PdfExportProfileLoader");
    // Lives to the end of the method and so spans the whole of ApplyProfile.
    const COptionsNotifySender change(*this);
    loader->ApplyProfile(*profile, *this);
}

}  // namespace Kavari
