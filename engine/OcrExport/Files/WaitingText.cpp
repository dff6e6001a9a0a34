#include "OcrExport/Files/WaitingText.h"

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FileSystem.h>

namespace OcrExport {

CWaitingText::CWaitingText(const VObj::CBaseFile& target)
    : path(VObj::TempFile::NewInDir(
          VObj::FileSystem::GetDrivePath(VObj::FileSystem::CanonicalizePath(target.GetFileName())), {}, u"part")),
      file(path, VObj::EOpen::Update) {}

CWaitingText::~CWaitingText() {
    VObj::WarnAndContinue([&] {
        file.Close();
        VObj::TempFile::Delete(path);
    });
}

void CWaitingText::Read(const std::function<void(std::string_view)>& take) {
    constexpr std::size_t usualPiece = 1 << 20;
    file.Seek(0);
    std::string piece;
    for (bool isAtEnd = false; !isAtEnd;) {
        const std::size_t rest = piece.size();
        piece.resize(rest + usualPiece);
        const std::size_t read = file.Read(piece.data() + rest, usualPiece);
        isAtEnd = read < usualPiece;
        piece.resize(rest + read);
        const std::size_t lineEnd = piece.rfind('\n');
        const std::size_t length = isAtEnd ? piece.size() : lineEnd != piece.npos ? lineEnd + 1 : 0;
        take(std::string_view(piece).substr(0, length));
        piece.erase(0, length);
    }
}

}  // namespace OcrExport
