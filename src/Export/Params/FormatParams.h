#pragma once

#include "Export/Params/ExportInputs.h"

#include <Export/BookParams.h>
#include <Export/PdfParams.h>
#include <Export/ScanParams.h>
#include <Export/SheetParams.h>
#include <Export/TextParams.h>
#include <Export/WordParams.h>

namespace Kavari {

class IAltoExportOptions;
class ICsvExportOptions;
class IDjVuExportOptions;
class IEbookExportOptions;
class IExcelExportOptions;
class IHtmlExportOptions;
class IJsonExportOptions;
class IPdfExportOptions;
class IPptExportOptions;
class IRtfExportOptions;
class ITextExportOptions;
class IXMLExportOptions;
class IXpsExportOptions;

/// Raises ERR_KV_EXPORT_... for options that contradict each other, and a file error when an attachment is missing.
Export::CPdfParams BuildPdfParams(const IPdfExportOptions& options, const CExportInputs& inputs);
/// For PDF files of nothing but the pages' pictures, as image exports make them: each picture in its own resolution and
/// colours, whatever the options for documents say.
Export::CPdfParams BuildImagePdfParams(const CExportInputs& inputs);
/// What users should know who believe that the file is protected; empty if it is as they want it.
VObj::CUnicodeString GetPdfProtectionWarning(const IPdfExportOptions& options);

Export::CWordParams BuildWordParams(const IRtfExportOptions& options, const CExportInputs& inputs);

/// The old format has no pictures, unless the layout is kept.
Export::CSheetParams BuildSheetParams(const IExcelExportOptions& options, const CExportInputs& inputs,
                                      bool isOldFormat);
Export::CSlideParams BuildSlideParams(const IPptExportOptions& options, const CExportInputs& inputs);

Export::CHtmlParams BuildHtmlParams(const IHtmlExportOptions& options, const CExportInputs& inputs);
Export::CBookParams BuildBookParams(const IEbookExportOptions& options, const CExportInputs& inputs, bool isEpub);

Export::CTextParams BuildTextParams(const ITextExportOptions& options);
Export::CTextParams BuildCsvParams(const ICsvExportOptions& options);
Export::CXmlParams BuildXmlParams(const IXMLExportOptions& options, const CExportInputs& inputs);
Export::CAltoParams BuildAltoParams(const IAltoExportOptions& options);
Export::CJsonParams BuildJsonParams(const IJsonExportOptions& options);

Export::CDjvuParams BuildDjvuParams(const IDjVuExportOptions& options);
Export::CXpsParams BuildXpsParams(const IXpsExportOptions& options, const CExportInputs& inputs);

}  // namespace Kavari
