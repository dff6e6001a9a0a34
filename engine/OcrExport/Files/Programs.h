#pragma once

#include <VObj/Base/Values.h>

namespace OcrExport {

/// Programs of one Debian package, at work on files in a temporary folder, which goes with this object. They get their
/// arguments as they are: no shell reads them. None outlives the thread that runs it.
class CPrograms {
public:
    /// The folder is made beside a file. A missing program raises ERR_EXPORT_NO_PROGRAM, and there is no folder then.
    CPrograms(VObj::CUnicodeStringView package, const VObj::CArray<VObj::CString>& names,
              VObj::CUnicodeStringView besideFile);
    CPrograms(const CPrograms&) = delete;
    CPrograms& operator=(const CPrograms&) = delete;
    ~CPrograms();

    VObj::CUnicodeString GetPath(std::string_view fileName) const;
    /// Replaces what was there.
    void Write(std::string_view fileName, std::string_view bytes) const;

    /// Returns when the program has ended; a failure raises ERR_EXPORT_PROGRAM_FAILED. File names among its arguments
    /// are those in the folder.
    void Run(const VObj::CString& name, VObj::CArray<VObj::CString> arguments) const;

private:
    /// Where they lie, by their names.
    VObj::CMap<VObj::CString, VObj::CString> programs;
    VObj::CUnicodeString folder;
};

}  // namespace OcrExport
