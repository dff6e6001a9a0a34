#pragma once

#include <Kavari/IDocumentOptionsSupport.h>

namespace Kavari {

/// "Kavari.DocumentOptionsSupport"
class CDocumentOptionsSupport final : public IDocumentOptionsSupport {
public:
    void SetThreadsCount(IDocumentOptions& options, int32_t count) override;
    VObj::COptional<int32_t> GetThreadsCount(const IDocumentOptions& options) override;
    void ApplySpeedPreset(IDocumentOptions& options, TSpeedPreset preset) override;
    VObj::COptional<TSpeedPreset> DetectSpeedPreset(const IDocumentOptions& options) override;
    void LoadOptions(IDocumentOptions& options, VObj::CUnicodeStringView path, TOptionsFileFormat format,
                     CDocumentOptionsParts parts, COcrOptionsParts ocrParts) override;
    void SaveOptions(IDocumentOptions& options, VObj::CUnicodeStringView path, TOptionsFileFormat format,
                     CDocumentOptionsParts parts, COcrOptionsParts ocrParts) override;
};

}  // namespace Kavari
