#include "Pdf/LastFile.h"

#include <unistd.h>

namespace PdfService {

CLastFile& CLastFile::Get() {
    static auto* const last = new CLastFile;  // lives as long as the process
    return *last;
}

std::unique_ptr<CShownPdf> CLastFile::TakeOwn() noexcept {
    std::unique_ptr<CShownPdf> taken = std::move(file);
    if (owner != getpid()) {
        static_cast<void>(taken.release());
    }
    return taken;
}

std::unique_ptr<CShownPdf> CLastFile::Take(const VObj::CFile& source) {
    const std::lock_guard lock(guard);
    const bool isSame = file && file->pdf.GetPath() == source.GetFileName() && changeTime == source.GetChangeTime();
    return isSame ? TakeOwn() : nullptr;
}

void CLastFile::Keep(std::unique_ptr<CShownPdf> closed, const VObj::CFile& source) noexcept {
    constexpr int32_t longFile = 100;
    const int32_t pageCount = closed->pdf.GetPageCount();
    const bool isCostly = pageCount >= longFile || (pageCount > 1 && closed->reader.IsRunning());
    if (!isCostly || !closed->pdf.GetPassword().empty()) {
        return;
    }
    VObj::WarnAndContinue([&] {
        const VObj::CTime time = source.GetChangeTime();
        std::unique_ptr<CShownPdf> replaced;  // ends without the lock
        const std::lock_guard lock(guard);
        replaced = TakeOwn();
        file = std::move(closed);
        changeTime = time;
        owner = getpid();
    });
}

void CLastFile::Forget() noexcept {
    std::unique_ptr<CShownPdf> forgotten;
    const std::lock_guard lock(guard);
    forgotten = TakeOwn();
}

}  // namespace PdfService
