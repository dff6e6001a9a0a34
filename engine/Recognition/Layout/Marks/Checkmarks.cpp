#include "Recognition/Layout/Marks/Checkmarks.h"

#include "Recognition/Page/Shapes.h"

#include <Ocr/IAutoCheckmarkSerializableData.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <cmath>

namespace Recognition {

namespace {

using DocumentProcessing::ICheckmarkBlock;
using Ocr::IAutoCheckmarkSerializableData;

enum EType : int32_t { ByItsLooks = 0, Square = 1, WithoutFrame = 2, Circle = 3 };
enum EState : int32_t { Empty = 0, Set = 1, Corrected = 2 };

/// Where what was learnt stands in the record, in percent of black.
constexpr std::size_t EmptyPlace = 6;
constexpr std::size_t SetPlace = 5;

/// What lies inside the frame, the largest shape in the block. A mark without one is measured by its own size.
VObj::CRect FindInside(PIX* part, int32_t type) {
    const VObj::CRect whole = BoundsOf(part);
    const VObj::CArray<VObj::CRect> shapes = FindShapes(part);
    if (type == WithoutFrame) {
        VObj::CRect ink = shapes.empty() ? whole : shapes.front();
        for (const VObj::CRect& shape : shapes) {
            ink = Joined(ink, shape);
        }
        return Area(ink) * 10 > Area(whole) ? ink : whole;
    }
    const auto largest = std::ranges::max_element(shapes, {}, Area);
    const bool isFrame = largest != shapes.end() && Area(*largest) * 4 > Area(whole);
    const VObj::CRect frame = isFrame ? *largest : whole;
    const int32_t share = type == Square ? 6 : 4;
    return Widened(frame, -Width(frame) / share, -Height(frame) / share);
}

double MeasureInk(PIX* binary, const VObj::CRect& place, int32_t type) {
    const CPix part = Cut(binary, place);
    const CPix inside = part ? Cut(part.get(), FindInside(part.get(), type)) : nullptr;
    return inside ? double{GetBlackShare(inside.get())} * 100 : 0;
}

}  // namespace

void ReadCheckmark(PIX* binary, const VObj::CRect& place, ICheckmarkBlock& block) {
    constexpr double leastInk = 4;
    constexpr double solid = 60;  // a mark that was painted over
    double set = leastInk;
    const auto learnt = VObj::As<IAutoCheckmarkSerializableData>(block.trainingData);
    if (block.type == ByItsLooks && learnt && learnt->GetRecord().values[EmptyPlace] >= 0) {
        const auto& values = learnt->GetRecord().values;
        const double empty = values[EmptyPlace];
        set = values[SetPlace] > values[EmptyPlace] ? (empty + values[SetPlace]) / 2 : empty * 1.15 + leastInk / 2;
    }
    const double ink = MeasureInk(binary, place, block.type);
    const auto above = [ink](double limit) { return 1 / (1 + std::exp((limit - ink) / limit * 8)); };
    const double isSolid = above(std::max(solid, set * 2));
    block.probabilities = {1 - above(set), above(set) * (1 - isSolid), above(set) * isSolid};
    block.state = static_cast<int32_t>(std::ranges::max_element(block.probabilities) - block.probabilities.begin());
}

void LearnCheckmark(PIX* binary, const VObj::CRect& place, ICheckmarkBlock& block) {
    VObj::CPtr<IAutoCheckmarkSerializableData> learnt = VObj::As<IAutoCheckmarkSerializableData>(block.trainingData);
    if (!learnt) {
        learnt = VObj::CreateObject<IAutoCheckmarkSerializableData>(u"AutoCheckmarkProperties");
        block.trainingData = learnt;
    }
    IAutoCheckmarkSerializableData::CRecord record = learnt->GetRecord();
    const auto ink = static_cast<int32_t>(std::lround(MeasureInk(binary, place, ByItsLooks)));
    record.values[block.state == Set ? SetPlace : EmptyPlace] = ink;
    learnt->SetRecord(std::move(record));
}

}  // namespace Recognition
