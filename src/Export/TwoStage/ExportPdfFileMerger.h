#pragma once

#include <Kavari/IExportPagePreprocessor.h>

namespace Kavari {

class CExportPdfFileMerger final : public IExportPdfFileMerger {
public:
    void MergeToPdf(VObj::CUnicodeStringView path, const VObj::CArray<VObj::CUnicodeString>& files,
                    const CPortablePart& options, IProcessingCallback* callback) override;
};

}  // namespace Kavari
