#pragma once

#include <VObj/Base/Text.h>

#include <future>
#include <map>

namespace VObj {

/// Has all files that this thread makes during a scope reach the disk together, which takes hardly longer than one:
///
///     CFlushTogether newFiles;
///     ...                  // files are made, moved and filled
///     newFiles.Flush();    // here they have reached the disk
///     ...                  // others may hear of them
///
/// Meanwhile nothing waits for the disk that comes where nothing was before. What takes a file's place is waited for as
/// ever, since there must always be the old file or the new. Where there are many, the first ones begin their way while
/// others are made, and the end of the scope waits for these. Without `Flush` the system writes the rest when it likes.
class VOBJ_API CFlushTogether {
public:
    CFlushTogether() noexcept;
    CFlushTogether(const CFlushTogether&) = delete;
    CFlushTogether& operator=(const CFlushTogether&) = delete;
    ~CFlushTogether();

    /// May be called again after more files were made.
    void Flush();

    /// For whoever makes a file: false when he has to wait for the disk himself.
    static bool TakesOver(CUnicodeStringView newFile);

private:
    CFlushTogether* const outer;
    /// A file on each file system that got any.
    std::map<uint64_t, CUnicodeString> places;
    /// Whose file system is among them.
    CUnicodeString lastFolder;
    int newFiles = 0;
    std::future<void> begun;

    void Begin(CUnicodeStringView newFile);
};

}  // namespace VObj
