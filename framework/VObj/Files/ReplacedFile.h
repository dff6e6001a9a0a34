#pragma once

#include <VObj/Files/File.h>

namespace VObj {

/// A file that is replaced as a whole. The new content is written beside the old file, which stays
/// locked meanwhile; `Commit` brings it to the disk and puts it in the old file's place. Until then
/// nothing has changed, and without it nothing will.
///
///     CReplacedFile file(path);
///     CArchive archive(file.Content(), CArchive::EDirection::Storing);
///     ...
///     archive.Close();
///     file.Commit();
class VOBJ_API CReplacedFile {
public:
    /// A file that somebody else holds raises the sharing violation.
    explicit CReplacedFile(CUnicodeStringView path);
    CReplacedFile(const CReplacedFile&) = delete;
    CReplacedFile& operator=(const CReplacedFile&) = delete;
    ~CReplacedFile();

    CBaseFile& Content() noexcept { return content; }
    void Commit();

private:
    CUnicodeString path;
    CFile old;
    CFile content;
};

}  // namespace VObj
