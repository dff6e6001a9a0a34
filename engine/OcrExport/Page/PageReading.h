#pragma once

#include "FontSupport/FontFaces.h"
#include "OcrExport/Page/PageModel.h"

#include <Export/IExporter.h>
#include <Image/IImageModification.h>
#include <Kavari/ExportEnums.h>
#include <TextLayout/IPageData.h>

namespace OcrExport {

/// The options that mean the same in every format. They act here, so that no writer has to.
struct CReadingRules {
    bool keepsLines = false;
    bool keepsPictures = true;
    /// Small ones in lines of text; else these are without them.
    bool keepsSmallPictures = false;
    /// Barcodes are pictures, as people have them on their papers; programs want to know what they say.
    bool showsCodes = false;
    bool keepsRunningTitles = true;
    bool keepsSeparators = false;
    /// Without those that belong to tables or underline a text.
    bool filtersSeparators = false;
    /// The filter leaves those that somebody has written on.
    bool keepsBlanks = false;
    bool keepsColors = true;
    /// A ground behind the text of a cell fills the cell (Grounds.h).
    bool colorsCells = false;
    /// What is written behind texts, if colours are kept.
    Kavari::TBackgroundColorMode backgroundColors = Kavari::TBackgroundColorMode::Color;
    /// Otherwise a hyphen that a word has only at the end of a line is gone without a trace.
    bool keepsSoftHyphens = false;
    bool tablesOnly = false;
    bool findsLinks = true;
    /// A text that runs around another block stays one block.
    bool keepsBlocks = false;
    /// Footnotes and the like come behind all else.
    bool takesAsidesLast = false;
    /// Places are those of the scan, before it was straightened or cropped.
    bool usesScanPlaces = false;
    /// What else characters and words may be.
    bool takesReadings = false;
    /// What the page's file writes in a picture becomes the picture's text, or stands in its place.
    bool takesLabels = false;
    /// The picture is made anew from the scan, without the changes that its page's data forbid.
    bool recreatesPicture = false;
    /// Attributes that are written; the others are cleared.
    TextLayout::CCharParamSet params = TextLayout::CCharParamSet::All();
    /// How doubtful characters are marked.
    Kavari::CBlockColor doubtfulText = Kavari::NoColor;
    Kavari::CBlockColor doubtfulBackground = Kavari::NoColor;
    Kavari::CBlockColor linkColor = Kavari::NoColor;
    VObj::CUnicodeString defaultFont = u"Times New Roman";
    /// Others become a font that office programs have.
    Fonts::CFontNames allowedFonts = std::nullopt;
};

/// What must not be seen of a page.
struct CHiddenParts {
    Image::CPaintRegions regions;
    /// Whether texts under them are written all the same.
    bool keepsText = false;

    /// The fields.
    void Serialize(VObj::CArchive& archive) { archive.Serialize(regions, keepsText); }
};

/// Whom to ask what was changed in the texts of a page.
struct CPageChanges {
    /// Null: nobody.
    Export::ITrackedChanges* source = nullptr;
    Kavari::CPageId page;
};

/// The page must be supplied. The styles may be null. What is hidden is gone for every format: from the picture, and
/// from the texts with each word that it touches. A region that leaves the page raises ERR_EXPORT_HIDDEN_OUTSIDE_PAGE.
CPage ReadPage(TextLayout::IPageData& data, int32_t number, const CReadingRules& rules,
               const TextLayout::IStyleCollection* styles, const CHiddenParts& hidden = {},
               const CPageChanges& changes = {});
/// Without blocks: the page is never asked for its texts.
CPage ReadPicture(TextLayout::IPageData& data, int32_t number, const CReadingRules& rules,
                  const CHiddenParts& hidden = {});

}  // namespace OcrExport
