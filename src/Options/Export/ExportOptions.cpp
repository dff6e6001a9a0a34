#include "Options/Export/ExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

const COptionTable& CExportOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_CHILD(RtfOptions, rtfOptions).Key(u"Rtf").Item(u"rtfOptions"),
        KAVARI_CHILD(ExcelOptions, excelOptions).Key(u"Excel").Item(u"xlOptions"),
        KAVARI_CHILD(PdfOptions, pdfOptions).Key(u"Pdf").Item(u"pdfOptions"),
        KAVARI_CHILD(HtmlOptions, htmlOptions).Key(u"Html").Item(u"htmlOptions"),
        KAVARI_CHILD(PptOptions, pptOptions).Key(u"Ppt").Item(u"pptOptions"),
        KAVARI_CHILD(TextOptions, textOptions).Key(u"Text").Item(u"textOptions"),
        KAVARI_CHILD(CsvOptions, csvOptions).Key(u"Csv").Item(u"csvOptions"),
        KAVARI_CHILD(XmlOptions, xmlOptions).Key(u"Xml").Item(u"xmlOptions"),
        KAVARI_CHILD(EbookOptions, ebookOptions).Key(u"Ebook").Item(u"ebookOptions"),
        KAVARI_CHILD(DjVuOptions, djVuOptions).Key(u"Djvu").Item(u"djvuOptions"),
        KAVARI_CHILD(XpsOptions, xpsOptions).Key(u"Xps").Item(u"xpsOptions"),
        KAVARI_CHILD(AltoOptions, altoOptions).Key(u"Alto").Item(u"altoOptions"),
        KAVARI_CHILD(JsonOptions, jsonOptions).Key(u"Json").Item(u"jsonOptions").SinceBinary(1, EWhenAbsent::Default),
        CFields::Dropped<VObj::CUnicodeString>(2, 3),
        KAVARI_CHILD(JpegOptions, jpegOptions).Key(u"Jpeg").Item(u"jpegOptions").Since(6, EWhenAbsent::Default),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 11, .resetIsChange = false});
    return table;
}

const IExportOptions* CExportOptions::Defaults() const {
    return &DefaultExportOptions();
}

}  // namespace Kavari
