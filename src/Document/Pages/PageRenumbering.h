#pragma once

#include "Document/Pages/PageNumbersManager.h"

#include <set>
#include <span>

/// Which pages get which numbers when pages are moved about. Pages themselves never move: their order is that of their
/// numbers. The functions change nothing; each answers only pages whose number is another one then.
namespace Kavari {

/// A number outside the range raises ERR_KV_INVALID_NEW_PAGE_NUMBER.
void CheckPageNumber(int64_t number);

/// Checks what a caller asks for. A number that two pages would have raises ERR_KV_CANT_RENUMBER_PAGES. A page that is
/// not there, or twice, is an internal error.
CPageNumbers PlanRenumbering(const CPageNumbersManager& present,
                             std::span<const std::pair<CPageId, int32_t>> wantedNumbers);

/// Puts the pages, in their order, behind the other one, or to the front. If that is one of them, they go behind the
/// nearest page before it that stays.
CPageNumbers PlanMove(const CPageNumbersManager& present, const std::set<CPageId>& moved,
                      const VObj::COptional<CPageId>& behind);

/// Makes numbers free, by moving the pages in the way up.
CPageNumbers PlanReservation(const CPageNumbersManager& present, int32_t first, int32_t count);

}  // namespace Kavari
