#pragma once

#include "Export/Params/ExportInputs.h"

#include <Export/PageParams.h>
#include <Fonts/IFontServices.h>
#include <Kavari/Export/IDocumentMetadataWritingOptions.h>
#include <Kavari/Export/IPaperSizeExportOptions.h>

/// What several formats say alike.
namespace Kavari {

/// Title, authors, subject and keywords, as far as the options let them be written. The file has dates of its own.
Export::CDocumentInformation BuildInformation(const CExportInputs& inputs,
                                              const IDocumentMetadataWritingOptions& options);
/// The same with creator, producer and dates.
Export::CDocumentInformation BuildFullInformation(const CExportInputs& inputs,
                                                  const IDocumentMetadataWritingOptions& options);
/// As hosts call themselves in the engine options.
VObj::CUnicodeString GetProgramName();

/// The mode `MaxImageSize` is known to presentations only; elsewhere each page is as large as its image.
Export::CPaper BuildPaper(const IPaperSizeExportOptions& options);

/// Whether addresses in texts are links.
bool HasLinks(const CExportInputs& inputs);
/// The same for PDF and word processor files, where the document's debug options may forbid them.
bool MayWriteLinks(const CExportInputs& inputs);

/// The fonts of the document's options, for PDF files with the standard ones if wanted.
VObj::CPtr<Fonts::IFontFactory> BuildPdfFonts(const CExportInputs& inputs, bool addsStandardFonts);
VObj::CPtr<Fonts::IFontFactory> BuildDocumentFonts(const CExportInputs& inputs);

}  // namespace Kavari
