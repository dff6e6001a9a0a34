#include "Foundation/Core/TextFiles.h"

#include <VObj/Errors/Exceptions.h>

#include <algorithm>

namespace Ravik {

namespace {

struct CByteOrderMark {
    std::string_view bytes;
    uint32_t codePage;
};

constexpr CByteOrderMark Marks[] = {{"\xFF\xFE", 1200}, {"\xFE\xFF", 1201}, {"\xEF\xBB\xBF", 65001}};

}  // namespace

std::optional<VObj::CUnicodeString> ReadTextFile(VObj::CBaseFile& file, uint32_t codePage) {
    file.Seek(0);
    return DecodeText(file.ReadToEnd<VObj::CString>(), codePage);
}

std::optional<VObj::CUnicodeString> DecodeText(std::string_view bytes, uint32_t codePage) {
    const auto* const mark =
        std::ranges::find_if(Marks, [bytes](const CByteOrderMark& any) { return bytes.starts_with(any.bytes); });
    if (mark != std::end(Marks)) {
        codePage = mark->codePage;
        bytes.remove_prefix(mark->bytes.size());
    }
    std::optional<VObj::CUnicodeString> text = VObj::FromCodePage(bytes, codePage);
    if (text) {
        std::ranges::replace(*text, u'\0', u' ');
    }
    return text;
}

void WriteTextFile(VObj::CBaseFile& file, VObj::CUnicodeStringView text, uint32_t codePage) {
    const std::optional<VObj::CString> bytes = VObj::ToCodePage(text, codePage);
    VObj::Verify(bytes.has_value());
    const auto* const mark = std::ranges::find(Marks, codePage, &CByteOrderMark::codePage);
    if (file.GetPosition() == 0 && mark != std::end(Marks)) {
        file.Write(mark->bytes.data(), mark->bytes.size());
    }
    file.Write(bytes->data(), bytes->size());
}

void CopyFileContent(VObj::CBaseFile& source, VObj::CBaseFile& destination) {
    source.Seek(0);
    destination.Seek(0);
    VObj::CopyRest(source, destination);
    destination.SetLength(destination.GetPosition());
}

}  // namespace Ravik
