#pragma once

#include <Kavari/ExportEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

class IAltoExportOptions;
class ICsvExportOptions;
class IDjVuExportOptions;
class IEbookExportOptions;
class IExcelExportOptions;
class IHtmlExportOptions;
class IJpegExportOptions;
class IJsonExportOptions;
class IPdfExportOptions;
class IPptExportOptions;
class IRtfExportOptions;
class ITextExportOptions;
class IXMLExportOptions;
class IXpsExportOptions;

/// How documents are exported: the options of every format, and a few that hold for all.
class IExportOptions : public IOptionsBase<TExportOptions> {
public:
    virtual IRtfExportOptions* GetRtfOptions() const = 0;
    virtual IExcelExportOptions* GetExcelOptions() const = 0;
    virtual IPdfExportOptions* GetPdfOptions() const = 0;
    virtual IHtmlExportOptions* GetHtmlOptions() const = 0;
    virtual IPptExportOptions* GetPptOptions() const = 0;
    virtual ITextExportOptions* GetTextOptions() const = 0;
    virtual ICsvExportOptions* GetCsvOptions() const = 0;
    virtual IXMLExportOptions* GetXmlOptions() const = 0;
    virtual IEbookExportOptions* GetEbookOptions() const = 0;
    virtual IDjVuExportOptions* GetDjVuOptions() const = 0;
    virtual IXpsExportOptions* GetXpsOptions() const = 0;
    virtual IAltoExportOptions* GetAltoOptions() const = 0;
    virtual IJsonExportOptions* GetJsonOptions() const = 0;
    virtual IJpegExportOptions* GetJpegOptions() const = 0;
};

}  // namespace Kavari
