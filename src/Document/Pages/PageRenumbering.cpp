#include "Document/Pages/PageRenumbering.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

CPageNumbers PlanRenumbering(const CPageNumbersManager& present,
                             std::span<const std::pair<CPageId, int32_t>> wantedNumbers) {
    NotBuiltYet();
}

CPageNumbers PlanMove(const CPageNumbersManager& present, const std::set<CPageId>& moved,
                      const VObj::COptional<CPageId>& behind) {
    NotBuiltYet();
}

CPageNumbers PlanReservation(const CPageNumbersManager& present, int32_t first, int32_t count) {
    NotBuiltYet();
}

}  // namespace Kavari
