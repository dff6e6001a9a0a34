#pragma once

#include <VObj/Files/File.h>

namespace VObj {

/// A file that is replaced as a whole. The new content is written beside the old file, which stays
/// locked meanwhile; `Commit` brings it to the disk and puts it in the old file's place. Until then
/// nothing has changed, and without it nothing will. The file keeps its access rights. Of several that
/// make the same file the last one stays. A user's link stays, and what it leads to is replaced.
///
///     CReplacedFile file(path);
///     CArchive archive(file.Content(), CArchive::EDirection::Storing);
///     ...
///     archive.Close();
///     file.Commit();
class VOBJ_API CReplacedFile {
public:
    /// A file that somebody else holds raises the sharing violation.
    explicit CReplacedFile(CUnicodeStringView filePath, EBelongs fileBelongs = EBelongs::ToUser);
    CReplacedFile(const CReplacedFile&) = delete;
    CReplacedFile& operator=(const CReplacedFile&) = delete;
    ~CReplacedFile();

    CBaseFile& Content() noexcept { return content; }
    /// What is to be replaced, for a change that starts from it; the file must have existed.
    CBaseFile& OldContent() noexcept { return old; }
    /// Lets only the owner read and write the new file, where the file system knows such rights.
    void MakePrivate();
    /// To be called once. After a failure the file holds the old content or the new, each whole.
    void Commit();

private:
    CUnicodeString path;
    EBelongs belongs;
    CFile old;
    CFile content;

    void HoldOldFile();
};

}  // namespace VObj
