/*
 * Builds a new component layout from the blocks of an own one. Run creates the result and has
 * CRun::Send walk the tree from the root: a block gets its region, identifier and number, then the
 * fields of its kind, and is entered in `pairs`. SendNew finishes a child with all below it before
 * the parent takes it in. One running number passes by reference through the walk. Parameters
 * start from the settings, and the options of document and block are laid over them when there are
 * document options.
 */
#include "Layout/Translators/EngineToDPLayoutTranslator.h"

#include "Foundation/Interfaces/UndoGroup.h"
#include "Layout/Blocks/BarcodeBlock.h"
#include "Layout/Blocks/CheckmarkBlocks.h"
#include "Layout/Blocks/TextBlock.h"
#include "Layout/Layout.h"
#include "Layout/Translators/BlockFieldLists.h"
#include "Layout/Translators/BlockIdProperty.h"
#include "Layout/Translators/TableGridExchange.h"
#include "Library/CreatablePropertySet.h"
#include "Options/Merge/OptionsMerge.h"
#include "Options/Translators/BlockOptionsTranslators.h"
#include "Options/Translators/OcrOptionsTranslator.h"

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {

namespace DP = DocumentProcessing;

namespace {

// With nothing stored the text stays as it was created, which FetchText reads as none on the way
// back.
void SendText(const CBufferedObject& stored, Ocr::IRecognizerText& text) {
    if (stored.HasObject()) {
        stored.LoadObject(text);
    }
}

}  // namespace

class CEngineToDPLayoutTranslator::CRun {
public:
    explicit CRun(CEngineToDPLayoutTranslator& runTranslator)
        : translator(runTranslator), settings(runTranslator.settings) {}

    /// The order is the number that the block gets, or -1 for none; it then is the next one's.
    void Send(CBlockImpl& own, DP::IBlock& peer, int32_t& order) {
        peer.region = own.GetRegion().Copy();
        peer.id = own.GetId().Guid();
        // A container takes no number, while a group takes one before its children. Starting from
        // 0, a root with a text block, a checkmark group of two marks and a picture gives 0 to the
        // text, 1 to the group, 2 and 3 to the marks and 4 to the picture.
        if (order != NoOrder && own.GetType() != TBlockType::Container) {
            peer.order = order++;
        }
        SendFields(CommonBlockFields, own, peer);
        SendKind(own, peer, order);
        translator.pairs.Add(own, peer);
    }

private:
    static constexpr int32_t NoOrder = -1;

    CEngineToDPLayoutTranslator& translator;
    const CSettings& settings;
    /// What blocks without options of their own are read with.
    VObj::COptional<Recognizer::CRecognizerParams> commonRecognizerParams;

    void SendKind(CBlockImpl& own, DP::IBlock& peer, int32_t& order) {
        switch (own.GetType()) {
            case TBlockType::Text:
                return SendTextBlock(dynamic_cast<CTextBlock&>(own), PeerAs<DP::ITextBlock>(peer));
            case TBlockType::RasterPicture:
                return SendFields(RasterPictureFields, own.AsRasterPictureBlock(),
                                  PeerAs<DP::IRasterPictureBlock>(peer));
            case TBlockType::Table:
                return SendTable(dynamic_cast<CTableBlock&>(own), PeerAs<DP::ITableBlock>(peer));
            case TBlockType::Barcode:
                return SendBarcode(dynamic_cast<CBarcodeBlock&>(own), PeerAs<DP::IBarcodeBlock>(peer));
            case TBlockType::Checkmark:
                return SendCheckmark(dynamic_cast<CCheckmarkBlock&>(own), PeerAs<DP::ICheckmarkBlock>(peer));
            case TBlockType::CheckmarkGroup: {
                auto& group = PeerAs<DP::IGroupCheckmarkBlock>(peer);
                SendChildren(own, group, order);
                group.minCount = own.AsCheckmarkGroupBlock().GetMinMarkedCount();
                group.maxCount = own.AsCheckmarkGroupBlock().GetMaxMarkedCount();
                return;
            }
            case TBlockType::Separator:
                return SendFields(SeparatorFields, own.AsSeparatorBlock(), PeerAs<DP::ISeparatorBlock>(peer));
            case TBlockType::Container:
            case TBlockType::SeparatorGroup:
                return SendChildren(own, PeerAs<DP::IBlockGroup>(peer), order);
            default:
                return;
        }
    }

    VObj::CPtr<DP::IBlock> SendNew(CBlockImpl& own, int32_t& order) {
        // The class comes from the own block's kind, and SendKind casts the peer by that same
        // kind, so the two have to agree.
        auto peer = VObj::CreateObject<DP::IBlock>(GetExchangedKind(own.GetType()).className);
        Send(own, *peer, order);
        return peer;
    }

    void SendChildren(const CBlockImpl& own, DP::IBlockGroup& peer, int32_t& order) {
        for (std::size_t i = 0; i < own.GetNestedCount(); ++i) {
            CBlockImpl& child = own.GetNested(i);
            if (child.GetRegion().IsEmpty()) {
                continue;  // a host is yet to say where it lies
            }
            if (child.GetType() == TBlockType::AutoAnalysis) {
                // Kept out of the tree and reported beside it, by block and region. Custom blocks
                // are left out altogether. Neither uses up a number.
                translator.autoAnalysisRegions.emplace(&child, &child.GetRegion());
            } else if (child.GetType() != TBlockType::Custom) {
                peer.children.push_back(SendNew(child, order));
            }
        }
    }

    void SendBarcode(CBarcodeBlock& own, DP::IBarcodeBlock& peer) {
        SendFields(BarcodeBlockFields, own, peer);
        SendFields(GraphicFields, own.GetGraphicParams(), peer.graphic);
        const CBarcodeText& text = own.GetBarcodeText();
        for (int32_t i = 0; i < text.GetCount(); ++i) {
            const IBarcodeSymbol& symbol = *text.GetAt(i);
            // Shifts bind tighter than the bitwise or, so the flags land in bits 0, 1 and 2: the
            // first and the third give 1 + 4 = 5. FetchBarcode takes them apart the same way.
            const uint32_t flags = symbol.GetFirstFlag() | symbol.GetSecondFlag() << 1 | symbol.GetThirdFlag() << 2;
            peer.symbols.push_back({symbol.GetCharacter(), symbol.GetConfidence(), flags});
        }
        peer.number = own.GetReportedValue();
        if (own.GetReportedRegion() != nullptr) {
            peer.attached = own.GetReportedRegion()->Copy();
        }
        // Settings without barcode parameters leave the ones the peer was created with. The
        // options are laid over either of them.
        peer.params = settings.barcodeParams.value_or(peer.params);
        if (settings.documentOptions) {
            // A block that was found by itself is looked for anew, whatever it was.
            const TBarcodeType forcedType =
                own.GetBoolAttribute() ? TBarcodeType::NotFound : BarcodeTypePairs.ToOwn(peer.kind);
            CBarcodeBlockOptionsTranslator(*settings.documentOptions->GetBarcodeBlockOptions(),
                                           own.GetBarcodeBlockOptions(), forcedType)
                .FillBarcodeParameters(peer.params);
        }
    }

    static void SendCheckmark(CCheckmarkBlock& own, DP::ICheckmarkBlock& peer) {
        SendFields(CheckmarkBlockFields, own, peer);
        SendFields(GraphicFields, own.GetGraphicParams(), peer.graphic);
        GetAllCheckmarkStates().ForEach([&](TCheckmarkState state) {
            peer.probabilities[static_cast<std::size_t>(state)] = own.GetProbability(state);
        });
        // FetchCheckmark refuses training data for any other kind. The peer gets a duplicate, so
        // that changes to it do not reach the own block.
        if (own.GetCheckmarkType() == AutoCheckmarkType) {
            peer.trainingData = VObj::DuplicateObject(own.GetTrainingData().GetProperties());
        }
    }

    void SendTextBlock(CTextBlock& own, DP::ITextBlock& peer) {
        SendFields(TextBlockFields, own, peer);
        SendFields(GraphicFields, own.GetGraphicParams(), peer.graphic);
        peer.properties = VObj::Make<CCreatablePropertySet>();
        // Serves the way back: when the component returns a text block under another identifier,
        // TakeOptions reads this property to find the block whose options the new one gets.
        peer.properties->SetProperty(CBlockIdProperty::Name, VObj::Make<CBlockIdProperty>(own.GetId()));
        peer.isInCell = own.IsInCell();
        SendTextOptions(own, peer);
        if (settings.passesTexts) {
            SendText(own.GetRecognizerTextBuffer(), *peer.text);
        }
        for (std::size_t i = 0; i < own.GetNestedCount(); ++i) {
            const auto& zone = dynamic_cast<const CHandwrittenZoneBlock&>(own.GetNested(i));
            // The object is made even when texts are not passed, as FetchZones dereferences it.
            // The zones' order must be kept, being all that pairs them later.
            const auto text = VObj::CreateObject<Ocr::IRecognizerText>(u"RecognizerText");
            if (settings.passesTexts) {
                SendText(zone.GetRecognizerTextBuffer(), *text);
            }
            peer.handwritten.push_back({zone.GetRegion().Copy(), text});
        }
    }

    void SendTextOptions(CTextBlock& own, DP::ITextBlock& peer) {
        peer.recognizerParams = settings.recognizerParams.value_or(peer.recognizerParams);
        peer.extractionParams = settings.extractionParams.value_or(peer.extractionParams);
        peer.textParams = settings.textBlockParams.value_or(peer.textParams);
        // A stored value outside the enumeration counts as unknown, just as Unknown itself does,
        // and the peer then keeps the script of its extraction parameters.
        const bool isScriptKnown = own.GetTextGraphicsType() != TTextGraphicsType::Unknown &&
                                   VObj::CEnumSet<TTextGraphicsType>::All().Has(own.GetTextGraphicsType());
        if (isScriptKnown) {
            peer.extractionParams.textGraphicsType = ToComponentTextGraphics(own.GetTextGraphicsType());
        }
        if (!settings.translatesTextOptions || !settings.documentOptions) {
            return;
        }
        // Has to come before the objects extraction, which reads these recognizer parameters when
        // the script is unknown.
        FillRecognizerParams(own, peer.recognizerParams);
        CTextBlockOptionsTranslator(*settings.documentOptions, own.GetTextBlockOptions())
            .ApplyToTextBlock(peer, own.IsInCell());
        const CObjectsExtractionOptionsTranslator extraction(settings.documentOptions, settings.debugOptions,
                                                             own.GetObjectsExtractionOptions());
        if (isScriptKnown) {
            extraction.FillObjectsExtraction(settings.allowsOnlyPdfText, own.GetTextGraphicsType(),
                                             peer.extractionParams);
        } else {
            extraction.FillObjectsExtraction(settings.allowsOnlyPdfText, peer.recognizerParams,
                                             settings.getTextGraphicsType, peer.extractionParams);
        }
    }

    void FillRecognizerParams(CTextBlock& own, Recognizer::CRecognizerParams& params) {
        const auto fill = [&](Recognizer::CRecognizerParams& filled) {
            COcrOptionsTranslator(settings.documentOptions, own.GetOcrOptions())
                .FillRecognizerParams(settings.allowsOnlyPdfText, filled);
        };
        if (!own.GetOcrOptions().IsEmpty()) {
            return fill(params);
        }
        // Computed for the first block without OCR options and reused for the rest of the run.
        // This holds because such blocks start from the same parameters, those of the settings or
        // of a new peer. Anything particular to one block that is put into params before this call
        // would spread to the others.
        if (!commonRecognizerParams) {
            fill(commonRecognizerParams.emplace(params));
        }
        params = *commonRecognizerParams;
    }

    void SendTable(CTableBlock& own, DP::ITableBlock& peer) {
        // The grid comes first, since GetCell below finds the peer's cells by their left and top.
        SendGrid(own, peer);
        for (int32_t i = 0; i < own.GetCells().GetCount(); ++i) {
            const CTableCell& ownCell = *own.GetCells().GetAt(i);
            const GridRect rect = ownCell.GetGridRect();
            DP::CTableCell& cell = peer.GetCell(rect.left, rect.top);
            cell.segmentation = ownCell.GetSegmentationType();
            cell.value = ownCell.GetSegmentationParameter();
            // A variable of its own for each cell, as Send takes the order by reference. Blocks in
            // cells thus get no number and leave the layout's count alone.
            int32_t order = NoOrder;
            cell.content = SendNew(ownCell.GetBlock(), order);
        }
    }
};

VObj::CPtr<DP::ILayout> CEngineToDPLayoutTranslator::Run(ILayout& layout) {
    auto& own = dynamic_cast<CLayout&>(layout);
    source = VObj::CPtr<ILayout>(&layout);
    result = VObj::CreateObject<DP::ILayout>(u"DocumentProcessing.Layout");
    pairs = {};
    autoAnalysisRegions.clear();

    // The -1 is what CRun tests as NoOrder. From 0, the root container passes the number on
    // unused, so the first numbered block below it gets 0.
    int32_t order = AreBlocksNumbered(layout) ? 0 : -1;
    CRun(*this).Send(own.GetRootContainer(), *result->root, order);
    std::tie(result->firstColor, result->secondColor) = own.GetColors();
    result->attribute = own.GetStoredBoolean();
    result->properties = VObj::Make<CCreatablePropertySet>(own.GetProperties());
    return result;
}

bool CEngineToDPLayoutTranslator::AreBlocksNumbered(ILayout& layout) const {
    // Without document options the blocks are numbered in any case. Otherwise the layout's own
    // options are merged with the document's, and the attribute in the result decides.
    return !settings.documentOptions ||
           MergeOptions(*settings.documentOptions->GetLayoutOptions(), layout.GetLayoutOptions())
               ->GetAttributes()
               .Has(TLayoutOptions::SaveUserBlocksOrder);
}

}  // namespace Kavari
