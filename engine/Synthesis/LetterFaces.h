#pragma once

#include "Synthesis/DocumentFacts.h"

namespace Synthesis {

/// Whether the face that was seen is that of the letters, rather than of their slant or their few feet.
bool TellsFace(const CLetterFacts& letters);

/// Worn letters without feet have serifs if most words of all that are as high and as wide say so.
void TakeLostSerifs(CDocumentFacts& facts);

/// Whether a till or a typewriter has written the document: nearly all lines give their letters as much room, and in
/// many each letter has the same.
bool IsTyped(const CDocumentFacts& facts);

/// In such a document, letters that were taken for others have the one face that it has, and so are measured alike. In
/// others, lines have that of typed ones beside them if their letters take the same room.
void TakeTypedFaces(CDocumentFacts& facts);

/// Whether all pages are scans of receipts: each line stands by itself on paper that is hardly wider than forty
/// letters. Tills have one font, in few sizes that differ much.
bool AreReceipts(const CDocumentFacts& facts);

/// The kind of face of each paragraph, told which of them are bold. `known` is that of the document's usual text, if
/// its styles tell it.
VObj::CArray<EFace> FindFaces(const CDocumentFacts& facts, const std::vector<char>& isBold,
                              const VObj::COptional<EFace>& known);

/// On some papers, a network isn't sure which of many words are bold: then only what was measured of strokes tells it.
void WeighSeenLooks(CDocumentFacts& facts);

}  // namespace Synthesis
