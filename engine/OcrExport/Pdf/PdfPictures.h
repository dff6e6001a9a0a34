#pragma once

#include "OcrExport/Files/PageLayers.h"
#include "OcrExport/Pdf/PdfPage.h"

namespace OcrExport {

/// Draws what is seen of a page's picture: adds operators to a page's content and what they name to its pictures.
class CPdfPictureDrawer {
public:
    /// Keeps both; the page must have a picture.
    CPdfPictureDrawer(const CPage& sourcePage, const CPdfPageRules& pageRules, std::string& operators,
                      VObj::CArray<CPdfPage::CPicture>& madePictures);

    /// As it was scanned.
    void DrawPage();
    /// What is left when the letters are taken away.
    void DrawGround();
    /// A part of it.
    void DrawPart(const VObj::CRect& part);
    /// Only the letters of a part, for white paper.
    void DrawWord(const VObj::CRect& part);

    /// Black where no letters are.
    Kavari::CBlockColor GetLetterColor(const VObj::CRect& rect);

private:
    /// One picture, or only operators.
    struct CStep {
        std::string operators;
        CPdfPage::CPicture picture;
    };
    using CDrawing = VObj::CArray<CStep>;

    const CPage& page;
    const CPdfPageRules& rules;
    std::string& content;
    VObj::CArray<CPdfPage::CPicture>& pictures;
    Image::CPix picture;
    /// Made when they are first asked for.
    VObj::COptional<CPageLayers> layers;

    bool IsBlackAndWhite() const { return pixGetDepth(picture.get()) == 1; }
    const CPageLayers& GetLayers();
    CPageLayers MakePageLayers() const;
    CDrawing DrawWhole() const;
    CDrawing DrawGround(const CPageLayers& drawn) const;
    CDrawing DrawLetters(const CPageLayers& drawn) const;
    CStep DrawLetters(PIX* letters, const VObj::CRect& part, Kavari::CBlockColor color) const;
    CStep Place(const VObj::CRect& part, CPdfPage::CPicture placed, std::string_view before = {}) const;
    CStep DrawColored(const CPackedPicture& packed, const VObj::CRect& part) const;
    CStep PackPart(const VObj::CRect& part) const;
    void Add(CDrawing drawing, std::string_view layer);
};

}  // namespace OcrExport
