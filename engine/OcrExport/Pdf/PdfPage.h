#pragma once

#include "OcrExport/Page/PageReading.h"

#include <Export/PdfParams.h>

#include <VObj/Files/MemoryFile.h>

#include <set>

namespace OcrExport {

/// What of the parameters a page's content depends on. It travels with the page's task, so there are no passwords.
struct CPdfPageRules {
    VObj::CEnumSet<Kavari::TPdfExportOptions> attributes;
    Kavari::TPdfExportMode mode = Kavari::TPdfExportMode::ImageOnText;
    Export::CPdfPictures pictures;
    VObj::COptional<Kavari::CColor> hyperlinksColor;
    /// Files of the first versions can't have the best packing of letters.
    bool hasJbig2 = true;
    /// Texts and pictures are marked with what they are.
    bool isTagged = true;
    bool isArchive = false;

    bool Has(Kavari::TPdfExportOptions attribute) const { return attributes.Has(attribute); }
    /// Whether texts are seen, in real fonts.
    bool ShowsText() const {
        using enum Kavari::TPdfExportMode;
        return mode == TextAndPictures || mode == TextOnImage;
    }

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(attributes, mode, pictures, hyperlinksColor, hasJbig2, isTagged, isArchive);
    }
};

/// How the page must be read for it.
CReadingRules MakeReadingRules(const CPdfPageRules& rules);

/// A page ready to be put into a PDF file. To make it takes nearly all the time, and nothing of the other pages; so it
/// is made by threads or workers, or long before the file. Places are points from the lower left corner.
struct CPdfPage {
    struct CPicture {
        /// Those of its dictionary.
        VObj::CString entries;
        VObj::CBytes bytes;

        void Serialize(VObj::CArchive& archive) { archive.Serialize(entries, bytes); }
    };
    struct CLink {
        /// Left, bottom, right, top.
        std::array<double, 4> place{};
        VObj::CUnicodeString target;
        /// The part that its text belongs to; -1 for none.
        int32_t part = -1;

        void Serialize(VObj::CArchive& archive) {
            archive.Serialize(place[0], place[1], place[2], place[3], target, part);
        }
    };
    struct CHeading {
        int32_t level = 1;
        double top = 0;
        VObj::CUnicodeString title;

        void Serialize(VObj::CArchive& archive) { archive.Serialize(level, top, title); }
    };

    /// A part of the page's structure, as "P", "H1" or "TD".
    struct CPart {
        VObj::CString tag;
        /// The part that it belongs to, which comes before it; -1 for none.
        int32_t parent = -1;
        /// By which its content is marked, counted from 0; -1 for a part that only holds others.
        int32_t mark = -1;
        /// What else is told of it.
        VObj::CString entries;

        void Serialize(VObj::CArchive& archive) { archive.Serialize(tag, parent, mark, entries); }
    };

    /// A word that is drawn in a real font, which the file's writer has.
    struct CText {
        VObj::CUnicodeString text;
        VObj::CUnicodeString font;
        bool isBold = false;
        bool isItalic = false;
        double size = 0;
        Kavari::CBlockColor color = Kavari::BlackColor;
        /// From where it runs, and where to.
        double x = 0;
        double y = 0;
        DocumentProcessing::ETurn turn = DocumentProcessing::ETurn::None;
        double width = 0;
        /// That of its part; -1 for none.
        int32_t mark = -1;
        /// Only found, read and copied.
        bool isHidden = false;

        void Serialize(VObj::CArchive& archive) {
            archive.Serialize(text, font, isBold, isItalic, size, color, x, y);
            DocumentProcessing::SerializeNumber(archive, turn, -1, 3);
            archive.Serialize(width, mark, isHidden);
        }
    };

    /// As users count, from 1; 0 when nobody knows.
    int32_t number = 0;
    double width = 0;
    double height = 0;
    /// What its blocks cover: left, top, right and bottom, here from the upper left corner.
    std::array<double, 4> blocks{};
    /// How many points a pixel of the page's image is.
    double pixelSize = 0;
    /// That of most words, by its name in the language database; may be empty.
    VObj::CUnicodeString language;
    bool hasHiddenText = false;
    /// The packed operators. They name the pictures /I0, /I1 and so on, and the fonts /F and /R.
    VObj::CBytes content;
    VObj::CArray<CPicture> pictures;
    VObj::CArray<CPart> parts;
    /// The characters beyond U+FFFF, which the codes of /R stand for, from 1.
    VObj::CArray<uint32_t> rareCharacters;
    VObj::CArray<CText> texts;
    VObj::CArray<CLink> links;
    VObj::CArray<CHeading> headings;

    /// Version 0, the fields. Stored pages come from anywhere.
    void Serialize(VObj::CArchive& archive);
};

/// The four numbers that turn what is drawn.
std::string_view PdfDirection(DocumentProcessing::ETurn turn);

/// The page must have been read by the rules.
CPdfPage PreparePage(const CPage& page, const CPdfPageRules& rules);

}  // namespace OcrExport
