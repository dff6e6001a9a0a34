/*
 * Makes a layout follow the tree of blocks that the component hands back. Run clears the results
 * of the last run, aligns the root's identifier and starts a CRun, which first notes the present
 * blocks and regions in CBlocksBefore. MatchChildren then pairs blocks in `matches` and deletes
 * the rest, after which Fetch goes down the same tree, copies the fields kind by kind and makes
 * what has no match. Both passes rest on `matches`, so a made child has to go through MatchNested
 * before it is fetched.
 */
#include "Layout/Translators/DPToEngineLayoutTranslator.h"

#include "Layout/BlockFactory.h"
#include "Layout/Blocks/BarcodeBlock.h"
#include "Layout/Blocks/CheckmarkBlocks.h"
#include "Layout/Blocks/TextBlock.h"
#include "Layout/Layout.h"
#include "Layout/Regions.h"
#include "Layout/Tables/TableBlockModifier.h"
#include "Layout/Translators/BlockFieldLists.h"
#include "Layout/Translators/BlockIdProperty.h"
#include "Layout/Translators/TableGridExchange.h"

#include <VObj/Archive/StoredObjects.h>

#include <map>

namespace Kavari {

namespace DP = DocumentProcessing;
using VObj::Verify;

using CBlockPtr = VObj::CPtr<CBlockImpl>;

/// A layout's blocks as they were. Those that are deleted stay alive here, so that they can come back elsewhere.
class CBlocksBefore {
public:
    explicit CBlocksBefore(CBlockImpl& root) { Add(root); }

    /// Null when there was none with the identifier.
    CBlockImpl* Find(const CGuidBasedIdentifier& id) const {
        const auto found = blocks.find(id);
        return found != blocks.end() ? found->second.block.Get() : nullptr;
    }
    /// The same for a block of the kind that is nowhere any more.
    CBlockImpl* FindFree(const CGuidBasedIdentifier& id, TBlockType type) const {
        // Both the layout and the parent have to be null. A block that was already put into a made
        // group has a parent, although that group enters the layout only after its own children
        // are done.
        CBlockImpl* const block = Find(id);
        const bool isFree = block != nullptr && block->GetOwnLayout() == nullptr && block->GetParent() == nullptr;
        return isFree && block->GetType() == type ? block : nullptr;
    }
    bool HadRegion(const CBlockImpl& block, const Image::IRegion& region) const {
        // The object is compared too, not just the identifier: a block created in this run under
        // an old identifier counts as lying elsewhere. The region is held by pointer and not
        // copied, so the answer is right only while a moved block gets another region object
        // instead of an altered one.
        const auto found = blocks.find(block.GetId());
        return found != blocks.end() && found->second.block == &block && found->second.region->IsEqual(region);
    }

private:
    struct CEntry {
        CBlockPtr block;
        VObj::CPtr<const Image::IRegion> region;
    };
    std::map<CGuidBasedIdentifier, CEntry> blocks;

    void Add(CBlockImpl& block) {
        blocks.emplace(block.GetId(), CEntry{CBlockPtr(&block), VObj::CPtr(&block.GetRegion())});
        for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
            Add(block.GetNested(i));
        }
    }
};

namespace {

/// For text blocks and for handwritten zones. A text that says nothing yet is none.
template <class Block>
void FetchText(Block& own, const Ocr::IRecognizerText& text) {
    // A freshly created text is the measure: one that serializes to the same is stored as null.
    // Comparing with the buffer first leaves the block untouched when its text is the same.
    const bool isNone =
        VObj::IsEqualBySerialization(text, *VObj::CreateObject<Ocr::IRecognizerText>(u"RecognizerText"));
    const Ocr::IRecognizerText* const fetched = isNone ? nullptr : &text;
    if (!CBufferedObject(fetched).IsEqual(own.GetRecognizerTextBuffer())) {
        own.SetRecognizerText(fetched);
    }
}

void FetchBarcode(CBarcodeBlock& own, const DP::IBarcodeBlock& peer) {
    FetchFields(BarcodeBlockFields, own, peer);
    FetchFields(GraphicFields, own.GetGraphicParams(), peer.graphic);
    CBarcodeText::CValues symbols;
    for (const DP::CBarcodeSymbol& symbol : peer.symbols) {
        // Checked before the block's own symbols are replaced. The flags sit in the three lowest
        // bits, as SendBarcode packs them: 5 is 4 + 1, so the first and the third are set and the
        // second is not.
        Verify(symbol.value <= CBarcodeSymbolFields::HighestConfidence);
        symbols.push_back({symbol.character, symbol.value, (symbol.flags & 1) != 0, (symbol.flags & 2) != 0,
                           (symbol.flags & 4) != 0});
    }
    own.GetBarcodeText().SetValues(symbols);
    own.SetReportedValue(peer.number);
    const auto region = VObj::As<Image::IRegion>(peer.attached);
    // The cast gives null for an object that is no region, and that is an error. With nothing
    // attached, null is right and replaces a region reported earlier.
    Verify(region || !peer.attached);
    own.SetReportedRegion(region.Get());
}

void FetchCheckmark(CCheckmarkBlock& own, const DP::ICheckmarkBlock& peer) {
    Verify(!peer.trainingData || peer.type == AutoCheckmarkType);
    FetchFields(CheckmarkBlockFields, own, peer);
    FetchFields(GraphicFields, own.GetGraphicParams(), peer.graphic);
    GetAllCheckmarkStates().ForEach(
        [&](TCheckmarkState state) { own.SetProbability(state, peer.probabilities[static_cast<std::size_t>(state)]); });
    // Without data from the peer the properties of a new object are assigned, so that those of an
    // earlier run do not linger.
    if (peer.type == AutoCheckmarkType) {
        const auto data = peer.trainingData
                              ? VObj::As<Ocr::IAutoCheckmarkSerializableData>(peer.trainingData)
                              : VObj::CreateObject<Ocr::IAutoCheckmarkSerializableData>(u"AutoCheckmarkProperties");
        own.GetTrainingData().AssignProperties(*data);
    }
}

/// A group keeps its numbers when some of its marks go, so a layout may come with larger ones than can be set.
void FetchCounts(ICheckmarkGroupBlock& own, const DP::IGroupCheckmarkBlock& peer) {
    // Equal numbers are left alone, even when they exceed the marks. Otherwise the maximum goes to
    // -1 first, so that the old one no longer stands when the new minimum is set. Both are cut to
    // the marks present: 2 and 5 with three marks become 2 and 3. The marks have to be in the
    // group by then, so FetchKind calls this after FetchChildren.
    if (own.GetMinMarkedCount() != peer.minCount || own.GetMaxMarkedCount() != peer.maxCount) {
        own.SetMaxMarkedCount(-1);
        own.SetMinMarkedCount(std::min(peer.minCount, own.GetCount()));
        own.SetMaxMarkedCount(std::min(peer.maxCount, own.GetCount()));
    }
}

}  // namespace

/// In two passes. The first lets go of what has no counterpart at its place, through the whole tree, so that all of it
/// is free when the second one needs it elsewhere.
class CDPToEngineLayoutTranslator::CRun {
public:
    CRun(CDPToEngineLayoutTranslator& runTranslator, CLayout& ownLayout)
        : translator(runTranslator),
          settings(runTranslator.settings),
          layout(ownLayout),
          before(ownLayout.GetRootContainer()) {}

    void Run(DP::IContainerBlock& root) {
        MatchChildren(layout.GetRootContainer(), root);
        Fetch(layout.GetRootContainer(), root);
        const CBlockSearchMask all =
            GetAllBlockTypesAndSearchFlags() -
            CBlockSearchMask{TBlockSearchFlags::IntoTableCells, TBlockSearchFlags::IntoTextBlocks};
        // The search leaves out the blocks in cells and in text blocks, which newBlockCount does
        // not count either; the 1 is the root. Three made blocks give 4 on both sides, while a
        // kept block beside them makes the search find 5.
        translator.isWhollyNew = layout.GetRootContainer().FindBlocks(all).size() == newBlockCount + 1;
    }

private:
    CDPToEngineLayoutTranslator& translator;
    const CSettings& settings;
    CLayout& layout;
    const CBlocksBefore before;
    // Keyed by the peer's address, which stays valid as the translator holds the source layout.
    // MatchChildren fills it, also during the second pass for groups that were just made.
    std::unordered_map<const DP::IBlock*, CBlockPtr> matches;
    /// Identifiers of blocks that were made, some of which may not be in the layout yet.
    CBlockIds newIds;
    std::size_t newBlockCount = 0;

    // The first pass

    bool IsKept(const CBlockImpl& block) const {
        // SendChildren does not hand over areas for analysis or blocks with an empty region, so
        // their absence from the peer says nothing about them. Custom blocks with a region stay
        // only through keptBlocks.
        return block.GetType() == TBlockType::AutoAnalysis || block.GetRegion().IsEmpty() ||
               settings.keptBlocks.contains(block.GetId());
    }

    void MatchChildren(CBlockCollectionImpl& own, const DP::IBlockGroup& peer) {
        std::map<CGuidBasedIdentifier, DP::IBlock*> peers;
        for (const auto& child : peer.children) {
            // Of two peers with one identifier the last takes the match, and the other gets a new
            // identifier in MakeBlock. Null is erased below, since it would pair blocks that have
            // nothing in common.
            peers.insert_or_assign(CGuidBasedIdentifier(child->id), child.Get());
        }
        peers.erase(CGuidBasedIdentifier());
        VObj::CArray<int32_t> leaving;
        for (int32_t i = 0; i < own.GetCount(); ++i) {
            CBlockImpl& child = own.GetNested(static_cast<std::size_t>(i));
            const auto found = peers.find(child.GetId());
            if (found != peers.end() && GetTypeOf(*found->second) == child.GetType()) {
                matches.emplace(found->second, &child);
            } else if (!IsKept(child)) {
                // Only noted here, as deleting at once would shift the indices of the children
                // still to be visited.
                leaving.push_back(i);
            }
        }
        if (!leaving.empty()) {
            own.DeleteRange(leaving);
        }
        for (const auto& child : peer.children) {
            if (const auto match = matches.find(child.Get()); match != matches.end()) {
                MatchNested(*match->second, *child);
            }
        }
    }

    void MatchNested(CBlockImpl& own, DP::IBlock& peer) {
        // A table gets its grid already now, because FetchCells looks up its cells by the left and
        // top of the peer's places. Text blocks are left out: their zones are paired by order in
        // FetchZones.
        if (own.GetType() == TBlockType::Table) {
            auto& table = dynamic_cast<CTableBlock&>(own);
            const auto& peerTable = PeerAs<DP::ITableBlock>(peer);
            // Outside of the layout others may have taken the identifiers of the cells' blocks.
            const bool isSame = table.GetOwnLayout() != nullptr && HasSameCells(table, peerTable);
            isSame ? FetchPositions(table, peerTable) : FetchGrid(table, peerTable);
        } else if (own.GetType() != TBlockType::Text && IsGroupBlockType(own.GetType())) {
            MatchChildren(dynamic_cast<CBlockCollectionImpl&>(own), PeerAs<DP::IBlockGroup>(peer));
        }
    }

    // The second pass

    void Fetch(CBlockImpl& own, DP::IBlock& peer) {
        CBlockNotificationScope scope(&own);
        // Measured against the region from before the run, not the present one, which may have
        // changed since. A block created in this run has no entry there and so takes its text even
        // when refreshesAllTexts is off.
        const bool isElsewhere = !before.HadRegion(own, *peer.region);
        if (isElsewhere) {
            translator.changedBlocks.insert(own.GetId());
        }
        FetchFields(CommonBlockFields, own, peer);
        FetchKind(own, peer, isElsewhere || settings.refreshesAllTexts);
        FetchRegion(own, *peer.region);
        translator.pairs.Add(own, peer);
        scope.Close();
    }

    void FetchKind(CBlockImpl& own, DP::IBlock& peer, bool takesText) {
        switch (own.GetType()) {
            case TBlockType::Text:
                return FetchTextBlock(dynamic_cast<CTextBlock&>(own), PeerAs<DP::ITextBlock>(peer), takesText);
            case TBlockType::RasterPicture:
                return FetchFields(RasterPictureFields, own.AsRasterPictureBlock(),
                                   PeerAs<DP::IRasterPictureBlock>(peer));
            case TBlockType::Table:
                return FetchCells(dynamic_cast<CTableBlock&>(own), PeerAs<DP::ITableBlock>(peer));
            case TBlockType::Barcode:
                return FetchBarcode(dynamic_cast<CBarcodeBlock&>(own), PeerAs<DP::IBarcodeBlock>(peer));
            case TBlockType::Checkmark:
                return FetchCheckmark(dynamic_cast<CCheckmarkBlock&>(own), PeerAs<DP::ICheckmarkBlock>(peer));
            case TBlockType::CheckmarkGroup: {
                const auto& group = PeerAs<DP::IGroupCheckmarkBlock>(peer);
                FetchChildren(dynamic_cast<CBlockCollectionImpl&>(own), group, *peer.region);
                return FetchCounts(own.AsCheckmarkGroupBlock(), group);
            }
            case TBlockType::Separator:
                return FetchFields(SeparatorFields, own.AsSeparatorBlock(), PeerAs<DP::ISeparatorBlock>(peer));
            case TBlockType::Container:
            case TBlockType::SeparatorGroup:
                return FetchChildren(dynamic_cast<CBlockCollectionImpl&>(own), PeerAs<DP::IBlockGroup>(peer),
                                     *peer.region);
            default:
                return;
        }
    }

    /// A group has its region last: its children would be cut to it. Tables and their cells have theirs from the grid.
    static void FetchRegion(CBlockImpl& own, const Image::IRegion& region) {
        if (own.IsInCell() || own.GetType() == TBlockType::Table) {
            return;
        }
        // A copy, so that the layout and the peer do not share one region object. Kept children
        // may reach beyond the peer's region, so a group's is extended to them.
        const VObj::CPtr<const Image::IRegion> fetched = region.Copy();
        const bool isGroup = own.GetType() != TBlockType::Text && IsGroupBlockType(own.GetType());
        own.ChangeRegion(isGroup ? dynamic_cast<CBlockCollectionImpl&>(own).ExtendToChildren(fetched) : fetched);
    }

    void FetchChildren(CBlockCollectionImpl& own, const DP::IBlockGroup& peer, const Image::IRegion& region) {
        // Otherwise the group would grow with each of them.
        own.ExtendRegion(region);
        // With the matched blocks in front and in the peer's order, index is the place of each
        // made one. If the peer has A, N, B and the layout A, B and a kept K, then N is attached
        // at 1, which gives A, N, B, K.
        PutMatchesFirst(own, peer);
        int32_t index = 0;
        for (const auto& child : peer.children) {
            if (const auto match = matches.find(child.Get()); match != matches.end()) {
                Fetch(*match->second, *child);
            } else {
                const CBlockPtr made = MakeBlock(*child);
                // Adds 1 unless the block was there before and has come back. It is matched and
                // fetched while still outside the layout, so that Attach brings it in complete.
                newBlockCount += before.Find(made->GetId()) != made.Get();
                MatchNested(*made, *child);
                Fetch(*made, *child);
                own.Attach(made, std::min(index, own.GetCount()));
            }
            ++index;
        }
    }

    void PutMatchesFirst(CBlockCollectionImpl& own, const DP::IBlockGroup& peer) const {
        VObj::CArray<CBlockPtr> sorted;
        for (const auto& child : peer.children) {
            if (const auto match = matches.find(child.Get()); match != matches.end()) {
                sorted.push_back(match->second);
            }
        }
        own.PutFirst(sorted);
    }

    // New blocks

    /// A block that was elsewhere before comes back as it is. Any other may have been a part of one: then it has the
    /// settings of that one.
    CBlockPtr MakeBlock(const DP::IBlock& peer) {
        const TBlockType type = GetTypeOf(peer);
        CGuidBasedIdentifier id(peer.id);
        // The identifiers given out in this run are tested as well as the index, since a made
        // block is not in the layout until its outermost made parent is attached. A fresh
        // identifier finds nothing in FindFree, so a new block is created for it.
        if (id.IsNull() || layout.GetIndex().Find(id) != nullptr || !newIds.insert(id).second) {
            id = CGuidBasedIdentifier::Create();
        }
        CBlockPtr block(before.FindFree(id, type));
        if (!block) {
            block = CreateBlockImpl(type, id);
            TakeOptions(*block, peer);
        }
        CompleteOptions(*block);
        return block;
    }

    void TakeOptions(CBlockImpl& block, const DP::IBlock& peer) const {
        // SendTextBlock attaches this property to the text blocks it sends. The block it names may
        // be deleted by now, but CBlocksBefore still holds it with its options. When it is not
        // found, the new block keeps the options it was created with.
        const auto recorded = peer.properties
                                  ? VObj::As<CBlockIdProperty>(peer.properties->GetProperty(CBlockIdProperty::Name))
                                  : nullptr;
        CBlockImpl* const origin = recorded ? before.Find(recorded->GetValue()) : nullptr;
        if (origin != nullptr && origin->GetType() == TBlockType::Text && block.GetType() == TBlockType::Text) {
            ITextBlock& source = origin->AsTextBlock();
            ITextBlock& text = block.AsTextBlock();
            VObj::CopyObject(source.GetOcrOptions(), text.GetOcrOptions());
            VObj::CopyObject(source.GetTextBlockOptions(), text.GetTextBlockOptions());
            VObj::CopyObject(source.GetObjectsExtractionOptions(), text.GetObjectsExtractionOptions());
        }
    }

    void CompleteOptions(CBlockImpl& block) const {
        if (!settings.prototypes) {
            return;
        }
        const IDocumentOptions& options = *settings.prototypes;
        if (block.GetType() == TBlockType::Text) {
            ITextBlock& text = block.AsTextBlock();
            text.GetOcrOptions().SetFromPrototype(*options.GetOcrOptions());
            text.GetTextBlockOptions().SetFromPrototype(*options.GetTextBlockOptions());
            text.GetObjectsExtractionOptions().SetFromPrototype(*options.GetObjectsExtractionOptions());
        } else if (block.GetType() == TBlockType::Barcode) {
            block.AsBarcodeBlock().GetBarcodeBlockOptions().SetFromPrototype(*options.GetBarcodeBlockOptions());
        }
    }

    // Text blocks

    void FetchTextBlock(CTextBlock& own, const DP::ITextBlock& peer, bool takesText) {
        FetchFields(TextBlockFields, own, peer);
        FetchFields(GraphicFields, own.GetGraphicParams(), peer.graphic);
        if (settings.takesTextGraphicsType) {
            own.SetTextGraphicsType(ToTextGraphicsType(peer.extractionParams.textGraphicsType));
        }
        if (takesText) {
            FetchText(own, *peer.text);
        }
        FetchZones(own, peer.handwritten, takesText);
    }

    /// The component knows them by their order only.
    static void FetchZones(CTextBlock& own, const VObj::CArray<DP::CHandwrittenItem>& items, bool takesTexts) {
        // With three items and two zones the first two are updated and the third is made; with one
        // item and two zones, the zone at 1 is deleted. A zone whose region differs takes its text
        // in any case, since the old one belongs to another place. New zones go to the end, so the
        // count keeps up with i.
        for (std::size_t i = 0; i < items.size(); ++i) {
            const bool isNew = i >= own.GetNestedCount();
            const CBlockPtr block = isNew ? CreateBlockImpl(TBlockType::HandwrittenZone, CGuidBasedIdentifier::Create())
                                          : CBlockPtr(&own.GetNested(i));
            auto& zone = dynamic_cast<CHandwrittenZoneBlock&>(*block);
            const bool isElsewhere = !zone.GetRegion().IsEqual(*items[i].region);
            if (isElsewhere) {
                zone.SetRegionObject(*items[i].region);
            }
            if (takesTexts || isElsewhere) {
                FetchText(zone, *items[i].text);
            }
            if (isNew) {
                own.Attach(block, own.GetCount());
            }
        }
        VObj::CArray<int32_t> others;
        for (auto i = static_cast<int32_t>(items.size()); i < own.GetCount(); ++i) {
            others.push_back(i);
        }
        if (!others.empty()) {
            own.DeleteRange(others);
        }
    }

    // Tables, which have their grid already

    void FetchCells(CTableBlock& own, const DP::ITableBlock& peer) {
        FetchBorders(own, peer);
        VObj::CArray<std::pair<VObj::CPtr<CTableCell>, CBlockPtr>> replaced;
        for (const DP::CTableCell& cell : peer.GetCells()) {
            CTableCell& ownCell = own.GetCells().At({cell.place.left, cell.place.top});
            ownCell.SetSegmentation({cell.segmentation, cell.value});
            ownCell.MakeSegmentationFit();
            CBlockPtr block(&ownCell.GetBlock());
            // A cell whose block has the peer's identifier keeps that block. Any other gets one
            // that is fetched now and put in after the loop, so that all replacements share one
            // edit of the grid.
            if (block->GetId().Guid() == cell.content->id) {
                CompleteOptions(*block);
                Fetch(*block, *cell.content);
            } else {
                block = MakeBlock(*cell.content);
                Fetch(*block, *cell.content);
                replaced.emplace_back(&ownCell, block);
            }
        }
        if (!replaced.empty()) {
            translator.changedBlocks.insert(own.GetId());
            PutBlocks(own, replaced);
        }
    }

    static void PutBlocks(CTableBlock& table,
                          const VObj::CArray<std::pair<VObj::CPtr<CTableCell>, CBlockPtr>>& blocks) {
        // The kind is checked in either case. Within a layout the cell must also still belong to
        // this table, and the table must accept the new block for the old one.
        const auto canPut = [&](const std::pair<VObj::CPtr<CTableCell>, CBlockPtr>& put) {
            const auto& [cell, block] = put;
            // A table that is in no layout yet is nobody else's.
            return IsCellBlockType(block->GetType()) &&
                   (table.GetOwnLayout() == nullptr ||
                    (cell->GetTable() == &table && table.CanEnter(*block, cell->GetBlock())));
        };
        const auto verify = [&] { Verify(std::ranges::all_of(blocks, canPut)); };
        EditGrid(table, verify, [&](CTableBlockModifier& modifier) {
            for (const auto& [cell, block] : blocks) {
                modifier.ReplaceBlock(*cell, block);
            }
        });
    }
};

void CDPToEngineLayoutTranslator::Run(DP::ILayout& sourceLayout, ILayout& ownLayout) {
    auto& own = dynamic_cast<CLayout&>(ownLayout);
    layout = VObj::CPtr<ILayout>(&ownLayout);
    source = VObj::CPtr<DP::ILayout>(&sourceLayout);
    pairs = {};
    changedBlocks.clear();

    CUndoStackGroup group(own.GetUndoManager());
    const CGuidBasedIdentifier rootId(source->root->id);
    if (!rootId.IsNull() && rootId != own.GetRootContainer().GetId()) {
        // Has to come before CRun is made, whose snapshot starts from the root in place at that
        // moment. MatchChildren compares children only, never the root itself.
        own.ReplaceRootContainer(rootId);
    }
    CRun(*this, own).Run(*source->root);

    const auto properties = VObj::Make<CLazyPropertySet>();
    if (source->properties) {
        properties->CopyFrom(*source->properties);
    }
    // Without source properties the set is empty and so clears the layout's. An equal set is not
    // assigned again.
    if (!VObj::IsEqualBySerialization(*properties, own.GetProperties())) {
        own.SetProperties(*properties);
    }
    own.SetColors(source->firstColor, source->secondColor);
    own.SetStoredBoolean(source->attribute);
    group.Close();
}

}  // namespace Kavari
