#pragma once

#include "Export/Params/ExportInputs.h"

#include <Export/IExporter.h>
#include <Kavari/ExportEnums.h>

namespace Kavari {

/// The format as exporters know it; several formats may share one. An unknown format is an internal error.
Export::EFormat GetExporterFormat(TDocumentExportFormat format);

/// The parameters of a format, made from its options ("Export.PdfExportParams" and so on). Where the document's debug
/// options name a parameters file of the same class, that takes their place, but for fonts and passwords.
VObj::CPtr<VObj::IObject> CreateExportParams(TDocumentExportFormat format, const CExportInputs& inputs);

}  // namespace Kavari
