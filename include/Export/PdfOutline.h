#pragma once

#include <Export/Fields.h>
#include <Kavari/BlockColor.h>

namespace Export {

/// "Export.PdfOutlineNodes": bookmarks in their order.
struct CPdfOutlineNode {
    VObj::CUnicodeString caption;
    Kavari::CBlockColor color = Kavari::BlackColor;
    bool isItalic = false;
    bool isBold = false;
    /// Of the exported pages, from 0; -1 for none.
    int32_t page = -1;
    /// The point on the page, in pixels of its image.
    VObj::CPoint position;
    VObj::CArray<CPdfOutlineNode> children;

    /// Stored data may be damaged, or made to nest without end.
    void Serialize(auto& archive, int depth = 0) {
        constexpr int deepest = 256;
        auto fields = Fields(archive);
        fields(u"caption", caption)(u"color", color.value)(u"isItalic", isItalic)(u"isBold", isBold)(u"page", page)(
            u"position", position);
        if constexpr (std::derived_from<std::remove_cvref_t<decltype(archive)>, VObj::CArchive>) {
            archive.Check(depth < deepest);
            children.resize(archive.SerializeCount(children.size()));
            for (CPdfOutlineNode& child : children) {
                child.Serialize(archive, depth + 1);
            }
        } else {
            fields(u"children", children);
        }
    }
    friend bool operator==(const CPdfOutlineNode&, const CPdfOutlineNode&) = default;
};

}  // namespace Export
