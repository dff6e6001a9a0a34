#pragma once

#include "Pdf/PdfFile.h"
#include "PdfReader/Protocol.h"

namespace PdfService {

/// The program that shows pages of one file. It is started when it is first asked, and ended with this object, or when
/// it doesn't answer in time; then the next question starts a new one. A forked process starts its own.
class CPageReader {
public:
    /// The descriptor must outlive the reader.
    explicit CPageReader(const CDescriptor& documentContent) : document(documentContent) {}
    CPageReader(const CPageReader&) = delete;
    CPageReader& operator=(const CPageReader&) = delete;
    ~CPageReader() { Stop(); }

    /// What the reader made, nothing when it could not.
    VObj::COptional<VObj::CBytes> Ask(const PdfReader::CRequest& request);
    bool IsRunning() const { return socket.Get() >= 0; }
    /// The file that requests with `isSmallFile` are about.
    void SetSmallFile(const void* bytes, std::size_t count);

private:
    const CDescriptor& document;
    CDescriptor smallFile;
    CDescriptor result;
    CDescriptor socket;
    CDescriptor process;

    pid_t owner = 0;

    void LeaveOthers() noexcept;
    void Start();
    void Stop() noexcept;
    bool Exchange(const PdfReader::CRequest& request, PdfReader::CAnswer& answer) const;
    VObj::CBytes TakeResult(int64_t size) const;
};

}  // namespace PdfService
