/*
 * Carries the grid of a table between a block and its counterpart: positions of separators, merged
 * cells and kinds of borders. Sending sets up the whole grid at once. For fetching there are two
 * ways: FetchPositions moves the separators of a table whose cells are the same, which
 * HasSameCells finds out, and FetchGrid divides the table anew. FetchBorders goes by line and
 * interval, so it needs a grid that already agrees with the component's.
 */
#include "Layout/Translators/TableGridExchange.h"

#include "Layout/MaxInscribedRectFinder.h"
#include "Layout/Regions.h"
#include "Layout/Translators/ExchangedFields.h"

namespace Kavari {

using CPeerTable = DocumentProcessing::ITableBlock;

namespace {

using CPositions = VObj::CArray<int32_t>;

/// No border is 1 here and 0 there. What is unknown is a border in any case.
using CBorderNumber = TNumbered<4, -1, SegmentType::Border>;

/// What the component calls the separators of an axis.
struct CPeerLines {
    int32_t (CPeerTable::*getIntervalCount)() const;
    int32_t (CPeerTable::*getPosition)(int32_t) const;
    int32_t (CPeerTable::*getKind)(int32_t, int32_t) const;
    void (CPeerTable::*setKind)(int32_t, int32_t, int32_t);
};
// Indexed by the number of the axis, so the order has to follow EAxis.
constexpr CPeerLines PeerLines[] = {
    {&CPeerTable::GetColumnCount, &CPeerTable::GetColumnLine, &CPeerTable::GetColumnLineKind,
     &CPeerTable::SetColumnLineKind},
    {&CPeerTable::GetRowCount, &CPeerTable::GetRowLine, &CPeerTable::GetRowLineKind, &CPeerTable::SetRowLineKind},
};
constexpr const CPeerLines& LinesOn(EAxis axis) {
    return PeerLines[static_cast<std::size_t>(axis)];
}

// Drops the two outer separators: 10, 40, 70, 100 gives 40, 70. There must be at least those two.
CPositions GetInnerPositions(const CTableBlock& table, EAxis axis) {
    const CPositions positions = table.GetSeparators(axis).GetPositions();
    return {positions.begin() + 1, positions.end() - 1};
}

CPositions GetInnerPositions(const CPeerTable& table, EAxis axis) {
    const CPeerLines& lines = LinesOn(axis);
    CPositions positions;
    for (int32_t i = 1; i < (table.*lines.getIntervalCount)(); ++i) {
        positions.push_back((table.*lines.getPosition)(i));
    }
    return positions;
}

/// The component's region, or the rectangle around it when its separators would not fit inside.
VObj::CPtr<const Image::IRegion> GetTableRegion(const CPeerTable& peer) {
    // Our grid will lie in this rectangle, so the component's inner lines are measured against it.
    const VObj::CRect area = CMaxInscribedRectFinder().GetInscribedRect(*peer.region);
    const bool doFit = std::ranges::all_of(Axes, [&](EAxis axis) {
        const CPositions inner = GetInnerPositions(peer, axis);
        // Positions ascend, so the first and the last speak for all. They must be strictly inside:
        // with an area from 10 to 100, a line at 10 does not fit, as it would coincide with the
        // outer separator.
        return inner.empty() || (inner.front() > area.*BeginOn(axis) && inner.back() < area.*EndOn(axis));
    });
    // A copy, since SetRect changes the region in place and the component's must stay as it is.
    const VObj::CPtr<Image::IRegion> region = peer.region->Copy();
    if (!doFit) {
        region->SetRect(region->GetBoundingRect());
    }
    return region;
}

/// No separator ever reaches its neighbours: those that go forward start with the last, those that go back with the
/// first.
void MoveSeparators(CTableSeparators& separators, const CPositions& inner) {
    const auto move = [&](int32_t i, bool isForward) {
        // Separator 0 is the outer one, so separator 1 takes the first inner position.
        const int32_t position = inner[static_cast<std::size_t>(i) - 1];
        // Each pass skips those that go the other way. The second also meets those already in
        // place and sets them to the position they have.
        if ((position > separators.GetPosition(i)) == isForward) {
            separators.GetAt(i)->SetPosition(position);
        }
    };
    const auto count = static_cast<int32_t>(inner.size());
    // From 40, 70 to 80, 90: the second goes to 90 first, then the first to 80. The other way
    // round, the first would have to pass 70.
    for (int32_t i = count; i > 0; --i) {
        move(i, true);
    }
    for (int32_t i = 1; i <= count; ++i) {
        move(i, false);
    }
}

}  // namespace

void SendGrid(const CTableBlock& own, CPeerTable& peer) {
    // The component takes the positions along X first; our own SetGrid, in FetchGrid, takes those
    // along Y first.
    peer.SetGrid(GetInnerPositions(own, EAxis::X), GetInnerPositions(own, EAxis::Y));
    for (int32_t i = 0; i < own.GetCells().GetCount(); ++i) {
        const GridRect rect = own.GetCells().GetAt(i)->GetGridRect();
        // Only cells over several intervals need merging, such as one from column 0 to 2.
        if (rect.right - rect.left > 1 || rect.bottom - rect.top > 1) {
            peer.MergeCells(rect);
        }
    }
    for (const EAxis axis : Axes) {
        const CTableSeparators& separators = own.GetSeparators(axis);
        // The outer lines are included here, as they have borders too.
        for (int32_t line = 0; line < separators.GetCount(); ++line) {
            int32_t interval = 0;
            // One kind for each interval along the line. A number outside 0 to 4 is sent as an
            // ordinary border.
            for (const int32_t kind : separators.GetAt(line)->GetSegments()) {
                (peer.*LinesOn(axis).setKind)(line, interval++, CBorderNumber::ToPeer<int32_t>(kind));
            }
        }
    }
}

bool HasSameCells(const CTableBlock& own, const CPeerTable& peer) {
    const auto isSame = [&](const DocumentProcessing::CTableCell& cell) {
        // Looks up our cell by the upper left corner of the component's. If ours is merged
        // differently, the comparison of the rectangles shows it.
        const CTableCell& ownCell = own.GetCells().At({cell.place.left, cell.place.top});
        const CBlockImpl& block = ownCell.GetBlock();
        return ownCell.GetGridRect() == cell.place && block.GetId().Guid() == cell.content->id &&
               !block.GetId().IsNull() && block.GetType() == GetTypeOf(*cell.content);
    };
    // The size comes first, so that cells are looked up only at places that our grid has.
    return own.GetCells().GetGridRect() == GridRect{0, 0, peer.GetColumnCount(), peer.GetRowCount()} &&
           std::ranges::all_of(peer.GetCells(), isSame);
}

void FetchPositions(CTableBlock& own, const CPeerTable& peer) {
    const VObj::CPtr<const Image::IRegion> region = GetTableRegion(peer);
    if (!region->IsEqual(own.GetRegion())) {
        // On the way there is room for the separators of both.
        const auto both = region->Copy();
        // The rectangle around both, not just their union: the grid lies in the largest rectangle
        // inside the region, and for two areas apart that would cover only one. From 0–100 to
        // 200–300, the separators get 0–300 to move in.
        both->Unite(own.GetRegion());
        const VObj::CRect bounds = both->GetBoundingRect();
        both->SetRect(bounds);
        own.ChangeRegion(both);
    }
    for (const EAxis axis : Axes) {
        MoveSeparators(own.GetSeparators(axis), GetInnerPositions(peer, axis));
    }
    // Last, when the inner separators are where the final region has room for them.
    own.ChangeRegion(region);
}

void FetchGrid(CTableBlock& own, const CPeerTable& peer) {
    // Before the grid, whose positions are meant for this region.
    own.ChangeRegion(GetTableRegion(peer));
    own.SetGrid(GetInnerPositions(peer, EAxis::Y), GetInnerPositions(peer, EAxis::X), nullptr);
    for (const DocumentProcessing::CTableCell& cell : peer.GetCells()) {
        own.GetCells().MergeCells(cell.place);
    }
}

void FetchBorders(CTableBlock& own, const CPeerTable& peer) {
    for (const EAxis axis : Axes) {
        for (int32_t line = 0; line < own.GetSeparators(axis).GetCount(); ++line) {
            CTableSeparator& separator = *own.GetSeparators(axis).GetAt(line);
            VObj::CArray<int32_t> kinds = separator.GetSegments();
            int32_t interval = 0;
            for (int32_t& kind : kinds) {
                const int32_t peerKind = (peer.*LinesOn(axis).getKind)(line, interval++);
                // Compared in the component's numbers, so a kind that it does not know stays ours
                // as long as it still has the substitute it was sent. Segments that are None here
                // are left alone.
                if (kind != SegmentType::None && CBorderNumber::ToPeer<int32_t>(kind) != peerKind) {
                    const auto found = CBorderNumber::ToOwn<int32_t>(peerKind);
                    // Where we have a border and the component knows of none, an ordinary one is
                    // put.
                    kind = found != SegmentType::None ? found : int32_t{SegmentType::Border};
                }
            }
            // Written back as a whole, since the loop worked on a copy.
            separator.SetSegments(kinds);
        }
    }
}

}  // namespace Kavari
