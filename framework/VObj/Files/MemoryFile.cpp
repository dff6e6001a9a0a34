#include <VObj/Files/MemoryFile.h>

#include <VObj/Errors/Exceptions.h>

#include <algorithm>

namespace VObj {

void CMemoryFile::Seek(int64_t newPosition) {
    Verify(newPosition >= 0);
    position = newPosition;
}

void CMemoryFile::SetLength(int64_t length) {
    Verify(length >= 0);
    bytes.resize(static_cast<std::size_t>(length));
}

std::size_t CMemoryFile::Read(void* buffer, std::size_t count) {
    const std::size_t start = std::min(static_cast<std::size_t>(position), bytes.size());
    const std::size_t taken = std::min(count, bytes.size() - start);
    std::copy_n(bytes.data() + start, taken, static_cast<uint8_t*>(buffer));
    position += static_cast<int64_t>(taken);
    return taken;
}

void CMemoryFile::Write(const void* source, std::size_t count) {
    const auto start = static_cast<std::size_t>(position);
    if (start > bytes.size()) {
        bytes.resize(start);
    }
    const auto* const first = static_cast<const uint8_t*>(source);
    const std::size_t replaced = std::min(count, bytes.size() - start);
    std::copy_n(first, replaced, bytes.data() + start);
    bytes.insert(bytes.end(), first + replaced, first + count);
    position += static_cast<int64_t>(count);
}

void CMemoryFile::Attach(CBytes content) noexcept {
    bytes = std::move(content);
    position = 0;
}

CBytes CMemoryFile::Detach() noexcept {
    position = 0;
    return std::exchange(bytes, {});
}

}  // namespace VObj
