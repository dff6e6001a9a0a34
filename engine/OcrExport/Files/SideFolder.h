#pragma once

#include <VObj/Files/TempFile.h>

namespace OcrExport {

/// The folder beside an exported file, for pictures and further parts. It is made when something goes in, and takes its
/// place with the file.
class CSideFolder {
public:
    /// Without a name the folder is called after the file, "name_files".
    CSideFolder(VObj::CUnicodeStringView filePath, VObj::CUnicodeStringView folderName);
    CSideFolder(const CSideFolder&) = delete;
    CSideFolder& operator=(const CSideFolder&) = delete;
    ~CSideFolder();

    const VObj::CUnicodeString& GetName() const noexcept { return name; }
    void Write(VObj::CUnicodeStringView fileName, std::string_view bytes);
    /// Of a folder that is there already, files of the same names are replaced and others stay.
    void Commit();

private:
    const VObj::CUnicodeString folder;
    const VObj::CUnicodeString name;
    VObj::CUnicodeString unfinished;
};

}  // namespace OcrExport
