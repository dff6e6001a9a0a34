#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// A part of a page from edge to edge, whose blocks stand in columns.
struct CBand {
    struct CColumn {
        int32_t left = 0;
        int32_t right = 0;
        VObj::CArray<const CBlock*> blocks;
        /// How far its right edge may be from that of its letters, so that other fonts have room.
        int32_t spare = 0;
        /// How far from its left edge a text begins at least, if it has the room.
        int32_t inset = 0;
    };
    int32_t top = 0;
    int32_t bottom = 0;
    /// From left to right; their blocks from top to bottom.
    VObj::CArray<CColumn> columns;
};

/// From top to bottom. Bands of the same columns that follow each other become one.
VObj::CArray<CBand> FindBands(const CPage& page);

/// A text may run from above a column into the space beside it. It is cut there, so that no block reaches around
/// another. So are headings below a column, which go before the text below all columns.
void SeparateBlocks(CPage& page);

/// The first column may begin with texts above all columns, as notes below a table are. They become a block of their own
/// where the next column goes on with its text: a part of a paragraph can't begin lower than its column.
void SeparateTextsAboveColumns(CPage& page);

/// Whether a table reaches from edge to edge of the paper, as bars behind its rows do, and so over the margins.
bool IsBarAcross(const CPage& page, const CBlock& block);
/// The same of a line that reaches at least one edge of the paper, where no text stands.
bool ReachesOut(const CPage& page, const CBlock& block);

/// Whether a picture stands beside texts of its column, which then run around it.
bool HasTextBeside(const CBlock& block, const CBand::CColumn& column);

/// The part of a column that pictures leave to the lines of a block beside them. Programs leave that by themselves, so
/// no indent is to do it, too.
CBand::CColumn FindRoomBesidePictures(const CBlock& block, const CBand::CColumn& column);

/// The paragraphs of a block, for formats that give each a place. One that runs around another block is cut where that
/// begins or ends, unless it shows changes.
VObj::CArray<CParagraph> DivideBesideBlocks(const CPage& page, const CBlock& block);

}  // namespace OcrExport
