#pragma once

#include <TextLayout/Paragraph.h>

/// The text of a whole document, for whoever searches or analyses it: one string, and beside it what its characters
/// belong to, look like and came from.
namespace Text {

/// A part stands beside the others: the main text, the header or the footnotes of a page.
VOBJ_ENUM(EElement, 7, Part, Paragraph, Table, Row, Cell, List, ListItem);

struct CElement {
    EElement kind = EElement::Part;
    /// An index into the elements; -1 for a part. A parent stands before its children.
    int32_t parent = -1;
    /// Its place in the text. A paragraph ends with a U+2029.
    int32_t begin = 0;
    int32_t end = 0;
    /// Of a paragraph an index into the formats, of a cell into the cells; else -1.
    int32_t details = -1;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(kind, parent, begin, end, details); }
    friend bool operator==(const CElement&, const CElement&) = default;
};

struct CCell {
    /// Counted in columns and rows.
    VObj::CRect place;
    /// In pixels of the page; 0 when it is not known.
    int32_t width = 0;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(place, width); }
    friend bool operator==(const CCell&, const CCell&) = default;
};

/// A value for some characters. Others of the same name may overlap it.
template <class T>
struct TMark {
    int32_t begin = 0;
    int32_t end = 0;
    T value;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(begin, end, value); }
    friend bool operator==(const TMark&, const TMark&) = default;
};

/// Where a word, or the part of it that ends a line, stands on the image of its page: the rectangles don't overlap, and
/// cover its letters together.
struct CWordGeometry {
    VObj::CPoint center;
    VObj::CArray<VObj::CRect> rects;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(center, rects); }
    friend bool operator==(const CWordGeometry&, const CWordGeometry&) = default;
};

/// Variants, geometry and rectangles are there if `ITextDocumentOptions` asks for them.
struct CTextDocumentContent {
    using CNumbers = TextLayout::TRuns<int32_t>;

    VObj::CUnicodeString text;
    /// In the order of their beginnings.
    VObj::CArray<CElement> elements;
    VObj::CArray<TextLayout::CParagraphFormat> formats;
    VObj::CArray<CCell> cells;
    /// One for each character, unsuspicious and in no style.
    TextLayout::TRuns<TextLayout::CCharParams> params;

    /// By their names: "Language", "Page", "LineBreak", "LexicalWord". 0 where there is none. They may end before the
    /// text does.
    VObj::CMap<VObj::CUnicodeString, CNumbers> numbers;
    /// "SymbolVariant", "WordVariant": other ways to read a character, or the word that begins there.
    VObj::CMap<VObj::CUnicodeString, VObj::CArray<TMark<VObj::CUnicodeString>>> variants;
    /// "LexicalGeometry": as many marks for a word as it has parts.
    VObj::CArray<TMark<CWordGeometry>> geometry;
    /// For each character its place on the image of its page, "_left", "_top", "_right" and "_bottom", and on the image
    /// that the page was made from, "$left" and so on.
    VObj::CArray<VObj::CRect> rects;
    VObj::CArray<VObj::CRect> sourceRects;

    /// What is known of the document: "ocrversion".
    VObj::CMap<VObj::CUnicodeString, VObj::CUnicodeString> properties;

    int32_t GetLength() const noexcept { return static_cast<int32_t>(text.size()); }
    int32_t GetNumber(VObj::CUnicodeStringView name, int32_t position) const {
        const auto found = numbers.find(VObj::CUnicodeString(name));
        return found != numbers.end() && position < found->second.GetLength() ? found->second.At(position) : 0;
    }
    friend bool operator==(const CTextDocumentContent&, const CTextDocumentContent&) = default;
};

}  // namespace Text
