#include <VObj/Files/BaseFile.h>

#include <VObj/Errors/Exceptions.h>

namespace VObj {

CBaseFile::~CBaseFile() = default;

void CBaseFile::ReadExactly(void* buffer, std::size_t count) {
    if (Read(buffer, count) != count) {
        throw CFileException(EFileCause::EndOfFile, 0, GetFileName());
    }
}

}  // namespace VObj
