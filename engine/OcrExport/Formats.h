#pragma once

#include "OcrExport/FormatWriter.h"

#include <Export/PageParams.h>

namespace OcrExport {

/// How a format is written.
struct CFormat {
    Export::EFormat format;
    /// What of the parameters acts when pages are read. Parameters of another format are an internal error.
    CReadingRules (*getReadingRules)(const VObj::IObject& params);
    /// Null for a format whose pages have no paper.
    const Export::CPaper* (*getPaper)(const VObj::IObject& params);
    /// What its sides may have at most, in twentieths of a point; 0 sets no limit.
    int32_t mostPaper;
    /// Whether texts show how they were changed. Otherwise they are written as they are now.
    bool showsChanges;
    /// Whether things stand at places of the paper, and don't flow.
    bool (*hasPlaces)(const VObj::IObject& params);
    /// That of the side folder, or nothing.
    VObj::CUnicodeString (*getSideFolder)(const VObj::IObject& params);
    std::unique_ptr<IFormatWriter> (*makeWriter)(const VObj::IObject& params, const CWriterTools& tools);
};

/// A format without a writer raises ERR_EXPORT_NOT_POSSIBLE.
const CFormat& GetFormat(Export::EFormat format);

}  // namespace OcrExport
