#include "Document/Processor/CheckmarkLearning.h"

#include "Document/Page/BatchPage.h"
#include "Document/Read/DocumentProcessingCallback.h"
#include "Document/Read/PageQuestions.h"
#include "Layout/Translators/DPToEngineLayoutTranslator.h"
#include "Layout/Translators/EngineToDPLayoutTranslator.h"

#include <Kavari/Layout/ICheckmarkBlock.h>

namespace Kavari {

void LearnPageCheckmarks(CBatchPage& page, CPageSessionHolder& sessions,
                         const VObj::CPtr<IProcessingCallback>& callback) {
    constexpr int32_t automatic = 0;
    const VObj::CPtr<ILayout> layout = page.GetLayout();
    const VObj::CArray<IBlock*> checkmarks = layout->GetRootContainer().FindBlocks(
        GetBlockSearchFlags() | CBlockSearchMask{TBlockSearchFlags::Checkmark},
        [](IBlock& block) { return block.AsCheckmarkBlock().GetCheckmarkType() == automatic; });
    if (checkmarks.empty()) {
        return;
    }
    const auto data = OpenPagePicture(page);
    CEngineToDPLayoutTranslator there(
        {.documentOptions = VObj::CPtr<IDocumentOptions>(&data->GetDocumentOptions()),
         .debugOptions = VObj::CPtr<const IDocumentDebugOptions>(&data->GetDocumentDebugOptions()),
         .allowsOnlyPdfText = true,
         .translatesTextOptions = false,
         .passesTexts = false});
    const auto translated = there.Run(*layout);
    CDocumentProcessingSession::CBlocks peers;
    for (const IBlock* const checkmark : checkmarks) {
        peers.emplace_back(there.FindTranslatedBlock(*checkmark));
    }
    sessions.GetPageSession(*data)->LearnCheckmarks(peers, VObj::Make<CDocumentProcessingCallback>(callback));

    CDPToEngineLayoutTranslator::CBlockIds ownBlocks;  // which the engine doesn't know
    for (const IBlock* const block :
         layout->GetRootContainer().FindBlocks(GetBlockSearchFlags() | CBlockSearchMask{TBlockSearchFlags::Custom})) {
        ownBlocks.insert(block->GetId());
    }
    CDPToEngineLayoutTranslator(
        {.refreshesAllTexts = false, .takesTextGraphicsType = false, .keptBlocks = std::move(ownBlocks)})
        .Run(*translated, *layout);
}

}  // namespace Kavari
