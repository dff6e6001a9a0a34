#pragma once

#include <Kavari/IDocumentOptions.h>

/// What hosts do with document options as a whole.
namespace Kavari {

VOBJ_ENUM(TOptionsFileFormat, 3, Binary, Xml, Json);

/// Sets the modes of recognition and page analysis, and whether objects and barcodes are looked for in haste.
VOBJ_ENUM(TSpeedPreset, 3, Fast, Normal, Accurate);

/// "Kavari.DocumentOptionsSupport"
class IDocumentOptionsSupport : public virtual VObj::IObject {
public:
    static constexpr int32_t AutomaticThreadsCount = -1;

    /// How many threads work on one page, in all that use several: `AutomaticThreadsCount`, or 1 and more.
    virtual void SetThreadsCount(IDocumentOptions& options, int32_t count) = 0;
    /// Nothing when the count is automatic, or when each uses its own.
    virtual VObj::COptional<int32_t> GetThreadsCount(const IDocumentOptions& options) = 0;

    virtual void ApplySpeedPreset(IDocumentOptions& options, TSpeedPreset preset) = 0;
    /// Nothing when the options are as no preset sets them.
    virtual VObj::COptional<TSpeedPreset> DetectSpeedPreset(const IDocumentOptions& options) = 0;

    // Option files. A file of some parts is read by naming the same parts.

    /// What an XML or JSON file doesn't say gets its default; a binary one says all. A file that can't be read, or
    /// holds what can't be right, changes nothing.
    virtual void LoadOptions(IDocumentOptions& options, VObj::CUnicodeStringView path, TOptionsFileFormat format,
                             CDocumentOptionsParts parts = CDocumentOptionsParts::All(),
                             COcrOptionsParts ocrParts = COcrOptionsParts::All()) = 0;
    /// Replaces the file as a whole, or leaves it as it was. Only the owner can read a file that holds a password.
    virtual void SaveOptions(IDocumentOptions& options, VObj::CUnicodeStringView path, TOptionsFileFormat format,
                             CDocumentOptionsParts parts = CDocumentOptionsParts::All(),
                             COcrOptionsParts ocrParts = COcrOptionsParts::All()) = 0;
};

}  // namespace Kavari
