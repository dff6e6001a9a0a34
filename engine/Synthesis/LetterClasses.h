#pragma once

#include "Synthesis/DocumentFacts.h"

namespace Synthesis {

/// Letters of one size, weight and kind of face, wherever they stand in the document.
struct CLetterClass {
    double size = 0;
    EFace face = EFace::Serif;
    bool isBold = false;
    bool isItalic = false;
    /// That of the headings which are set in them, from 1 on; 0 for other texts. None while nobody knows.
    VObj::COptional<int32_t> level;
    int64_t letterCount = 0;
    /// From the document's styles.
    bool isKnown = false;
    /// The sum of how wide its letters are, see `CLetterFacts`.
    double width = 0;
    /// That of their heights, where they are too narrow to be set in it; 0 for none.
    double highSize = 0;

    /// How large they look: those of typewriters have more room.
    double GetSeenSize() const { return face == EFace::Monospaced ? std::max(1.12 * size, highSize) : size; }
    void Add(const CLetterFacts& letters) {
        letterCount += letters.count;
        width += letters.count * letters.width;
    }
    /// How wide its letters are on average; 0 where nobody has measured it.
    double GetWidth() const { return letterCount > 0 ? width / static_cast<double>(letterCount) : 0; }
};

/// Sorts the paragraphs of a document by their letters, and tells which ones are usual. Classes are named by their
/// places.
class CLetterClasses {
public:
    /// The document may know classes from its styles, the usual letters first.
    CLetterClasses(const CDocumentFacts& documentFacts, VObj::CArray<CLetterClass> knownClasses);

    /// -1 for paragraphs without letters. Those that count come first: short ones join what longer ones have founded.
    int32_t GetClassOf(std::size_t paragraph) const { return classOf[paragraph]; }
    const CLetterClass* Find(std::size_t paragraph) const {
        return classOf[paragraph] >= 0 ? &classes[static_cast<std::size_t>(classOf[paragraph])] : nullptr;
    }
    VObj::CArray<CLetterClass>& Get() noexcept { return classes; }
    const VObj::CArray<CLetterClass>& Get() const noexcept { return classes; }

    bool IsEmpty() const noexcept { return classes.empty(); }
    int64_t CountLetters() const noexcept { return letterCount; }
    int32_t GetBodyIndex() const noexcept { return body; }
    const CLetterClass& GetBody() const { return classes[static_cast<std::size_t>(body)]; }
    /// How many times as thick strokes are as ordinary ones, in letters of a size and face on a page; 0 when nobody has
    /// measured any.
    double GetBoldness(double stroke, double size, EFace face, int32_t page) const;
    /// The same of a paragraph's letters, as if they were of a size and face.
    double GetBoldness(const CParagraphFacts& paragraph, double size, EFace face) const;
    double GetBoldnessOf(std::size_t paragraph) const;
    /// From where on letters are bold. The few of a short paragraph are measured badly.
    double GetLeastBoldness() const noexcept { return leastBoldness; }
    /// The same for the words of a paragraph: no nearer to the bold letters of a face than to its plain ones.
    double GetLeastBoldness(EFace face) const { return leastOfFaces[static_cast<std::size_t>(face)]; }
    /// Whether tills or typewriters have printed all.
    bool AreTyped() const noexcept { return typedStroke > 0; }
    /// From how many degrees on letters are italic.
    int32_t GetLeastSlant() const noexcept { return leastSlant; }

private:
    const CDocumentFacts& facts;
    VObj::CArray<CLetterClass> classes;
    VObj::CArray<int32_t> classOf;
    int64_t letterCount = 0;
    /// How thick ordinary strokes are against the size of their letters, in a face with serifs.
    double usualWeight = 0;
    /// By how much copying has thickened all strokes, in points: as much in large letters as in small ones.
    double addedInk = 0;
    /// How thick those of a typed document are, in points; 0 for any other.
    double typedStroke = 0;
    double leastBoldness = 0;
    std::array<double, 3> leastOfFaces{};
    int32_t leastSlant = TextLayout::LeastSlant;
    int32_t body = 0;

    /// Told the face of each paragraph.
    void MeasureWeights(const VObj::CArray<EFace>& faces);
    void MeasureUsualWeight(const VObj::CArray<EFace>& faces);
    void FindLeastBoldness(const VObj::CArray<EFace>& faces);
    void FindLeastOfFaces();
    bool IsBold(const CParagraphFacts& paragraph, double size, EFace face) const;
    double FindOtherSize(const VObj::CArray<EFace>& faces, std::size_t begin, std::size_t end, std::size_t cell,
                         double usual) const;
    void EvenRow(const VObj::CArray<EFace>& faces, std::size_t begin, std::size_t end, double usual, double usualWidth,
                 VObj::CArray<double>& sizes) const;
    VObj::CArray<double> FindCellSizes(const VObj::CArray<EFace>& faces) const;
    int32_t FindNearest(const CLetterClass& letters, double share) const;
    int32_t FindOrAdd(const CLetterClass& letters, double share);
    int32_t Join(const CParagraphFacts& paragraph, EFace face, double knownSize);
    void AlignSizes();
    void SetBold(std::size_t paragraph, CLetterClass letters, bool isBold);
    void AlignCells();
    void FindBody();
    void AlignShortTexts();
    void AlignTypedSigns();
};

}  // namespace Synthesis
