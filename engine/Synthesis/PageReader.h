#pragma once

#include "Synthesis/DocumentColors.h"

#include <DocumentProcessing/Blocks.h>
#include <TextLayout/IPageData.h>
#include <TextLayout/ITextStorage.h>

namespace Synthesis {

/// Adds what a supplied page shows to the facts of its document. Letters that have no place on the page, since somebody
/// typed them, don't count. Of a page without texts nothing is asked but that: one that was never read may know even
/// its size from its picture alone, which takes long to load.
class CPageReader {
public:
    CPageReader(Kavari::CPageId id, TextLayout::IPageData& data, CDocumentFacts& documentFacts);

    void Read();

private:
    TextLayout::IPageData& page;
    const VObj::CPtr<TextLayout::ITextStorage> storage;
    VObj::CSize size;
    CDocumentFacts& facts;
    CPageFacts pageFacts;
    VObj::CArray<CSeenWord> seenWords;

    void ReadMeasures();
    void Read(const VObj::CArray<VObj::CPtr<DocumentProcessing::IBlock>>& blocks);
    void ReadTable(DocumentProcessing::ITableBlock& table);
    void ReadText(const DocumentProcessing::ITextBlock& block, ETextPlace place, bool isMirrored);
    VObj::CUnicodeString GetLetters(const DocumentProcessing::IBlock& block) const;
    void GatherStyles(const TextLayout::CParagraph& paragraph, bool isTyped);
};

}  // namespace Synthesis
