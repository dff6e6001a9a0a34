#include "Pdf/PdfFile.h"

#include "Pdf/Trees.h"

#include <VObj/Files/File.h>
#include <VObj/Files/SystemCalls.h>

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>
#include <qpdf/QPDFExc.hh>
#include <qpdf/QUtil.hh>

#include <array>

namespace PdfService {

CDescriptor::~CDescriptor() {
    if (number >= 0) {
        close(number);
    }
}

CDescriptor CreateSharedMemory() {
    CDescriptor memory(memfd_create("pdf", MFD_CLOEXEC));
    if (memory.Get() < 0) {
        throw VObj::CMemoryException();
    }
    return memory;
}

static void Append(const CDescriptor& memory, const char* bytes, std::size_t count) {
    while (count > 0) {
        const ssize_t written = write(memory.Get(), bytes, count);
        if (written <= 0) {
            throw VObj::CMemoryException();
        }
        bytes += written;
        count -= static_cast<std::size_t>(written);
    }
}

void FillSharedMemory(const CDescriptor& memory, const void* bytes, std::size_t count) {
    if (ftruncate(memory.Get(), 0) != 0 || lseek(memory.Get(), 0, SEEK_SET) != 0) {
        throw VObj::CMemoryException();
    }
    Append(memory, static_cast<const char*>(bytes), count);
}

CDescriptor OpenContent(VObj::CBaseFile& file) {
    const auto* const onDisk = dynamic_cast<const VObj::CFile*>(&file);
    if (onDisk != nullptr && onDisk->IsInPlace()) {
        const VObj::CString path = VObj::SystemCalls::NativePath(file.GetFileName());
        CDescriptor content(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
        if (content.Get() < 0) {
            VObj::SystemCalls::Raise(errno, file.GetFileName());
        }
        return content;
    }
    CDescriptor content = CreateSharedMemory();
    std::array<char, 65536> block;
    file.Seek(0);
    for (std::size_t count = 1; count > 0;) {
        count = file.Read(block.data(), block.size());
        Append(content, block.data(), count);
    }
    return content;
}

CPdfFile::CPdfFile(VObj::CBaseFile& file, const CPasswordSource& askForPassword)
    : path(file.GetFileName()), content(OpenContent(file)), limit(file.GetLength()) {
    bool isOpen = Read([&] { return TryToOpen(std::string()); });
    VObj::COptional<VObj::CUnicodeString> last;
    while (!isOpen) {
        VObj::COptional<VObj::CUnicodeString> next = askForPassword();
        if (!next || next == last) {
            VObj::GenerateCheck(VObj::ERR_IMAGE_PASSWORD_NEEDED, path);
        }
        isOpen = Read([&] { return TryToOpen(VObj::CUnicodeStringView(*next)); });
        last = std::move(next);
    }
    Read([&] { FindPages(); });
}

bool CPdfFile::TryToOpen(VObj::CUnicodeStringView candidate) {
    // Older files know only the bytes of a password, whatever letters somebody took them for.
    for (const std::string& bytes : QUtil::possible_repaired_encodings(VObj::ToUtf8(candidate))) {
        if (TryToOpen(bytes)) {
            return true;
        }
    }
    return false;
}

bool CPdfFile::TryToOpen(const std::string& candidate) {
    structure = std::make_unique<QPDF>();
    structure->setSuppressWarnings(true);
    const std::string name = "/proc/self/fd/" + std::to_string(content.Get());
    try {
        structure->processFile(name.c_str(), candidate.c_str());
    } catch (const QPDFExc& failure) {
        if (failure.getErrorCode() == qpdf_e_password) {
            return false;
        }
        throw;
    }
    password = candidate;
    return true;
}

void CPdfFile::FindPages() {
    CheckPageTree(structure->getRoot());
    pages = structure->getAllPages();
    if (pages.empty()) {
        VObj::GenerateCheck(VObj::ERR_IMAGE_NOT_READABLE, path);
    }
    isPartlyDamaged = !structure->getWarnings().empty();
    for (const QPDFObjectHandle& page : pages) {
        pageIndexes.try_emplace(page.getObjGen(), static_cast<int32_t>(pageIndexes.size()));
    }
}

QPDFObjectHandle CPdfFile::GetPage(int32_t index) const {
    VObj::Verify(index >= 0 && index < GetPageCount());
    return pages[static_cast<std::size_t>(index)];
}

int32_t CPdfFile::FindPage(const QPDFObjectHandle& page) const {
    const auto found = pageIndexes.find(page.getObjGen());
    return found != pageIndexes.end() ? found->second : -1;
}

}  // namespace PdfService
