#pragma once

#include <VObj/Files/TempFile.h>

#include <functional>

namespace OcrExport {

/// Text of a file whose beginning is known last, since it names fonts, colours or headings that come up on the way. It
/// waits on the disk beside the file, so that memory holds a page of it.
class CWaitingText {
public:
    explicit CWaitingText(const VObj::CBaseFile& target);
    CWaitingText(const CWaitingText&) = delete;
    CWaitingText& operator=(const CWaitingText&) = delete;
    ~CWaitingText();

    void Write(std::string_view text) { file.Write(text.data(), text.size()); }
    /// Gives back all of it, in pieces that end with a line.
    void Read(const std::function<void(std::string_view)>& take);

private:
    const VObj::CUnicodeString path;
    VObj::CFile file;
};

}  // namespace OcrExport
