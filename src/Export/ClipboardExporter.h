#pragma once

#include <Kavari/IClipboardExporter.h>

namespace Kavari {

/// See IClipboardExporter.h.
class CClipboardExporter final : public IClipboardExporter {
public:
    void Prepare(const VObj::CArray<Export::CClipboardItem>& selected, ILayout& pageLayout,
                 VObj::CPtr<IProcessingCallback> processingCallback, uint32_t exporterFlags) override;
    VObj::CBytes GetClipboardData(TClipboardDataKind kind) override;

private:
    /// Null before the first selection.
    VObj::CPtr<DocumentProcessing::ILayout> layout;
    VObj::CPtr<IProcessingCallback> callback;
    VObj::CArray<Export::CClipboardItem> items;
    uint32_t flags = 0;
};

}  // namespace Kavari
