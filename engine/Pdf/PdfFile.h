#pragma once

#include "Pdf/StreamFilters.h"
#include "PointInNumbers.h"

#include <VObj/Base/Values.h>
#include <VObj/Errors/Exceptions.h>
#include <VObj/Errors/ImageErrors.h>
#include <VObj/Files/MemoryFile.h>

#include <qpdf/QPDF.hh>

#include <functional>
#include <new>
#include <optional>

/// PDF files as the library sees them that reads their structure. Only the framework's exceptions leave this module.
namespace PdfService {

class CDescriptor {
public:
    explicit CDescriptor(int owned = -1) noexcept : number(owned) {}
    CDescriptor(CDescriptor&& other) noexcept : number(std::exchange(other.number, -1)) {}
    CDescriptor& operator=(CDescriptor other) noexcept {
        std::swap(number, other.number);
        return *this;
    }
    ~CDescriptor();

    int Get() const noexcept { return number; }

private:
    int number;
};

/// Shared memory for others to read from, empty.
CDescriptor CreateSharedMemory();
/// Puts bytes in the place of what the memory held.
void FillSharedMemory(const CDescriptor& memory, const void* bytes, std::size_t count);

/// The file's content under a descriptor that the caller's position doesn't touch. What is no file on disk, or none
/// that its path still leads to, is copied.
CDescriptor OpenContent(VObj::CBaseFile& file);

/// Gives the next password to try; nothing gives up.
using CPasswordSource = std::function<VObj::COptional<VObj::CUnicodeString>()>;

/// Runs a step over that library. What it finds damaged raises ERR_IMAGE_NOT_READABLE with the path.
template <class Step>
decltype(auto) Guard(VObj::CUnicodeStringView path, Step&& step) {
    const Kavari::CPointInNumbers points;
    try {
        return step();
    } catch (const VObj::CException&) {
        throw;
    } catch (const std::bad_alloc&) {
        throw VObj::CMemoryException();
    } catch (const std::exception&) {
        VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, path);
    }
}

/// An open file. Whoever gives out something of it holds the file, too.
class CPdfFile {
public:
    /// Raises ERR_IMAGE_NOT_READABLE for what is no PDF file, and ERR_IMAGE_PASSWORD_NEEDED when no password fits. The
    /// source stops being asked when it gives one password twice.
    CPdfFile(VObj::CBaseFile& file, const CPasswordSource& askForPassword);
    CPdfFile(const CPdfFile&) = delete;
    CPdfFile& operator=(const CPdfFile&) = delete;

    /// The same with this file's path, and with a limit for what the file's structure may unpack to.
    template <class Step>
    decltype(auto) Read(Step&& step) {
        const CStructureLimit::CScope counted(limit);
        return Guard(path, step);
    }

    const VObj::CUnicodeString& GetPath() const { return path; }
    QPDF& GetStructure() { return *structure; }
    int32_t GetPageCount() const { return static_cast<int32_t>(pages.size()); }
    /// An index outside is an internal error.
    QPDFObjectHandle GetPage(int32_t index) const;
    /// -1 for what is no page of the file.
    int32_t FindPage(const QPDFObjectHandle& page) const;

    /// Whether something is wrong with the file although it could be opened.
    bool IsPartlyDamaged() const { return isPartlyDamaged; }
    /// For the page reader.
    const CDescriptor& GetContent() const { return content; }
    /// The very bytes that opened the file; empty when none were needed.
    const std::string& GetPassword() const { return password; }

private:
    const VObj::CUnicodeString path;
    CDescriptor content;
    CStructureLimit limit;
    std::unique_ptr<QPDF> structure;
    std::string password;
    bool isPartlyDamaged = false;
    std::vector<QPDFObjectHandle> pages;
    std::map<QPDFObjGen, int32_t> pageIndexes;

    bool TryToOpen(const std::string& candidate);
    bool TryToOpen(VObj::CUnicodeStringView candidate);
    void FindPages();
};

}  // namespace PdfService
