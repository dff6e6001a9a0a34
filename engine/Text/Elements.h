#pragma once

#include <TextLayout/ITextStorage.h>

#include <map>
#include <variant>

/// The text of a page as plain values. An element never changes: another one takes its place, so whoever keeps an old
/// one has the old state.
namespace TextLayout {

inline bool IsSameParagraph(const std::shared_ptr<const CParagraph>& a, const std::shared_ptr<const CParagraph>& b) {
    return a == b || *a == *b;
}

struct CTextElement {
    ETextKind kind = ETextKind::Body;
    bool hasFileFonts = false;
    CParagraphs paragraphs;

    friend bool operator==(const CTextElement& a, const CTextElement& b) {
        return a.kind == b.kind && a.hasFileFonts == b.hasFileFonts &&
               std::ranges::equal(a.paragraphs, b.paragraphs, IsSameParagraph);
    }
};

struct CPictureElement {
    /// As a region has them.
    VObj::CArray<VObj::CRect> rects;

    friend bool operator==(const CPictureElement&, const CPictureElement&) = default;
};

struct CBarcodeElement {
    VObj::CUnicodeString text;

    friend bool operator==(const CBarcodeElement&, const CBarcodeElement&) = default;
};

/// In the order of `EElementKind`.
using CElement = std::variant<CTextElement, CTextTableGrid, CPictureElement, CBarcodeElement>;
using CElementPtr = std::shared_ptr<const CElement>;
using CElements = std::map<VObj::CGuid, CElementPtr>;

inline std::shared_ptr<const CParagraph> Share(CParagraph paragraph) {
    return std::make_shared<const CParagraph>(std::move(paragraph));
}
inline CElementPtr Share(CElement element) {
    return std::make_shared<const CElement>(std::move(element));
}

/// Null when the element is absent or of another kind.
template <class Value>
const Value* ValueOf(const CElementPtr& element) {
    return element != nullptr ? std::get_if<Value>(element.get()) : nullptr;
}

/// Which ids have other elements than before; null stands for none.
using CElementChanges = CElements;

inline CElementPtr FindIn(const CElements& elements, const VObj::CGuid& id) {
    const auto found = elements.find(id);
    return found != elements.end() ? found->second : nullptr;
}

}  // namespace TextLayout
