/*
 * Makes long series of random edits to a layout and checks them against a plain value model to
 * which the same edits are applied. The fixture holds both, along with the model states that undo
 * and redo must lead to. In one test a `CMirror` updates its own picture of the tree only when a
 * notice comes, which shows up notices that are missing or wrong. In the other a `CMeddler` makes
 * further edits inside each edit; the model knows nothing of those, so the stored bytes are
 * compared instead.
 */
#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "layout/BlockFields.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Undo/UndoManager.h>

#include <bitset>
#include <random>
#include <set>

/// Random edits of layouts against a model without objects, notices, events and ids in an index.
namespace Kavari {
namespace {

using enum TBlockType;

constexpr int Side = 8;
/// An area, point by point.
using CPoints = std::bitset<Side * Side>;

// Bit y * Side + x stands for the point (x, y), so (3, 2) is bit 19. As a set of points, an area
// compares equal however a region splits it into rectangles.
CPoints PointsOf(const Image::IRegion& region) {
    CPoints points;
    for (const VObj::CRect& rect : region.GetRects()) {
        for (int y = rect.top; y < rect.bottom; ++y) {
            for (int x = rect.left; x < rect.right; ++x) {
                points.set(static_cast<std::size_t>(y * Side + x));
            }
        }
    }
    return points;
}

// Gives one rectangle of size 1 by 1 for each point: bit 19 becomes {3, 2, 4, 3}. Right and bottom
// are exclusive, as in `PointsOf`.
VObj::CArray<VObj::CRect> RectsOf(const CPoints& points) {
    VObj::CArray<VObj::CRect> rects;
    for (int i = 0; i < Side * Side; ++i) {
        if (points.test(static_cast<std::size_t>(i))) {
            rects.push_back({i % Side, i / Side, i % Side + 1, i / Side + 1});
        }
    }
    return rects;
}

// A container takes any block but a handwritten zone, also checkmarks and separators without their
// groups. Types not named here take none.
bool MayHaveChild(TBlockType parent, TBlockType child) {
    switch (parent) {
        case Text:
            return child == HandwrittenZone;
        case CheckmarkGroup:
            return child == Checkmark;
        case SeparatorGroup:
            return child == Separator;
        default:
            return parent == Container && child != HandwrittenZone;
    }
}

// A plain value: a copy holds the whole tree below, and the comparison goes through all of it.
// That is what lets the fixture keep complete states as its undo history.
struct CModelBlock {
    CGuidBasedIdentifier id;
    TBlockType type = Container;
    CPoints region;
    /// Of `Tests::GetBlockFields`, at the same places.
    std::vector<int> fields;
    std::vector<CModelBlock> children;

    bool operator==(const CModelBlock&) const = default;
};

/// The way from the root to a block, by indices.
using CPath = std::vector<std::size_t>;

// An empty path gives the root itself. The reference holds only until the children of a block on
// the way are changed.
CModelBlock& BlockAt(CModelBlock& root, const CPath& path) {
    CModelBlock* block = &root;
    for (const std::size_t index : path) {
        block = &block->children[index];
    }
    return *block;
}

// Puts a block before its children and starts with the block itself, so the list has at least one
// path to draw from.
void CollectPaths(const CModelBlock& block, const CPath& path, std::vector<CPath>& paths) {
    paths.push_back(path);
    for (std::size_t i = 0; i < block.children.size(); ++i) {
        CPath next = path;
        next.push_back(i);
        CollectPaths(block.children[i], next, paths);
    }
}

// Sets the area of a block and fits its children to it. A child wholly inside is left as it is,
// even if it has no points at all; one that sticks out is cut with its own children, and goes if
// nothing remains. With a new area of points 2 and 3, a child of 1 and 2 keeps 2, while a child of
// 0 and 1 is dropped.
void Cut(CModelBlock& block, const CPoints& region) {
    std::erase_if(block.children, [&](CModelBlock& child) {
        if ((child.region & ~region).none()) {
            return false;
        }
        Cut(child, child.region & region);
        return child.region.none();
    });
    block.region = region;
}

// Adds the area to the blocks above the one the path leads to, not to that block. For the path {2,
// 0} the root and its child 2 grow; for an empty path nothing does.
void Grow(CModelBlock& root, const CPath& path, const CPoints& region) {
    CModelBlock* block = &root;
    for (const std::size_t index : path) {
        block->region |= region;
        block = &block->children[index];
    }
}

// Reads the real tree into a model and checks on the way that each nested block knows its parent
// and is found by its id. The layout is asked only about nested blocks, so a block that has none
// may be read before it belongs to a layout.
CModelBlock ModelOf(CBlockImpl& block) {
    CModelBlock model{block.GetId(), block.GetType(), PointsOf(block.GetRegion()), {}, {}};
    for (const Tests::CBlockField& field : Tests::GetBlockFields()) {
        // A field the type lacks counts as 0, to keep the places in the list the same for all
        // types.
        model.fields.push_back(field.IsIn(block.GetType()) ? field.get(block) : 0);
    }
    for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
        EXPECT_EQ(block.GetNested(i).GetParentBlock(), static_cast<IBlock*>(&block));
        EXPECT_EQ(block.GetLayout()->GetBlockById(block.GetNested(i).GetId()),
                  static_cast<IBlock*>(&block.GetNested(i)));
        model.children.push_back(ModelOf(block.GetNested(i)));
    }
    return model;
}

/// Listens to every block of a layout, and keeps up with it by what it hears alone.
class CMirror final : public IBlockNotification, public IBlockCollectionNotification, public ILayoutNotification {
public:
    explicit CMirror(CLayout& layout) {
        layout.AddListener(*this, 0);
        Listen(layout.GetRootContainer());
    }

    void OnRegionChanged(IBlock& block, const Image::IRegion& previous) override {
        // The region passed along must be the one last read, which would not hold if an earlier
        // change had gone untold.
        EXPECT_EQ(PointsOf(previous), states[&block].second);
        Read(block);
    }
    void OnBeforeChange(IBlock& block, CBlockChangeKinds kinds) override {
        // A second announcement before the first is closed counts as an error, and the closing one
        // must name the same kinds.
        EXPECT_TRUE(open[&block].IsEmpty());
        open[&block] = kinds;
    }
    void OnChanged(IBlock& block, CBlockChangeKinds kinds) override {
        EXPECT_EQ(open[&block], kinds);
        open[&block] = {};
        Read(block);
    }
    void OnInserted(IBlockCollection& collection, const VObj::CArray<int32_t>& indices) override {
        auto& mirrored = children[OwnerOf(collection)];
        for (const int32_t index : indices) {
            // Each index is a place in the finished collection, so the lower ones have to come
            // first: with 1 and 3, [a, b] becomes [a, x, b] and then [a, x, b, y].
            mirrored.insert(mirrored.begin() + index, collection.GetAt(index));
            Listen(GetImpl(*collection.GetAt(index)));
        }
    }
    void OnDeleted(IBlockCollection& collection, const VObj::CArray<int32_t>& indices,
                   const VObj::CArray<VObj::CPtr<IBlock>>& deleted) override {
        auto& mirrored = children[OwnerOf(collection)];
        for (std::size_t i = 0; i < indices.size(); ++i) {
            // An index has to be right after the deletions listed before it, as when the highest
            // comes first: from [a, b, c], 2 and then 0 find c and a.
            EXPECT_EQ(mirrored[static_cast<std::size_t>(indices[i])], deleted[i].Get());
            mirrored.erase(mirrored.begin() + indices[i]);
            states.erase(deleted[i].Get());
            children.erase(deleted[i].Get());
        }
    }
    void OnReordered(IBlockCollection& collection, const VObj::CArray<int32_t>& permutation) override {
        auto& mirrored = children[OwnerOf(collection)];
        auto reordered = mirrored;
        for (std::size_t i = 0; i < permutation.size(); ++i) {
            // The value at i is the new place of the child now at i: [a, b, c] with {2, 0, 1}
            // becomes [b, c, a]. `Reorder` in the fixture reads permutations the same way.
            reordered[static_cast<std::size_t>(permutation[i])] = mirrored[i];
        }
        mirrored = reordered;
    }
    void OnRootReplaced(ILayout& source) override {
        // None of the known blocks need be in the new tree, so it is read from its root afresh.
        children.clear();
        states.clear();
        Listen(GetImpl(source.GetRootContainer()));
    }

    void ExpectIsLike(CBlockImpl& block) {
        const CModelBlock model = ModelOf(block);
        ASSERT_EQ(states[&block], std::pair(model.fields, model.region));
        ASSERT_EQ(children[&block].size(), block.GetNestedCount());
        for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
            ASSERT_EQ(children[&block][i], &block.GetNested(i));
            ExpectIsLike(block.GetNested(i));
        }
    }

private:
    std::map<const IBlock*, std::vector<const IBlock*>> children;
    std::map<const IBlock*, std::pair<std::vector<int>, CPoints>> states;
    /// What was announced and has not happened yet.
    std::map<const IBlock*, CBlockChangeKinds> open;

    // The collection and the block are two interfaces of one object, so a cast across finds the
    // block that serves as the key.
    static const IBlock* OwnerOf(IBlockCollection& collection) { return dynamic_cast<const IBlock*>(&collection); }
    void Read(IBlock& block) {
        CBlockImpl& impl = GetImpl(block);
        auto& [fields, region] = states[&block];
        fields.clear();
        for (const Tests::CBlockField& field : Tests::GetBlockFields()) {
            fields.push_back(field.IsIn(block.GetType()) ? field.get(impl) : 0);
        }
        region = PointsOf(block.GetRegion());
    }
    // Overwrites what was noted under these addresses before, so entries left over from blocks
    // inside a deleted one do no harm if those blocks return.
    void Listen(CBlockImpl& block) {
        block.AddListener(*this, 0);
        Read(block);
        if (IsGroupBlockType(block.GetType())) {
            block.AsBlockCollection().AddListener(*this, 0);
            children[&block] = {};
            for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
                children[&block].push_back(&block.GetNested(i));
                Listen(block.GetNested(i));
            }
        }
    }
};

class LayoutEdits : public testing::Test {
protected:
    const VObj::CPtr<CLayout> layout = VObj::Make<CLayout>();
    const VObj::CPtr<Undo::CUndoManager> history = VObj::Make<Undo::CUndoManager>();
    // Read from the layout, which therefore has to be declared above it.
    CModelBlock model = ModelOf(layout->GetRootContainer());
    /// The states before each step that can be undone, and after each that can be redone.
    std::vector<CModelBlock> done;
    std::vector<CModelBlock> undone;
    // Seeded by default, so a run draws the same numbers as the last one and a failing step can be
    // reached again.
    std::mt19937 random;

    LayoutEdits() { layout->SetUndoManager(history.Get()); }
    ~LayoutEdits() override { layout->ResetUndoManager(); }

    // The limit must not be 0.
    std::size_t Random(std::size_t limit) { return random() % limit; }
    // A square of 4 by 4 points, clipped at the right and bottom edges: from (6, 0) it is 2 wide
    // and 4 high. The corner lies inside, so the area is not empty.
    CPoints RandomRegion() {
        const int left = static_cast<int>(Random(Side));
        const int top = static_cast<int>(Random(Side));
        CPoints points;
        for (int y = top; y < std::min(Side, top + 4); ++y) {
            for (int x = left; x < std::min(Side, left + 4); ++x) {
                points.set(static_cast<std::size_t>(y * Side + x));
            }
        }
        return points;
    }
    CPath RandomPath() {
        std::vector<CPath> paths;
        CollectPaths(model, {}, paths);
        return paths[Random(paths.size())];
    }
    CBlockImpl& RealBlockAt(const CPath& path) {
        CBlockImpl* block = &layout->GetRootContainer();
        for (const std::size_t index : path) {
            block = &block->GetNested(index);
        }
        return *block;
    }

    // Each edit changes the layout and the model

    void Insert(const CPath& path) {
        CModelBlock& parent = BlockAt(model, path);
        const auto type = static_cast<TBlockType>(Random(13));
        // A draw that does not fit is dropped without an edit. The limits keep the tree small: a
        // parent with six children gets no more here, and no block is put deeper than four levels
        // below the root.
        if (type == Table || !MayHaveChild(parent.type, type) || parent.children.size() > 5 || path.size() > 3) {
            return;
        }
        const VObj::CPtr<CBlockImpl> made = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
        const CPoints region = RandomRegion();
        made->SetRegion(RectsOf(region));
        const std::size_t index = Random(parent.children.size() + 1);
        parent.children.insert(parent.children.begin() + static_cast<std::ptrdiff_t>(index), ModelOf(*made));
        CPath inserted = path;
        inserted.push_back(index);
        // The path leads to the new child, so its parent and all blocks above that grow by its
        // area.
        Grow(model, inserted, region);
        RealBlockAt(path).AsBlockCollection().InsertAt(*made, static_cast<int32_t>(index));
    }
    void Delete(const CPath& path) {
        CModelBlock& parent = BlockAt(model, path);
        if (parent.children.empty()) {
            return;
        }
        // Two equal draws leave one index. Going from the highest down keeps the lower index valid
        // while the model erases, and putting each at the front gives `DeleteRange` a rising list:
        // draws of 1 and 3 erase 3, then 1, and pass {1, 3}.
        const std::set<std::size_t, std::greater<>> doomed{Random(parent.children.size()),
                                                           Random(parent.children.size())};
        VObj::CArray<int32_t> indices;
        for (const std::size_t index : doomed) {
            parent.children.erase(parent.children.begin() + static_cast<std::ptrdiff_t>(index));
            indices.insert(indices.begin(), static_cast<int32_t>(index));
        }
        RealBlockAt(path).AsBlockCollection().DeleteRange(indices);
    }
    void Reorder(const CPath& path) {
        CModelBlock& parent = BlockAt(model, path);
        if (parent.children.size() < 2) {
            return;
        }
        VObj::CArray<int32_t> permutation(parent.children.size());
        std::iota(permutation.begin(), permutation.end(), 0);
        const VObj::CArray<int32_t> identity = permutation;
        // Draws again until something moves, so that an edit which gets this far changes the
        // model. With fewer than two children this would not end, hence the return above.
        while (permutation == identity) {
            std::ranges::shuffle(permutation, random);
        }
        const auto children = parent.children;
        for (std::size_t i = 0; i < children.size(); ++i) {
            parent.children[static_cast<std::size_t>(permutation[i])] = children[i];
        }
        RealBlockAt(path).AsBlockCollection().Reorder(permutation);
    }
    void SetRegion(const CPath& path) {
        // In about half the cases the old area is kept and only added to, so that no child is cut.
        const CPoints region = RandomRegion() | (Random(2) != 0 ? BlockAt(model, path).region : CPoints());
        Cut(BlockAt(model, path), region);
        // The blocks above take in the new area, but do not shrink when it is smaller than the old
        // one.
        Grow(model, path, region);
        RealBlockAt(path).SetRegion(RectsOf(region));
    }
    void SetField(const CPath& path) {
        CModelBlock& block = BlockAt(model, path);
        const std::size_t index = Random(Tests::GetBlockFields().size());
        const Tests::CBlockField& field = Tests::GetBlockFields()[index];
        if (field.IsIn(block.type)) {
            // The value drawn may be the present one. The model then stays the same, and the real
            // call must leave no undo step.
            block.fields[index] = static_cast<int>(Random(static_cast<std::size_t>(field.valueCount)));
            field.set(RealBlockAt(path), block.fields[index]);
        }
    }
    void SetId(const CPath& path) {
        BlockAt(model, path).id = CGuidBasedIdentifier::Create();
        RealBlockAt(path).SetId(BlockAt(model, path).id);
    }
    // Puts the children of a container in its place, down through containers in containers:
    // [Container[Text, Container[Barcode]], Separator] becomes [Text, Barcode, Separator]. Other
    // groups stay whole, and the root keeps its region.
    void Flatten() {
        std::vector<CModelBlock> flat;
        const std::function<void(const CModelBlock&)> add = [&](const CModelBlock& block) {
            if (block.type == Container) {
                std::ranges::for_each(block.children, add);
            } else {
                flat.push_back(block);
            }
        };
        std::ranges::for_each(model.children, add);
        model.children = flat;
        layout->FlattenContainers();
    }

    // The block made here lends the layout its id and the model the values of a new container. The
    // fields of the old root are dropped, and the region is built from the children alone, so any
    // area of the old root beyond them is lost.
    void ReplaceRoot() {
        const auto root = VObj::Make<CContainerBlock>(CGuidBasedIdentifier::Create());
        CModelBlock replaced = ModelOf(*root);
        for (const CModelBlock& child : model.children) {
            replaced.region |= child.region;
            replaced.children.push_back(child);
        }
        model = replaced;
        layout->SetRootContainerId(root->GetId().Guid().UnicodeStr());
    }

    void Edit() {
        const CModelBlock before = model;
        const CPath path = RandomPath();
        const std::size_t kind = Random(200);
        // Out of 200 draws 60 insert, 20 delete, 15 reorder, 20 set a region, 5 set an id, one
        // flattens, one replaces the root, and the other 78 set a field. The two that affect the
        // whole tree are kept rare.
        kind < 60    ? Insert(path)
        : kind < 80  ? Delete(path)
        : kind < 95  ? Reorder(path)
        : kind < 115 ? SetRegion(path)
        : kind < 120 ? SetId(path)
        : kind < 121 ? Flatten()
        : kind < 122 ? ReplaceRoot()
                     : SetField(path);
        // Only an edit that changed something counts as a step and ends the redo list. One that
        // was dropped or set the same value must leave the history alone.
        if (!(model == before)) {
            done.push_back(before);
            undone.clear();
        }
    }
    // Moves the model one state along and calls the matching step of the history. With no state
    // left the history is called all the same, and must do nothing.
    void Travel(std::vector<CModelBlock>& from, std::vector<CModelBlock>& to, void (Undo::CUndoManager::*step)()) {
        if (!from.empty()) {
            to.push_back(std::exchange(model, from.back()));
            from.pop_back();
        }
        (*history.*step)();
    }
};

TEST_F(LayoutEdits, AreHeardOfAndUndoneOneByOne) {
    const VObj::CBytes empty = VObj::StoredBytes(*layout);
    CMirror mirror(*layout);
    for (int step = 0; step < 100'000 && !HasFailure(); ++step) {
        SCOPED_TRACE("step " + std::to_string(step));
        // Seven in ten steps edit, two undo and one redoes, so the history grows on the whole.
        const std::size_t kind = Random(10);
        if (kind < 7) {
            Edit();
        } else if (kind < 9) {
            Travel(done, undone, &Undo::CUndoManager::Undo);
        } else {
            Travel(undone, done, &Undo::CUndoManager::Redo);
        }
        ASSERT_EQ(history->CanUndo(), !done.empty());
        if (step % 8 == 0) {  // a look at everything takes much longer than a step
            ASSERT_TRUE(ModelOf(layout->GetRootContainer()) == model);
            mirror.ExpectIsLike(layout->GetRootContainer());
        }
        // A long history is undone to the start, redone to the end and undone again, with the
        // stored bytes compared at both ends. The next steps then start from an empty layout,
        // which also bounds its size.
        if (done.size() > 500) {
            const VObj::CBytes full = VObj::StoredBytes(*layout);
            // Kept aside because `Travel` empties `done` on the way back.
            const std::size_t steps = done.size();
            while (history->CanUndo()) {
                Travel(done, undone, &Undo::CUndoManager::Undo);
            }
            ASSERT_EQ(VObj::StoredBytes(*layout), empty);
            for (std::size_t i = 0; i < steps; ++i) {
                Travel(undone, done, &Undo::CUndoManager::Redo);
            }
            ASSERT_EQ(VObj::StoredBytes(*layout), full);
            while (history->CanUndo()) {
                Travel(done, undone, &Undo::CUndoManager::Undo);
            }
        }
    }
}

/// Answers every notice by an edit of its own, anywhere in the layout.
class CMeddler final : public IBlockNotification, public IBlockCollectionNotification {
public:
    explicit CMeddler(CLayout& meddledLayout) : layout(meddledLayout) { Listen(layout.GetRootContainer()); }

    // Lets the next notice be answered. The test sets it for one edit at a time and clears it
    // afterwards, so that undo and redo are not meddled with.
    bool isActive = false;

    void OnRegionChanged(IBlock&, const Image::IRegion&) override { Meddle(); }
    void OnBeforeChange(IBlock&, CBlockChangeKinds) override { Meddle(); }
    void OnChanged(IBlock&, CBlockChangeKinds) override { Meddle(); }
    void OnInserted(IBlockCollection& collection, const VObj::CArray<int32_t>& indices) override {
        Listen(GetImpl(*collection.GetAt(indices[0])));
        Meddle();
    }
    void OnBeforeDelete(IBlockCollection&, const VObj::CArray<int32_t>&) override { Meddle(); }
    void OnDeleted(IBlockCollection&, const VObj::CArray<int32_t>&, const VObj::CArray<VObj::CPtr<IBlock>>&) override {
        Meddle();
    }
    void OnReordered(IBlockCollection&, const VObj::CArray<int32_t>&) override { Meddle(); }

private:
    CLayout& layout;
    std::mt19937 random;

    void Listen(CBlockImpl& block) {
        block.AddListener(*this, 0);
        if (IsGroupBlockType(block.GetType())) {
            block.AsBlockCollection().AddListener(*this, 0);
        }
        for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
            Listen(block.GetNested(i));
        }
    }
    void Meddle() {
        // Switched off before the edit below, whose own notices would otherwise be answered in
        // turn.
        if (!std::exchange(isActive, false)) {
            return;
        }
        const auto blocks = layout.GetRootContainer().FindBlocks(GetAllBlockTypesAndSearchFlags());
        IBlock& block = *blocks[random() % blocks.size()];
        IBlock* const parent = block.GetParentBlock();
        switch (random() % 5) {
            case 0:
                block.SetFlags(block.GetFlags() + 1);
                break;
            case 1:
                // A block without a parent, such as the root, cannot be deleted from anything and
                // is left alone.
                if (parent != nullptr) {
                    IBlockCollection& siblings = parent->AsBlockCollection();
                    siblings.DeleteAt(siblings.IndexOf(block.GetId()));
                }
                break;
            case 2:
                if (block.GetType() == Container) {
                    block.AsBlockCollection().Add(*CreateBlockImpl(Text, CGuidBasedIdentifier::Create()));
                }
                break;
            case 3: {
                const int left = static_cast<int>(random() % Side);
                block.SetRegion({{left, 2, left + 3, Side - 2}});
                break;
            }
            default:
                if (IsGroupBlockType(block.GetType()) && block.AsBlockCollection().GetCount() > 1) {
                    block.AsBlockCollection().Swap(0, 1);
                }
        }
        // In half the cases a later notice of the same outer edit is answered too, so one edit can
        // have several others within it.
        isActive = random() % 2 != 0;
    }
};

TEST_F(LayoutEdits, AreUndoneTogetherWithThoseOfListeners) {
    CMeddler meddler(*layout);
    const VObj::CBytes empty = VObj::StoredBytes(*layout);
    for (int round = 0; round < 300 && !HasFailure(); ++round) {
        for (int step = 0; step < 30; ++step) {
            const VObj::CBytes before = VObj::StoredBytes(*layout);
            // Read anew for each step, as the listener's edits do not reach the model. Otherwise
            // `Edit` could draw a path to a block that is gone.
            model = ModelOf(layout->GetRootContainer());
            meddler.isActive = true;
            Edit();
            meddler.isActive = false;
            const VObj::CBytes after = VObj::StoredBytes(*layout);
            // If the bytes differ, a single undo must take back the edit together with all that
            // the listener did during it, and a single redo must bring all of it back.
            if (after != before) {
                history->Undo();
                ASSERT_EQ(VObj::StoredBytes(*layout), before);
                history->Redo();
                ASSERT_EQ(VObj::StoredBytes(*layout), after);
            }
        }
        while (history->CanUndo()) {
            history->Undo();
        }
        ASSERT_EQ(VObj::StoredBytes(*layout), empty);
    }
}

}  // namespace
}  // namespace Kavari
