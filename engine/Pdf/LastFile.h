#pragma once

#include "Pdf/ImageFile.h"

#include <mutex>

namespace PdfService {

/// Keeps the file that was closed last, with its reader, for whoever opens it next, since previews and recognition open
/// a file anew for each page. That takes a second for one of 10,000 pages, and starting its reader a fifth of the time
/// of reading a digital page; a short file that has shown no page is not kept. There is one for the process. Protected
/// files are not kept.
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
