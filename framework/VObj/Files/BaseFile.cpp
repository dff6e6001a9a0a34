#include <VObj/Files/BaseFile.h>

#include <VObj/Errors/Exceptions.h>

namespace VObj {

CBaseFile::~CBaseFile() = default;

void CBaseFile::ReadExactly(void* buffer, std::size_t count) {
    if (Read(buffer, count) != count) {
        throw CFileException(EFileCause::EndOfFile, 0, GetFileName());
    }
}

void CopyRest(CBaseFile& from, CBaseFile& to) {
    std::vector<char> buffer(65536);
    while (const std::size_t count = from.Read(buffer.data(), buffer.size())) {
        to.Write(buffer.data(), count);
    }
}

}  // namespace VObj
