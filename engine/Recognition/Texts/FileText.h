#pragma once

#include "Brisca/PdfText.h"
#include "Recognition/Page/StraightPage.h"
#include "Recognition/Texts/PageItem.h"

#include <Recognizer/Params.h>

namespace Recognition {

/// How many quarters clockwise set the letters of a PDF page upright; nothing where these are too few of those that one
/// sees, as on a scan that somebody has stamped.
VObj::COptional<int32_t> FindQuartersOfFile(const AuxInfo::IPdfTextContent& layer, int32_t seenLetters);

/// The text that a page's PDF file holds, compared with what one sees of the page.
class CFileText {
public:
    /// The page must outlive this.
    CFileText(VObj::CPtr<AuxInfo::IPdfTextContent> fileLayer, const CStraightPage& straightPage);

    const AuxInfo::IPdfTextContent& GetLayer() const { return *layer; }
    /// Whether a text with these parameters may be taken from the file.
    bool IsWanted(const Recognizer::CRecognizerParams& params) const;

    struct CBlockText {
        AuxInfo::CPdfBlockText content;
        /// Whether the file names all letters that one sees.
        bool isWhole = false;
    };
    /// On the picture, the words whose middle stands in none of these places.
    VObj::CArray<VObj::CRect> FindWordsOutside(const VObj::CArray<VObj::CRect>& regions) const;
    /// What stands in a region of the picture, without what is written in some pictures there.
    CBlockText Read(const VObj::CArray<VObj::CRect>& region, const Recognizer::CRecognizerParams& params,
                    const VObj::CArray<VObj::CRect>& pictures = {}) const;
    /// On the straight page, what stands in the lines of such a region like a letter and is none of the file's.
    VObj::CArray<VObj::CRect> FindDrawnSigns(const VObj::CArray<VObj::CRect>& region) const;
    /// On the picture, the small ones that stand like words in the lines of such a region.
    VObj::CArray<VObj::CRect> FindPicturesInLines(const VObj::CArray<VObj::CRect>& region) const;
    /// On the picture, those that stand in a cell with its text: above or below it, or beside one line.
    VObj::CArray<VObj::CRect> FindPicturesInCell(const VObj::CArray<VObj::CRect>& cell) const;
    /// Whether the file names most of the letters that one sees in a place, outside those that are covered.
    bool Knows(const VObj::CRect& place, const VObj::CArray<VObj::CRect>& covered) const;
    /// Those that the file tells beside its lines of text; nothing when it tells none.
    VObj::COptional<VObj::CArray<AuxInfo::CPdfPicture>> GetPictures() const;
    VObj::CArray<VObj::CRect> GetWordPlaces() const;
    /// The words outside the others, which are things and rules, as items of a layout: in the order in which the file
    /// writes them.
    VObj::CArray<CPageItem> GetItemsBeside(const VObj::CArray<CPageItem>& others, const VObj::CRect& part) const;
    bool IsRightToLeft() const;
    /// A text that runs upwards or downwards.
    struct CTurnedText {
        VObj::CRect rect;
        /// How many quarters clockwise set it upright.
        int32_t quarters = 0;
        VObj::CArray<AuxInfo::CPdfWord> words;
    };
    const VObj::CArray<CTurnedText>& GetTurnedTexts() const { return turnedTexts; }

private:
    /// A shape before a word that makes an item of a list of it. Files draw them, or have letters for them.
    struct CBullet {
        VObj::CRect rect;
        /// The nearest one.
        std::size_t letter = 0;
    };
    /// A shape that belongs to no letter of the file.
    struct CStray {
        VObj::CRect rect;
        bool isInWord = false;
        /// Of a small one, which stands in a line like a word.
        bool isOfPicture = false;
    };

    const VObj::CPtr<AuxInfo::IPdfTextContent> layer;
    const CStraightPage& page;
    /// On the straight page, as everything here.
    VObj::CArray<VObj::CRect> places;
    /// Without those that stand otherwise than the page, and those that nobody sees.
    VObj::CArray<AuxInfo::CPdfWord> words;
    VObj::CArray<CTurnedText> turnedTexts;
    VObj::CArray<CStray> strays;
    VObj::CArray<CBullet> bullets;

    /// How many quarters clockwise set it upright; nothing for one that stands askew.
    VObj::COptional<int32_t> FindQuarters(const AuxInfo::CPdfWord& word) const;
    double GetFontSize(const AuxInfo::CPdfWord& word) const;
    VObj::CRect GetFrame(const AuxInfo::CPdfWord& word) const;
    VObj::CArray<double> MeasurePitches() const;
    bool RunsIntoPicture(std::size_t index, const VObj::CRect& picture) const;
    bool IsBulletBefore(const AuxInfo::CPdfWord& word, const AuxInfo::CPdfWord& next) const;
    void FitPictures(TextLayout::CRecognizedText& text) const;
    void AddBullets(AuxInfo::CPdfBlockText& block) const;
    void FindStrays();
    /// Takes their words from the others.
    void TakeTurnedTexts();
};

}  // namespace Recognition
