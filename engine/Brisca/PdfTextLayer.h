/*
 * Declares the text layer of one PDF page: its letters, fonts and pictures, placed on the picture
 * of the page. The words that callers pass to MakeText are ranges of indices into the letters of
 * GetText, and the block that it returns is what StoreText takes. The letters don't change after
 * construction, so such ranges stay valid; SetFace replaces only names of fonts.
 */
#pragma once

#include "Brisca/PageText.h"

#include <set>

namespace Brisca {

class CPdfTextLayer final : public AuxInfo::IPdfTextContent {
public:
    /// The converter leads to the picture from the one that was taken from the file. Without one, the picture has the
    /// page's own size at that resolution.
    CPdfTextLayer(const CPageText& page, int32_t pictureResolution, const Image::ICoordinatesConverter* converter);

    // Hidden text is no reason here: it can still be read, though GetShownLetters leaves it out.
    bool IsUntrusted() const override { return !isReadable || isStrange; }
    VObj::CArray<VObj::CRect> GetShownLetters() const override;
    VObj::CArray<VObj::CUnicodeString> GetLinesIn(const Image::IRegion& place) const override;
    const AuxInfo::CPdfText& GetText() const override { return file; }
    bool IsReadable() const override { return isReadable; }
    bool IsHidden() const override { return isHidden; }
    bool IsStrange() const override { return isStrange; }
    void SetFace(std::size_t font, TextLayout::EFace face) override;
    AuxInfo::CPdfBlockText MakeText(VObj::CArray<AuxInfo::CPdfWord> words,
                                    const VObj::CArray<Kavari::CRecognitionLanguage>& languages) const override;
    AuxInfo::CPdfBlockText MakeText(VObj::CArray<AuxInfo::CPdfWord> words) const override;
    void StoreText(const AuxInfo::CPdfBlockText& text, const VObj::CGuid& id,
                   Synthesis::TParagraphExtraction extraction, TextLayout::ITextStorage& storage) const override;

private:
    using CWord = AuxInfo::CPdfWord;
    using CLine = VObj::CArray<CWord>;

    // Pixels per inch of the picture, by which StoreText converts the sizes of fonts for its
    // lines.
    const int32_t resolution;
    const bool isReadable;
    const bool isHidden;
    const bool isStrange;
    AuxInfo::CPdfText file;

    VObj::CArray<std::size_t> Order(const CLine& line) const;
    bool IsApart(const CWord& one, const CWord& other) const;
    bool IsMarkOfNote(const CWord& mark, const CWord& word) const;
    void AddLine(const CLine& line, const VObj::CArray<Kavari::CRecognitionLanguage>& languages,
                 AuxInfo::CPdfBlockText& block) const;
    // Wants the whole block, since FindFont uses the one answer for all of its lines.
    std::set<int32_t> FindUntrueSizes(const AuxInfo::CPdfBlockText& block) const;
    TextLayout::CLineFont FindFont(const AuxInfo::CPdfBlockText& block, const TextLayout::CRecognizedLine& line,
                                   const std::set<int32_t>& untrueSizes) const;
    TextLayout::CParagraph WithFonts(const TextLayout::CParagraph& paragraph,
                                     const VObj::CArray<int32_t>& fontOfUnit) const;
};

}  // namespace Brisca
