#pragma once

#include "Options/Export/AltoExportOptions.h"
#include "Options/Export/CsvExportOptions.h"
#include "Options/Export/DjVuExportOptions.h"
#include "Options/Export/EbookExportOptions.h"
#include "Options/Export/ExcelExportOptions.h"
#include "Options/Export/HtmlExportOptions.h"
#include "Options/Export/JpegExportOptions.h"
#include "Options/Export/JsonExportOptions.h"
#include "Options/Export/PdfExportOptions.h"
#include "Options/Export/PptExportOptions.h"
#include "Options/Export/RtfExportOptions.h"
#include "Options/Export/TextExportOptions.h"
#include "Options/Export/XmlExportOptions.h"
#include "Options/Export/XpsExportOptions.h"

#include <Kavari/Export/IExportOptions.h>

namespace Kavari {

struct CExportOptionsValues {
    VObj::CEnumSet<TExportOptions> attributes;
};

/// "Kavari.ExportOptions". A reset announces the changes of each format on their own.
class CExportOptions final : public TOptions<IExportOptions, CExportOptionsValues> {
public:
    using TOptions::TOptions;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    IRtfExportOptions* GetRtfOptions() const override { return rtfOptions.Get(); }
    IExcelExportOptions* GetExcelOptions() const override { return excelOptions.Get(); }
    IPdfExportOptions* GetPdfOptions() const override { return pdfOptions.Get(); }
    IHtmlExportOptions* GetHtmlOptions() const override { return htmlOptions.Get(); }
    IPptExportOptions* GetPptOptions() const override { return pptOptions.Get(); }
    ITextExportOptions* GetTextOptions() const override { return textOptions.Get(); }
    ICsvExportOptions* GetCsvOptions() const override { return csvOptions.Get(); }
    IXMLExportOptions* GetXmlOptions() const override { return xmlOptions.Get(); }
    IEbookExportOptions* GetEbookOptions() const override { return ebookOptions.Get(); }
    IDjVuExportOptions* GetDjVuOptions() const override { return djVuOptions.Get(); }
    IXpsExportOptions* GetXpsOptions() const override { return xpsOptions.Get(); }
    IAltoExportOptions* GetAltoOptions() const override { return altoOptions.Get(); }
    IJsonExportOptions* GetJsonOptions() const override { return jsonOptions.Get(); }
    IJpegExportOptions* GetJpegOptions() const override { return jpegOptions.Get(); }

private:
    VObj::CPtr<CRtfExportOptions> rtfOptions = VObj::Make<CRtfExportOptions>(this);
    VObj::CPtr<CExcelExportOptions> excelOptions = VObj::Make<CExcelExportOptions>(this);
    VObj::CPtr<CPdfExportOptions> pdfOptions = VObj::Make<CPdfExportOptions>(this);
    VObj::CPtr<CHtmlExportOptions> htmlOptions = VObj::Make<CHtmlExportOptions>(this);
    VObj::CPtr<CPptExportOptions> pptOptions = VObj::Make<CPptExportOptions>(this);
    VObj::CPtr<CTextExportOptions> textOptions = VObj::Make<CTextExportOptions>(this);
    VObj::CPtr<CCsvExportOptions> csvOptions = VObj::Make<CCsvExportOptions>(this);
    VObj::CPtr<CXmlExportOptions> xmlOptions = VObj::Make<CXmlExportOptions>(this);
    VObj::CPtr<CEbookExportOptions> ebookOptions = VObj::Make<CEbookExportOptions>(this);
    VObj::CPtr<CDjVuExportOptions> djVuOptions = VObj::Make<CDjVuExportOptions>(this);
    VObj::CPtr<CXpsExportOptions> xpsOptions = VObj::Make<CXpsExportOptions>(this);
    VObj::CPtr<CAltoExportOptions> altoOptions = VObj::Make<CAltoExportOptions>(this);
    VObj::CPtr<CJsonExportOptions> jsonOptions = VObj::Make<CJsonExportOptions>(this);
    VObj::CPtr<CJpegExportOptions> jpegOptions = VObj::Make<CJpegExportOptions>(this);

    const COptionTable& Table() const override;
    const IExportOptions* Defaults() const override;
};

}  // namespace Kavari
