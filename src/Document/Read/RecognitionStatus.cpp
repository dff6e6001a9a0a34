#include "Document/Read/RecognitionStatus.h"

#include "Document/Records/BatchPageAttributes.h"
#include "Foundation/Interfaces/UndoGroup.h"
#include "Layout/BlockImpl.h"
#include "Layout/BlockSignatureCalculator.h"

#include <Kavari/IOcrOptions.h>
#include <Kavari/Layout/IBarcodeBlock.h>
#include <Kavari/Layout/ICheckmarkBlock.h>
#include <Kavari/Layout/ITextBlock.h>
#include <Ocr/IRecognizerText.h>

namespace Kavari {

namespace {

using CStatusBlocks = CBlocksRecognitionStatusExpert::CBlocks;

ILayout& GetCommonLayout(const CStatusBlocks& blocks) {
    VObj::Verify(!blocks.empty() && blocks.front()->GetLayout() != nullptr);
    ILayout& layout = *blocks.front()->GetLayout();
    VObj::Verify(std::ranges::all_of(blocks, [&](const IBlock* block) { return block->GetLayout() == &layout; }));
    return layout;
}

CUndoStackGroup MakeUndoGroup(const CStatusBlocks& blocks) {
    return CUndoStackGroup(GetImpl(*blocks.front()).GetUndoStack());
}

enum class EResult { None, Unfinished, Found };

EResult GetTextResult(ITextBlock& text) {
    const Ocr::IRecognizerText* const recognized = text.GetRecognizerText();
    if (recognized == nullptr || recognized->status == Ocr::ERecognitionStatus::NotRecognized) {
        return EResult::None;
    }
    return recognized->status == Ocr::ERecognitionStatus::Recognized ? EResult::Found : EResult::Unfinished;
}

EResult GetResult(IBlock& part) {
    const auto foundIf = [](bool isFound) { return isFound ? EResult::Found : EResult::None; };
    switch (part.GetType()) {
        case TBlockType::Text:
            return GetTextResult(part.AsTextBlock());
        case TBlockType::Barcode:
            return foundIf(part.AsBarcodeBlock().GetBarcodeText().GetCount() > 0);
        case TBlockType::Checkmark:
            return foundIf(part.AsCheckmarkBlock().GetCheckmarkState() != TCheckmarkState::NotRecognized);
        default:
            // In a picture there is nothing to find.
            return EResult::Found;
    }
}

void SetFlags(CBlockImpl& block, bool isRecognized, bool isOutOfDate) {
    if (IsRecognizableBlockType(block.GetType())) {
        block.SetRecognized(isRecognized);
        block.SetOutOfDate(isOutOfDate);
    }
}

void UpdateFlags(CBlockImpl& block) {
    constexpr CBlockSearchMask parts{TBlockSearchFlags::Text,          TBlockSearchFlags::RasterPicture,
                                     TBlockSearchFlags::VectorPicture, TBlockSearchFlags::Barcode,
                                     TBlockSearchFlags::Checkmark,     TBlockSearchFlags::IntoTableCells};
    bool isRecognized = false;
    bool isOutOfDate = false;
    for (IBlock* const part : block.FindBlocks(parts)) {
        const EResult result = GetResult(*part);
        isRecognized |= result != EResult::None;
        // Tables are read whole: a barcode that is never found must not cost what users have corrected beside it.
        isOutOfDate |= result != EResult::Found && !(part->GetType() == TBlockType::Barcode && part != &block);
    }
    SetFlags(block, isRecognized, isOutOfDate);
    if (block.GetType() == TBlockType::Table || block.GetType() == TBlockType::Text) {
        for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
            SetFlags(block.GetNested(i), isRecognized, isOutOfDate);
        }
    }
}

bool NeedsRecognition(CBlockImpl& block, CBlockSignatureCalculator& calculator, bool hasOptions) {
    if (!IsRecognizableBlockType(block.GetType())) {
        return false;
    }
    const bool isSigned =
        block.GetSignature() != CBlockSignature{} || block.GetSecondarySignature() != CBlockSignature{};
    return !block.IsRecognized() || block.IsOutOfDate() || !isSigned ||
           calculator.Calculate(block, EBlockSignature::Primary) != block.GetSignature() ||
           (hasOptions && calculator.Calculate(block, EBlockSignature::Secondary) != block.GetSecondarySignature());
}

CPageHash ComputeObjectMD5(VObj::IObject& object) {
    VeskTools::CHashStream<VeskTools::CMD5Context> stream;
    stream.Archive().Store(object);
    return stream.GetHash();
}

}  // namespace

void CBlocksRecognitionStatusExpert::UpdateRecognitionFlags(const CBlocks& blocks) {
    GetCommonLayout(blocks);
    CUndoStackGroup undoGroup = MakeUndoGroup(blocks);
    for (IBlock* const block : blocks) {
        UpdateFlags(GetImpl(*block));
    }
    undoGroup.Close();
}

void CBlocksRecognitionStatusExpert::UpdateSignatures(const CBlocks& blocks, IDocumentOptions* options) {
    CBlockSignatureCalculator calculator(GetCommonLayout(blocks), options);
    CUndoStackGroup undoGroup = MakeUndoGroup(blocks);
    for (IBlock* const block : blocks) {
        const auto sign = [&](EBlockSignature signature) {
            return block->IsRecognized() && !block->IsOutOfDate() ? calculator.Calculate(*block, signature)
                                                                  : CBlockSignature{};
        };
        GetImpl(*block).SetSignature(sign(EBlockSignature::Primary));
        if (options != nullptr) {
            GetImpl(*block).SetSecondarySignature(sign(EBlockSignature::Secondary));
        }
    }
    undoGroup.Close();
}

void CBlocksRecognitionStatusExpert::FilterBlocksToRecognize(CBlocks& blocks, IDocumentOptions* options) {
    CBlockSignatureCalculator calculator(GetCommonLayout(blocks), options);
    std::erase_if(blocks,
                  [&](IBlock* block) { return !NeedsRecognition(GetImpl(*block), calculator, options != nullptr); });
}

CRecognitionFingerprint MakeRecognitionFingerprint(VObj::CPtr<IDocumentOptions> options) {
    CRecognitionFingerprint fingerprint{.options = std::move(options)};
    if (fingerprint.options) {
        fingerprint.ocrOptions = ComputeObjectMD5(*fingerprint.options->GetOcrOptions());
        fingerprint.synthesisOptions = ComputeSynthesisHash(*fingerprint.options);
    }
    return fingerprint;
}

bool IsPageRecognitionCurrent(const CRecognitionFingerprint& fingerprint, const CBatchPageAttributes& page,
                              VObj::CUnicodeStringView sessionId) {
    const CBatchPageRecognitionEvent& recognition = page.recognitionEvent;
    return recognition.event.User().sessionId == sessionId && recognition.firstValue == fingerprint.ocrOptions &&
           recognition.secondValue == fingerprint.synthesisOptions && !recognition.resultFlag &&
           recognition.editEvent == page.editEvent && recognition.imageChangeEvent == page.imageChangeEvent;
}

}  // namespace Kavari
