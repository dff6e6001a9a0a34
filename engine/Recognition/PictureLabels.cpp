#include "Recognition/BlockReader.h"
#include "Recognition/Layout/Pictures/Pictures.h"
#include "Recognition/Layout/PlaceReader.h"
#include "Recognition/Layout/Words/SeenWords.h"
#include "Recognition/Layout/Words/TurnedLines.h"
#include "Recognition/Page/Shapes.h"
#include "Recognition/Page/Turns.h"
#include "Recognition/Texts/ReadText.h"

#include <Synthesis/Params.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <numeric>

/// What is written in charts and drawings on scans becomes the text of their picture, for whoever searches or copies
/// it.
namespace Recognition {

using DocumentProcessing::IBlock;
using DocumentProcessing::ITextBlock;

bool CBlockReader::IsPicture(const IBlock& block) {
    using DocumentProcessing::EBlockKind;
    return block.GetKind() == EBlockKind::RasterPicture || block.GetKind() == EBlockKind::VectorPicture;
}

CBlockReader::CBlocks CBlockReader::CollectLeaves(const CBlocks& blocks) {
    CBlocks leaves;
    for (const VObj::CPtr<IBlock>& block : blocks) {
        if (const auto group = VObj::As<DocumentProcessing::IBlockGroup>(block)) {
            std::ranges::move(CollectLeaves(group->children), std::back_inserter(leaves));
        } else {
            leaves.push_back(block);
        }
    }
    return leaves;
}

void CBlockReader::AddLabels(TextLayout::IPageData& pageData) {
    if (jobs.empty()) {
        return;
    }
    const Recognizer::CRecognizerParams& params = jobs.front().block->recognizerParams;
    const CFileText* const file = page.GetFileText(params);
    const bool isInFile = file != nullptr && (file->GetLayer().IsReadable() ||
                                              params.flags.Has(Recognizer::TRecognizerFlag::UseOnlyPdfText));
    if (isInFile || !CPlaceReader(page, params, report).CanSeeWords()) {
        return;
    }
    CBlocks blocks = CollectLeaves(pageData.GetLayout()->root->children);
    const auto others =
        std::ranges::partition(blocks, [](const VObj::CPtr<IBlock>& block) { return IsPicture(*block); });
    const CPlacement& placement = page.GetStraight(params).placement;
    VObj::CArray<VObj::CRect> taken;
    for (const VObj::CPtr<IBlock>& block : others) {
        std::ranges::transform(block->region->GetRects(), std::back_inserter(taken),
                               [&](const VObj::CRect& rect) { return placement.FromPicture(rect); });
    }
    for (const VObj::CPtr<IBlock>& picture : std::span(blocks.begin(), others.begin())) {
        if (!pageData.GetTextStorage()->FindElement(picture->id)) {
            AddLabels(picture, taken);
        }
    }
}

/// Texts that lie on the picture have their words.
void CBlockReader::AddLabels(const VObj::CPtr<IBlock>& picture, const VObj::CArray<VObj::CRect>& taken) {
    constexpr float leastUsualColors = 0.4f;
    const CStraightPage& straight = page.GetStraight(jobs.front().block->recognizerParams);
    const VObj::CRect place =
        Common(straight.placement.FromPicture(picture->region->GetBoundingRect()), BoundsOf(straight.pix.binary.get()));
    if (place.IsEmpty() || MeasureUsualColors(straight.pix.gray.get(), place) < leastUsualColors) {
        return;
    }
    VObj::CArray<VObj::CRect> letters = FindShapes(Cut(straight.pix.binary.get(), place).get());
    std::ranges::for_each(letters, [&](VObj::CRect& letter) { letter = Moved(letter, place.left, place.top); });
    std::erase_if(letters, [&](const VObj::CRect& letter) {
        return std::ranges::any_of(taken, [&](const VObj::CRect& text) { return CoversMost(text, letter); });
    });
    const std::size_t firstJob = jobs.size();
    for (const VObj::CRect& line : TakeTurnedLines(letters, straight.resolution)) {
        AddLabel(line, 1);
    }
    for (const CRow& row : FindRowsOfTexts(JoinLines(FindSeenWords(std::move(letters), straight.resolution)))) {
        std::ranges::for_each(row, [&](const CPiece& text) { AddLabel(text.rect, 0); });
    }
    constexpr std::size_t most = 500;
    if (jobs.size() - firstJob > most) {  // an engraving is full of what looks like letters, and would take minutes
        jobs.erase(jobs.begin() + static_cast<std::ptrdiff_t>(firstJob), jobs.end());
    }
    groups.push_back({picture, firstJob, jobs.size()});
}

/// Those beside an axis mostly run upwards.
void CBlockReader::AddLabel(const VObj::CRect& line, int32_t quarters) {
    const ITextBlock& usual = *jobs.front().block;
    const CPlacement& placement = page.GetStraight(usual.recognizerParams).placement;
    const auto text = VObj::CreateObject<ITextBlock>(u"DocumentProcessing.TextBlock");
    text->region->SetRects({placement.ToPicture(line)});
    text->recognizerParams = usual.recognizerParams;
    text->graphic.turn = ToTurn(placement.GetQuarters() + quarters);
    text->textParams.detectOrientation = quarters != 0;
    jobs.push_back({text, false, {}, jobs.front().paramsId, {}, -1, {}, {}});
    jobs.back().isLabel = true;
}

/// Much in a drawing looks like letters, but isn't read as words that are sure.
static bool IsLegible(const TextLayout::CRecognizedText& label) {
    const VObj::CArray<int32_t> sure = GetSureWords(label);
    return 2 * std::accumulate(sure.begin(), sure.end(), 0) > std::ranges::count_if(label.text, IsLetterOrDigit);
}

void CBlockReader::StoreLabels(std::span<const CJob> labels, const VObj::CGuid& picture,
                               TextLayout::ITextStorage& storage) {
    TextLayout::CRecognizedText text;
    for (const CJob& label : labels) {
        if (IsLegible(*label.text)) {
            Recognition::AddText(*label.text, text);
        }
    }
    if (!text.chars.empty()) {
        text.readings = {};
        text.knownWords.clear();
        text.wordConfidences.clear();
        storage.SetRecognizedText(picture, std::move(text), Synthesis::TParagraphExtraction::SingleLines);
    }
}

}  // namespace Recognition
