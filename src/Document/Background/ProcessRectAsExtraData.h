#pragma once

#include "Document/Background/ProcessQueue.h"

namespace Kavari {

/// "Kavari.ProcessRectAsExtraData": a place that a task works on, on its way to the queue.
class CProcessRectAsExtraData final : public VObj::IObject {
public:
    CProcessRectAsExtraData() : place{-1, {}} {}
    explicit CProcessRectAsExtraData(const CProcessRect& processedPlace) : place(processedPlace) {}

    const CProcessRect& GetPlace() const noexcept { return place; }

    void Serialize(VObj::CArchive& archive) override { archive.Serialize(place.kind, place.rect); }

private:
    CProcessRect place;
};

}  // namespace Kavari
