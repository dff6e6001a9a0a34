#pragma once

#include <Kavari/IDocumentOptionsSupport.h>
#include <Kavari/NamedArchive.h>

namespace Kavari {

/// Document options in files, of one format unless a call says otherwise. A file that is busy is tried again for a
/// second. A file that can't be read, or holds what can't be right, changes nothing in the options; one that can't be
/// written stays as it was.
class COptionsFileSerializer {
public:
    explicit COptionsFileSerializer(TOptionsFileFormat usedFormat, VObj::CUnicodeStringView usedFolder = {})
        : format(usedFormat), folder(usedFolder) {}

    /// What an XML or JSON file doesn't say gets its default.
    void Load(IDocumentOptions& options, VObj::CUnicodeStringView path,
              CDocumentOptionsParts parts = CDocumentOptionsParts::All(),
              COcrOptionsParts ocrParts = COcrOptionsParts::All()) const;
    /// Only the owner can read a file that holds a password.
    void Save(IDocumentOptions& options, VObj::CUnicodeStringView path,
              CDocumentOptionsParts parts = CDocumentOptionsParts::All(),
              COcrOptionsParts ocrParts = COcrOptionsParts::All()) const;

    // The folder holds one file for each name, in any format.

    struct CFile {
        VObj::CUnicodeString path;
        TOptionsFileFormat format;
    };
    VObj::CUnicodeString GetFilePath(VObj::CUnicodeStringView name) const;
    VObj::CArray<CFile> FindAllFiles(VObj::CUnicodeStringView name) const;
    /// The one in the own format, or else the first.
    VObj::COptional<CFile> FindFile(VObj::CUnicodeStringView name) const;

    /// False when there is no file of that name.
    bool LoadByName(IDocumentOptions& options, VObj::CUnicodeStringView name) const;
    /// Then removes the files in other formats. Whoever may use the folder may use the file.
    void SaveByName(IDocumentOptions& options, VObj::CUnicodeStringView name) const;

private:
    TOptionsFileFormat format;
    VObj::CUnicodeString folder;
};

}  // namespace Kavari
