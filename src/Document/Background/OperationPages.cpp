#include "Document/Background/OperationPages.h"

namespace Kavari {

using VObj::Verify;

void COperationPages::Add(CBatchPage& page, EState state) {
    if (places.try_emplace(&page, records.size()).second) {
        records.push_back({VObj::CPtr<CBatchPage>(&page), state, {}, {}});
        ++counts[static_cast<std::size_t>(state)];
    }
}

std::size_t COperationPages::Find(const CBatchPage& page) const {
    const auto found = places.find(&page);
    return found != places.end() ? found->second : None;
}

std::size_t COperationPages::FindWaiting(std::size_t from) {
    const auto isWaiting = [this](std::size_t place) { return records[place].state == EState::Waiting; };
    while (firstWaiting < records.size() && !isWaiting(firstWaiting)) {
        ++firstWaiting;
    }
    std::size_t place = std::max(from, firstWaiting);
    while (place < records.size() && !isWaiting(place)) {
        ++place;
    }
    return place < records.size() ? place : None;
}

VObj::CArray<std::size_t> COperationPages::FindAll(EState state) const {
    VObj::CArray<std::size_t> found;
    for (std::size_t place = 0; place < records.size(); ++place) {
        if (records[place].state == state) {
            found.push_back(place);
        }
    }
    return found;
}

void COperationPages::SetState(std::size_t place, EState state) {
    --counts[static_cast<std::size_t>(std::exchange(records[place].state, state))];
    ++counts[static_cast<std::size_t>(state)];
    if (state == EState::Waiting) {
        firstWaiting = std::min(firstWaiting, place);
    } else if (state == EState::Removed && Find(GetPage(place)) == place) {
        places.erase(&GetPage(place));
    }
}

void COperationPages::SetTask(std::size_t place, uint32_t taskId) {
    records[place].taskId = taskId;
    records[place].editsBefore = GetEdits(GetPage(place));
    tasks[taskId] = place;
}

COperationPages::CEdits COperationPages::GetEdits(const CBatchPage& page) {
    const CBatchPageAttributes& record = page.GetAttributes();
    return {record.imageChangeEvent, record.editEvent, record.layoutChangeEvent,
            page.GetModifiedDataTypes().Has(TDocumentPageDataType::TextStorage)};
}

bool COperationPages::WasEdited(std::size_t place) const {
    return records[place].editsBefore != GetEdits(GetPage(place));
}

std::size_t COperationPages::FindTask(uint32_t taskId) const {
    const auto found = tasks.find(taskId);
    Verify(found != tasks.end() && records[found->second].state == EState::Submitted);
    return found->second;
}

void COperationPages::RemoveTask(std::size_t place) {
    if (const auto task = std::exchange(records[place].taskId, std::nullopt)) {
        tasks.erase(*task);
    }
}

void COperationPages::Prioritize(std::size_t place, bool dedicate) {
    records[place].isDedicated = dedicate;
    if (std::ranges::find(priorities, place) == priorities.end()) {
        priorities.push_back(place);
    }
}

}  // namespace Kavari
