#pragma once

#include "Pdf/ImageFile.h"

#include <mutex>

namespace PdfService {

/// Keeps the long file that was closed last, with its reader, for whoever opens it next: that takes a second for 10,000
/// pages, and previews open a file anew for each. There is one for the process. Protected files are not kept.
class CLastFile {
public:
    static CLastFile& Get();

    /// Null unless exactly this file is kept, unchanged. It then belongs to the caller.
    std::unique_ptr<CShownPdf> Take(const VObj::CFile& source);
    void Keep(std::unique_ptr<CShownPdf> closed, const VObj::CFile& source) noexcept;
    void Forget() noexcept;

private:
    std::mutex guard;
    std::unique_ptr<CShownPdf> file;
    VObj::CTime changeTime;
    /// A forked process leaves the file alone: both would move its position.
    pid_t owner = 0;

    std::unique_ptr<CShownPdf> TakeOwn() noexcept;
};

}  // namespace PdfService
