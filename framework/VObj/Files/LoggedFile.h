#pragma once

#include <VObj/Files/File.h>

#include <memory>

namespace VObj {

/// A file that many processes change in place, a little at a time. Each commit is whole or it never
/// was, whatever stops the writer.
///
/// Between `Lock` and `Unlock` the object is a file like any other: reads see what everybody
/// committed, writes stay in memory until `Commit`. Committed changes go to a log beside the file
/// and reach the file itself later, at the latest in `Close`; a file at rest is complete alone.
/// Used by one thread at a time.
class VOBJ_API CLoggedFile final : public CBaseFile {
public:
    explicit CLoggedFile(CUnicodeStringView path);
    /// Unlocks and closes; failures are warnings.
    ~CLoggedFile() override;

    /// Takes the file, once; a file that somebody else holds raises the sharing violation. With
    /// `EOpen::Read` readers share it and nothing on disk changes.
    void Lock(EOpen mode);
    /// Gives the file back. What was not committed is forgotten.
    void Unlock();
    bool IsLocked() const noexcept;
    /// Makes all writes since the last commit permanent together. After a failure the file holds
    /// the old content and the object must be unlocked.
    void Commit();
    /// Brings the file itself up to date and removes the log unless somebody else uses it.
    void Close();

    /// Changes whenever the path names another file than before, or the content did not follow
    /// from what was read earlier: whoever remembers parts of it must read everything again.
    int64_t Identity() const noexcept;

    const CUnicodeString& GetFileName() const override;
    int64_t GetPosition() const override;
    void Seek(int64_t position) override;
    int64_t GetLength() const override;
    void SetLength(int64_t length) override;
    std::size_t Read(void* buffer, std::size_t count) override;
    void Write(const void* bytes, std::size_t count) override;

private:
    class CImpl;
    std::unique_ptr<CImpl> impl;
};

}  // namespace VObj
