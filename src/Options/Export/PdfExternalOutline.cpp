/// The binary form of a bookmark:
///
///     version     0
///     caption     Unicode string
///     colour      uint32
///     italic      bool
///     bold        bool
///     page        its unique identifier
///     position    x and y, int32
///     children    version 0, their count as a small value, the bookmarks

#include "Options/Export/PdfExternalOutline.h"

#include "Options/PageForOptions.h"

#include <algorithm>

namespace Kavari {

/// The nodes as a collection of the named form.
struct CPdfExternalOutlineNodes::CItems {
    // This is a reference so that reading through the wrapper fills the collection itself.
    CPdfExternalOutlineNodes& owner;
};

template <>
struct TNamedForm<CPdfExternalOutlineNodes::CItems> {
    using CItems = CPdfExternalOutlineNodes::CItems;

    static bool Write(const CItems& items, CNamedValue& named) {
        named.kind = EValueKind::Collection;
        for (const auto& node : items.owner.nodes) {
            named.Add(u"item", *node);
        }
        return true;
    }
    static bool Read(const CNamedValue& named, CItems& items) {
        // Resize comes first because the loop below reads into existing nodes. It refuses items
        // below the deepest level, which makes the whole read fail, but an empty collection passes
        // there.
        if (!named.CanBe(EValueKind::Collection) || !items.owner.Resize(named.items.size())) {
            return false;
        }
        for (std::size_t i = 0; i < named.items.size(); ++i) {
            if (!TNamedForm<CPdfExternalOutlineNode>::Read(named.items[i], *items.owner.nodes[i])) {
                return false;
            }
        }
        return true;
    }
};

CPdfExternalOutlineNodes::CPdfExternalOutlineNodes(int32_t levelsAbove) : level(levelsAbove) {}
CPdfExternalOutlineNodes::~CPdfExternalOutlineNodes() = default;

IPdfExternalOutlineNode* CPdfExternalOutlineNodes::GetAt(int32_t index) const {
    VObj::Verify(index >= 0 && index < GetCount());
    return nodes[static_cast<std::size_t>(index)].Get();
}

IPdfExternalOutlineNode* CPdfExternalOutlineNodes::InsertNewAtStart() {
    // The new node gets index 0, and the nodes already there move up by one.
    return nodes.insert(nodes.begin(), MakeNode())->Get();
}

IPdfExternalOutlineNode* CPdfExternalOutlineNodes::AddNew() {
    return nodes.emplace_back(MakeNode()).Get();
}

void CPdfExternalOutlineNodes::Clear() noexcept {
    nodes.clear();
}

void CPdfExternalOutlineNodes::CopyFrom(const CPdfExternalOutlineNodes& other) {
    VObj::CArray<VObj::CPtr<CPdfExternalOutlineNode>> copies;
    for (const auto& node : other.nodes) {
        // The copies are built in a separate array, so nodes stays untouched if one fails, and
        // other may be this collection or one inside it. MakeNode gives them the level of this
        // collection, not that of other.
        copies.emplace_back(MakeNode())->CopyFrom(*node);
    }
    nodes = std::move(copies);
}

bool CPdfExternalOutlineNodes::IsEqual(const CPdfExternalOutlineNodes& other) const {
    return std::ranges::equal(nodes, other.nodes, [](const auto& a, const auto& b) { return a->IsEqual(*b); });
}

void CPdfExternalOutlineNodes::Serialize(VObj::CArchive& archive) {
    constexpr std::size_t leastNodeSize = 35;
    archive.SerializeVersion(0);
    if (archive.IsStoring()) {
        archive.WriteSmallValue(GetCount());
    } else {
        // The count goes through CheckCount before Resize creates nodes for it. Check then
        // receives the false that Resize returns for nodes below the deepest level.
        archive.Check(Resize(archive.CheckCount(archive.ReadSmallValue(), leastNodeSize)));
    }
    // One loop serves both directions, since Resize has already made the right number of nodes
    // when reading.
    for (const auto& node : nodes) {
        node->Serialize(archive);
    }
}

void CPdfExternalOutlineNodes::Serialize(CArchiveNode& node) {
    CItems items{*this};
    node.SerializeVersion(0);
    node.SerializeValue(u"nodes", items);
}

VObj::CPtr<CPdfExternalOutlineNode> CPdfExternalOutlineNodes::MakeNode() const {
    // A collection at MaxLevels can be empty but cannot take a node, so AddNew and
    // InsertNewAtStart stop here. Resize tests the level itself, so that a record nested too
    // deeply gives a false result instead.
    VObj::Verify(level < MaxLevels);
    return VObj::Make<CPdfExternalOutlineNode>(level + 1);
}

bool CPdfExternalOutlineNodes::Resize(std::size_t count) {
    if (count > 0 && level == MaxLevels) {
        return false;
    }
    // Shrinking uses resize, but growing uses MakeNode, as resize would add empty pointers. With 5
    // nodes and a count of 3, the first three stay; with 2 nodes and a count of 4, min gives 2 and
    // the loop adds two.
    nodes.resize(std::min(count, nodes.size()));
    while (nodes.size() < count) {
        nodes.push_back(MakeNode());
    }
    return true;
}

void CPdfExternalOutlineNode::SetPage(const IDocumentPage& page) {
    // The identifier is kept and not the page, so FindPage has to look the page up in a list, and
    // it returns null when no page there matches.
    values.pageId = ForOptions(page).GetUniquePageId();
}

VObj::CPtr<IDocumentPage> CPdfExternalOutlineNode::FindPage(
    const VObj::CArray<VObj::CPtr<IDocumentPage>>& pages) const {
    const auto found = std::ranges::find_if(
        pages, [this](const auto& page) { return ForOptions(*page).GetUniquePageId() == values.pageId; });
    return found != pages.end() ? *found : nullptr;
}

void CPdfExternalOutlineNode::CopyFrom(const CPdfExternalOutlineNode& other) {
    values = other.values;
    // This recurses through the whole subtree, so the two nodes share no children afterwards.
    children->CopyFrom(*other.children);
}

bool CPdfExternalOutlineNode::IsEqual(const CPdfExternalOutlineNode& other) const {
    return values == other.values && children->IsEqual(*other.children);
}

void CPdfExternalOutlineNode::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    // The order is the binary layout given at the top, so moving an argument would make existing
    // records unreadable. The children come last and recurse into the same form.
    archive.Serialize(values.caption, values.color, values.isItalic, values.isBold, values.pageId, values.position,
                      *children);
}

void CPdfExternalOutlineNode::Serialize(CArchiveNode& node) {
    node.SerializeVersion(0);
    node.SerializeValue(u"caption", values.caption);
    node.SerializeValue(u"color", values.color);
    node.SerializeValue(u"isItalic", values.isItalic);
    node.SerializeValue(u"isBold", values.isBold);
    // A text that is no identifier stands for none.
    VObj::CUnicodeString page = values.pageId.IsNull() ? VObj::CUnicodeString() : values.pageId.Guid().UnicodeStr();
    // The text is parsed back only when reading, and only if the call returned true; otherwise the
    // identifier stays as it was.
    if (node.SerializeValue(u"pageId", page) && !node.IsStoring()) {
        values.pageId = CUniquePageId(VObj::CGuid::Parse(page).value_or(VObj::CGuid()));
    }
    node.SerializeValue(u"position", values.position);
    node.SerializeValue(u"children", *children);
}

}  // namespace Kavari
