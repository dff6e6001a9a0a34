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

/// A barcode that is never found in a cell must not have the rest of its table read again and again.
bool IsDone(IBlock& part, const IBlock& counted) {
    return GetResult(part) == EResult::Found || (part.GetType() == TBlockType::Barcode && &part != &counted);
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
        isRecognized |= GetResult(*part) != EResult::None;
        isOutOfDate |= !IsDone(*part, block);
    }
    SetFlags(block, isRecognized, isOutOfDate);
    if (block.GetType() == TBlockType::Table || block.GetType() == TBlockType::Text) {
        for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
            SetFlags(block.GetNested(i), isRecognized, isOutOfDate);
        }
    }
}

/// Tells by the signatures of blocks whether their results still hold. Without options only the geometry counts.
class CSignatures {
public:
    CSignatures(ILayout& layout, IDocumentOptions* options)
        : calculator(layout, options), hasOptions(options != nullptr) {}

    /// What is to be read of a block: the block itself, or only some cells of a table or marks of a group, so that the
    /// others keep what was corrected in them. Cells of tables that older versions have read were never signed.
    CStatusBlocks FindOpenParts(CBlockImpl& block) {
        const bool isOpen = IsRecognizableBlockType(block.GetType()) &&
                            (!block.IsRecognized() || block.IsOutOfDate() || !calculator.AreSignaturesValid(block));
        const bool isGroup = block.GetType() == TBlockType::CheckmarkGroup;  // it has nothing of its own
        if (!isGroup && block.GetType() != TBlockType::Table) {
            return isOpen ? CStatusBlocks{&block} : CStatusBlocks();
        }
        CStatusBlocks parts;
        bool hasResults = false;  // a picture has none to keep
        for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
            CBlockImpl& part = block.GetNested(i);
            if (!part.IsRecognized() || (isOpen && !calculator.AreSignaturesValid(part))) {
                parts.push_back(&part);
            } else {
                hasResults |=
                    part.GetType() != TBlockType::RasterPicture && part.GetType() != TBlockType::VectorPicture;
            }
        }
        const bool isWhole = isOpen && !isGroup && (parts.empty() || !hasResults);
        return isWhole ? CStatusBlocks{&block} : parts;
    }

    void Sign(CBlockImpl& block, bool hasResults) {
        block.SetSignature(hasResults ? calculator.Calculate(block, EBlockSignature::Primary) : CBlockSignature{});
        if (hasOptions) {
            block.SetSecondarySignature(hasResults ? calculator.Calculate(block, EBlockSignature::Secondary)
                                                   : CBlockSignature{});
        }
    }

private:
    CBlockSignatureCalculator calculator;
    const bool hasOptions;
};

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
    CSignatures signatures(GetCommonLayout(blocks), options);
    CUndoStackGroup undoGroup = MakeUndoGroup(blocks);
    for (IBlock* const block : blocks) {
        CBlockImpl& signedBlock = GetImpl(*block);
        signatures.Sign(signedBlock, block->IsRecognized() && !block->IsOutOfDate());
        for (std::size_t i = 0; block->GetType() == TBlockType::Table && i < signedBlock.GetNestedCount(); ++i) {
            CBlockImpl& cell = signedBlock.GetNested(i);
            signatures.Sign(cell, IsDone(cell, signedBlock));
        }
    }
    undoGroup.Close();
}

void CBlocksRecognitionStatusExpert::FilterBlocksToRecognize(CBlocks& blocks, IDocumentOptions* options) {
    CSignatures signatures(GetCommonLayout(blocks), options);
    CBlocks open;
    for (IBlock* const block : blocks) {
        std::ranges::copy(signatures.FindOpenParts(GetImpl(*block)), std::back_inserter(open));
    }
    blocks = std::move(open);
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
