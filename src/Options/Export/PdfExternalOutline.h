/*
 * Holds a tree of PDF bookmarks in two types that contain each other: a list stands for one level,
 * and a node carries its own values plus the list one level deeper. Each list is told at creation
 * how many levels lie above it, so the depth limit can be tested without walking up the tree,
 * which has no links to parents. Copying, comparing and serializing are declared on both types,
 * since each covers just its own part of the tree.
 */
#pragma once

#include <Kavari/Export/IPdfExternalOutline.h>
#include <Kavari/GuidBasedIdentifier.h>
#include <Kavari/NamedArchive.h>

namespace Kavari {

class CPdfExternalOutlineNode;

/// Bookmarks on one level of the outline.
class CPdfExternalOutlineNodes final : public IPdfExternalOutlineNodes {
public:
    /// A deeper outline is refused: a stored one as damaged, any other as an internal error.
    static constexpr int32_t MaxLevels = 256;

    // The default suits the list at the top of an outline; a list further down gets its number
    // from the constructor of the node that owns it.
    explicit CPdfExternalOutlineNodes(int32_t levelsAbove = 0);
    // The node class is only declared at this point, so the code that destroys the nodes has to
    // stand where the class is complete.
    ~CPdfExternalOutlineNodes() override;

    // The interface counts in int32_t, so the array's unsigned size is narrowed here.
    int32_t GetCount() const override { return static_cast<int32_t>(nodes.size()); }
    IPdfExternalOutlineNode* GetAt(int32_t index) const override;
    IPdfExternalOutlineNode* InsertNewAtStart() override;
    IPdfExternalOutlineNode* AddNew() override;

    void Clear() noexcept;
    void CopyFrom(const CPdfExternalOutlineNodes& other);
    bool IsEqual(const CPdfExternalOutlineNodes& other) const;

    // Loading fills the nodes that are there already before it adds others.
    void Serialize(VObj::CArchive& archive) override;
    void Serialize(CArchiveNode& node);

private:
    struct CItems;
    friend struct TNamedForm<CItems>;

    // Fixed for life, as a list never moves to another depth. A const member also leaves the class
    // without a default assignment, so contents are taken over through CopyFrom.
    const int32_t level;
    VObj::CArray<VObj::CPtr<CPdfExternalOutlineNode>> nodes;

    VObj::CPtr<CPdfExternalOutlineNode> MakeNode() const;
    /// Answers whether the outline may be that deep.
    bool Resize(std::size_t count);
};

class CPdfExternalOutlineNode final : public IPdfExternalOutlineNode {
public:
    // The child list is made together with the node, so a leaf has one too, with a count of 0, and
    // callers can add to it at once.
    explicit CPdfExternalOutlineNode(int32_t levelsAboveChildren)
        : children(VObj::Make<CPdfExternalOutlineNodes>(levelsAboveChildren)) {}

    VObj::CUnicodeString GetCaption() const override { return values.caption; }
    void SetCaption(VObj::CUnicodeStringView caption) override { values.caption = caption; }
    CColor GetColor() const override { return values.color; }
    void SetColor(CColor color) override { values.color = color; }
    bool IsItalic() const override { return values.isItalic; }
    void SetItalic(bool isItalic) override { values.isItalic = isItalic; }
    bool IsBold() const override { return values.isBold; }
    void SetBold(bool isBold) override { values.isBold = isBold; }

    // The values have room for a page id but not for the page itself, which is why FindPage needs
    // to be given the pages to search.
    void SetPage(const IDocumentPage& page) override;
    VObj::CPtr<IDocumentPage> FindPage(const VObj::CArray<VObj::CPtr<IDocumentPage>>& pages) const override;
    int32_t GetPositionX() const override { return values.position.x; }
    void SetPositionX(int32_t x) override { values.position.x = x; }
    int32_t GetPositionY() const override { return values.position.y; }
    void SetPositionY(int32_t y) override { values.position.y = y; }

    IPdfExternalOutlineNodes* GetChildren() const override { return children.Get(); }

    void CopyFrom(const CPdfExternalOutlineNode& other);
    bool IsEqual(const CPdfExternalOutlineNode& other) const;
    void Serialize(VObj::CArchive& archive) override;
    void Serialize(CArchiveNode& node);

private:
    // Grouped so that the defaulted comparison covers a newly added field by itself. The children
    // are outside the group and have to be compared separately.
    struct CValues {
        VObj::CUnicodeString caption;
        CColor color{0xFFFFFFFF};
        bool isItalic = false;
        bool isBold = false;
        CUniquePageId pageId;
        VObj::CPoint position;
        friend bool operator==(const CValues&, const CValues&) = default;
    };
    CValues values;
    VObj::CPtr<CPdfExternalOutlineNodes> children;
};

}  // namespace Kavari
