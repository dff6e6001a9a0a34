#pragma once

#include <TextLayout/Paragraph.h>

/// What the texts of all pages of a document share.
namespace TextLayout {

/// Hosts know the numbers.
VOBJ_ENUM(EStyleRole, 14, Text, TableText, Heading, TableHeading, PictureCaption, TableCaption, TableOfContents,
          Footnote, Endnote, RunningTitle, Garbage, Other, Barcode, HeadingNumber);

struct CParagraphStyle {
    VObj::CGuid id;
    /// Empty until the style is named.
    VObj::CUnicodeString name;
    EStyleRole role = EStyleRole::Text;
    /// That of a heading; -1 for none.
    int32_t level = -1;
    /// Without a style of their own.
    CCharParams params;
    /// Paragraphs have formats of their own; what differs is told beside the style.
    CParagraphFormat format = {};

    /// The fields; the format since form 1.
    void Serialize(VObj::CArchive& archive, int32_t form = CurrentTextForm) {
        archive.Serialize(id, name, role, level);
        params.Serialize(archive, form);
        if (form >= 1) {
            format.Serialize(archive, form);
        }
    }
    friend bool operator==(const CParagraphStyle&, const CParagraphStyle&) = default;
};

/// A paragraph style with some of its character parameters changed; a plain one, which has its paragraph style's id,
/// changes none.
struct CCharacterStyle {
    VObj::CGuid id;
    VObj::CGuid paragraphStyle;
    CCharParams params;
    CCharParamSet overridden;

    bool IsPlain() const noexcept { return id == paragraphStyle; }
    /// The fields.
    void Serialize(VObj::CArchive& archive, int32_t form = CurrentTextForm) {
        archive.Serialize(id, paragraphStyle);
        params.Serialize(archive, form);
        archive.Serialize(overridden);
    }
    friend bool operator==(const CCharacterStyle&, const CCharacterStyle&) = default;
};

/// A line that stands at the same place on many pages. Pages that are synthesised later find theirs by it.
struct CRunningTitle {
    /// Small ones only, without numbers, blanks and marks; empty for a lone page number.
    VObj::CUnicodeString letters;
    /// Whether it stands above the text or below.
    bool isAbove = true;
    /// Of its first line, from the page's upper edge, in 1/100 pt.
    int32_t baseline = 0;
    /// In 1/20 pt.
    int32_t size = 0;

    /// The fields.
    void Serialize(VObj::CArchive& archive) { archive.Serialize(letters, isAbove, baseline, size); }
    friend auto operator<=>(const CRunningTitle&, const CRunningTitle&) = default;
};

/// The styles of a document. There is always the default one, which texts have that were never synthesised; its id is
/// the same in every document.
///
/// Styles are given out as copies: whoever loads the collection replaces them all.
class IStyleCollection : public virtual VObj::IObject {
public:
    /// Paragraph styles, in the order added.
    virtual int32_t GetCount() const = 0;
    virtual CParagraphStyle GetAt(int32_t index) const = 0;
    virtual VObj::COptional<CParagraphStyle> FindParagraphStyle(const VObj::CGuid& id) const = 0;
    virtual VObj::COptional<CCharacterStyle> FindCharacterStyle(const VObj::CGuid& id) const = 0;
    virtual VObj::CGuid GetDefaultStyleId() const = 0;
    /// Those that are not plain.
    virtual VObj::CArray<CCharacterStyle> GetCharacterStyles() const = 0;

    virtual void SetStyleName(int32_t index, VObj::CUnicodeStringView name) = 0;
    /// An id that is there already, or none, is an internal error.
    virtual void AddParagraphStyle(CParagraphStyle style) = 0;
    /// Its paragraph style must be there.
    virtual void AddCharacterStyle(CCharacterStyle style) = 0;
    /// Puts these in the place of all others, under the same conditions. The default style must be among them.
    virtual void SetStyles(VObj::CArray<CParagraphStyle> paragraphStyles,
                           VObj::CArray<CCharacterStyle> characterStyles) = 0;
};

/// "Text.DocumentGlobalData"
class IDocumentGlobalData : public virtual VObj::IObject {
public:
    /// The same object for life; it changes when the data are loaded.
    virtual VObj::CPtr<IStyleCollection> GetStyles() = 0;
    /// A number that documents of older versions bring along; kept and stored.
    virtual void SetLegacyValue(int64_t value) = 0;
    virtual int64_t GetLegacyValue() const = 0;

    static constexpr std::size_t MostRunningTitles = 200;
    virtual VObj::CArray<CRunningTitle> GetRunningTitles() const = 0;
    /// Only the first `MostRunningTitles` are kept.
    virtual void SetRunningTitles(VObj::CArray<CRunningTitle> titles) = 0;
};

}  // namespace TextLayout
