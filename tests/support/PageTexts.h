#pragma once

#include "Document/Page/BatchPage.h"
#include "Layout/LayoutSupport.h"
#include "engine/TextSamples.h"

#include <Kavari/Layout/IBlockFactory.h>

/// Pages with layouts and texts. Blocks are named by small numbers, see `IdOf`.
namespace Tests {

/// The page must be held.
inline Kavari::IBlock& AddBlock(Kavari::IDocumentPage& page, int number,
                                Kavari::TBlockType type = Kavari::TBlockType::Text) {
    const auto factory = VObj::CreateObject<Kavari::IBlockFactory>(u"Kavari.BlockFactory");
    const auto block = factory->CreateBlock(type, Kavari::CGuidBasedIdentifier(IdOf(number)));
    block->SetRegion({{10, 20 * number, 300, 20 * number + 20}});
    return page.GetLayout()->GetRootContainer().Add(*block);
}

/// As recognition would leave it.
inline void AddTextBlock(Kavari::IDocumentPage& page, int number, const char16_t* text) {
    Kavari::CLayoutSupport().SetRecognized(AddBlock(page, number), true);
    page.GetTextStorage()->SetRecognizedText(IdOf(number), Recognized({{text, 10, 20 * number}}),
                                             Synthesis::TParagraphExtraction::SingleLines);
}

inline Kavari::IBlock& BlockOf(Kavari::IDocumentPage& page, int number) {
    Kavari::IBlock* const block = page.GetLayout()->GetBlockById(Kavari::CGuidBasedIdentifier(IdOf(number)));
    VObj::Verify(block != nullptr);
    return *block;
}

/// The texts of a page's blocks from 1 up, as far as it has them: "first+second".
inline std::string TextsOf(Kavari::CBatchPage& page) {
    const auto layout = page.CopyItem<Kavari::ILayout>(Kavari::TDocumentPageDataType::Layout);
    const auto texts = page.CopyItem<TextLayout::ITextStorage>(Kavari::TDocumentPageDataType::TextStorage);
    std::string joined;
    for (int number = 1; layout && number < 20; ++number) {
        if (layout->GetBlockById(Kavari::CGuidBasedIdentifier(IdOf(number))) != nullptr) {
            joined += (joined.empty() ? "" : "+") + (texts ? TextOf(*texts, number) : "none");
        }
    }
    return layout ? joined : "no layout";
}

}  // namespace Tests
