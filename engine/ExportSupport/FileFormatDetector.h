/*
 * Detects a document's format from its content first and from its name last.
 */
#pragma once

#include <ExportUtils/IFileFormatDetector.h>

namespace ExportUtils {

class CFileFormatDetector final : public IFileFormatDetector {
public:
    EDocumentFormat Detect(VObj::CBaseFile& file, VObj::CUnicodeStringView name) override;
};

}  // namespace ExportUtils
