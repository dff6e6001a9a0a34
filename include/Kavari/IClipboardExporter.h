#pragma once

#include <Export/IExporter.h>
#include <Kavari/Layout/ILayout.h>

namespace Kavari {

/// Hosts know the numbers.
///
///     Rtf          rich text
///     UnicodeText  UTF-16, little-endian, with a zero at its end
///     Text         UTF-8, with a zero at its end
///     Html         a whole page in UTF-8
VOBJ_ENUM(TClipboardDataKind, 4, Rtf, UnicodeText, Text, Html);

/// "Kavari.ClipboardExporter": turns what somebody has selected on a page into the forms that clipboards have.
class IClipboardExporter : public virtual VObj::IObject {
public:
    /// The items, of which there must be some, belong to the page of the layout. The layout is read at once, texts when
    /// their data are asked for. The flags are kept for the exporter, for which they have no meaning yet.
    virtual void Prepare(const VObj::CArray<Export::CClipboardItem>& selected, ILayout& layout,
                         VObj::CPtr<IProcessingCallback> callback, uint32_t flags) = 0;
    /// May be asked for several kinds, one after the other. Nothing when the callback cancels.
    virtual VObj::CBytes GetClipboardData(TClipboardDataKind kind) = 0;
};

}  // namespace Kavari
