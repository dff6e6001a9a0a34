#include "Document/Pages/PageNumbersManager.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

int32_t CPageNumbersManager::GetPageNumber(CPageId page) const {
    NotBuiltYet();
}

VObj::COptional<CPageId> CPageNumbersManager::FindPage(int32_t number) const {
    NotBuiltYet();
}

void CPageNumbersManager::AddPage(CPageId page, int32_t number) {
    NotBuiltYet();
}

void CPageNumbersManager::RemovePage(CPageId page) {
    NotBuiltYet();
}

void CPageNumbersManager::SetNumbers(const CPageNumbers& numbers) {
    NotBuiltYet();
}

void CPageNumbersManager::ChangeIds(const std::map<CPageId, CPageId>& newIds) {
    NotBuiltYet();
}

void CPageNumbersManager::Reset() {
    NotBuiltYet();
}

VObj::CArray<CPageId> CPageNumbersManager::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

void CPageNumbersManager::ForgetFile() noexcept {
    NotBuiltYet();
}

}  // namespace Kavari
