#pragma once

#include <Kavari/PageIds.h>
#include <TextLayout/Paragraph.h>

#include <VObj/Archive/Archive.h>

namespace TextLayout {

class IDocumentGlobalData;
class IPageStructure;
class ITextStorage;

/// A text, or a part of one, that stands outside the main flow.
struct CStructureEntry {
    /// That of its element in the text storage.
    VObj::CGuid text;
    /// Those of its lines. Of the text's paragraphs, only those that begin in them stand outside the main flow; none
    /// stand for the whole text.
    VObj::CArray<VObj::CRect> rects;

    /// A paragraph begins where its first letter was read that was read on the page; without one it stays in the flow.
    bool Includes(const CParagraph& paragraph) const {
        const VObj::COptional<VObj::CRect> first = FindFirstRect(paragraph);
        const auto hasMiddle = [&](const VObj::CRect& rect) {
            const int32_t x = first->left + (first->right - first->left) / 2;
            const int32_t y = first->top + (first->bottom - first->top) / 2;
            return rect.left <= x && x < rect.right && rect.top <= y && y < rect.bottom;
        };
        return rects.empty() || (first && std::ranges::any_of(rects, hasMiddle));
    }

    void Serialize(VObj::CArchive& archive) { archive.Serialize(text, rects); }
    friend bool operator==(const CStructureEntry&, const CStructureEntry&) = default;
};

/// Such as the footnotes of a page: one item for each note, with its texts in reading order.
struct CStructureElement {
    VObj::CArray<VObj::CArray<CStructureEntry>> items;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(items); }
    friend bool operator==(const CStructureElement&, const CStructureElement&) = default;
};

struct CPageStructureContent {
    VObj::CArray<CStructureElement> elements;
    /// What belongs to the page as a whole, before and behind all else.
    VObj::CArray<CStructureEntry> leading;
    VObj::CArray<CStructureEntry> trailing;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(elements, leading, trailing); }
    friend bool operator==(const CPageStructureContent&, const CPageStructureContent&) = default;
};

/// Where an entry stands; -1 for no such place.
struct CStructurePlace {
    int32_t element = -1;
    int32_t item = -1;
    int32_t entry = -1;

    friend bool operator==(const CStructurePlace&, const CStructurePlace&) = default;
};

class IPageStructureListener {
public:
    virtual ~IPageStructureListener() = default;
    virtual void OnPageStructureChanged(IPageStructure& structure) = 0;
};

/// "Text::PageStructure": which texts of a page stand outside its main flow. One that is empty says that none does.
class IPageStructure : public virtual VObj::IObject {
public:
    virtual void SetPage(Kavari::CStoredPageId page) = 0;
    virtual Kavari::CStoredPageId GetPage() const = 0;

    /// Keeps the page's texts and the document's data until `Detach`. Binding twice is an internal error.
    virtual void Bind(VObj::CPtr<ITextStorage> storage, VObj::CPtr<IDocumentGlobalData> globalData) = 0;
    virtual void Detach() = 0;
    /// Whether it is bound.
    virtual bool IsReady() const = 0;

    /// Without the entries whose texts are gone. The structure must be ready.
    virtual CPageStructureContent GetContent() const = 0;
    virtual void SetContent(CPageStructureContent content) = 0;
    /// Where a text stands among the elements; nothing for one that has paragraphs in the main flow.
    virtual VObj::COptional<CStructurePlace> Find(const VObj::CGuid& text) const = 0;

    /// As with a text storage.
    virtual void AddListener(IPageStructureListener& listener, int32_t priority) = 0;
    virtual void RemoveListener(IPageStructureListener& listener) = 0;
};

}  // namespace TextLayout
