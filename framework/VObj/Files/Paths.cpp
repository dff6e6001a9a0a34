/// Paths as text.

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>

#include <algorithm>
#include <filesystem>

namespace VObj::FileSystem {

namespace {

constexpr CUnicodeStringView Separators = u"/\\";

CUnicodeString WithSlashes(CUnicodeStringView path) {
    CUnicodeString result(path);
    std::ranges::replace(result, u'\\', u'/');
    return result;
}

std::size_t NameStart(CUnicodeStringView path) {
    return path.find_last_of(Separators) + 1;  // 0 without a folder
}

/// A point at the start of a name belongs to the name.
std::size_t ExtStart(CUnicodeStringView path) {
    const std::size_t point = path.rfind(u'.');
    return point != CUnicodeStringView::npos && point > NameStart(path) ? point : path.size();
}

}  // namespace

CUnicodeString GetDrivePath(CUnicodeStringView path) {
    return WithSlashes(path.substr(0, NameStart(path)));
}

CUnicodeString GetNameExt(CUnicodeStringView path) {
    return CUnicodeString(path.substr(NameStart(path)));
}

CUnicodeString GetName(CUnicodeStringView path) {
    return GetNameExt(path.substr(0, ExtStart(path)));
}

CUnicodeString GetExt(CUnicodeStringView path) {
    return CUnicodeString(path.substr(ExtStart(path)));
}

CUnicodeString ReplaceExt(CUnicodeStringView path, CUnicodeStringView extension) {
    CUnicodeString result = WithSlashes(path.substr(0, ExtStart(path)));
    if (!extension.empty() && extension.front() != u'.') {
        result += u'.';
    }
    return result.append(extension);
}

CUnicodeString MergePath(CUnicodeStringView folder, CUnicodeStringView path) {
    if (folder.empty() || path.find_first_of(Separators) == 0) {
        return WithSlashes(path);
    }
    CUnicodeString result = WithSlashes(folder);
    if (!path.empty() && result.back() != u'/') {
        result += u'/';
    }
    return result + WithSlashes(path);
}

CUnicodeString CanonicalizePath(CUnicodeStringView path) {
    if (path.empty()) {
        return {};
    }
    std::error_code error;
    std::filesystem::path result = std::filesystem::absolute(SystemCalls::NativePath(path), error).lexically_normal();
    if (error) {
        SystemCalls::Raise(error.value(), path);
    }
    if (!result.has_relative_path()) {
        return u"/";  // also of "//"
    }
    if (!result.has_filename()) {
        result = result.parent_path();
    }
    return SystemCalls::FromNativePath(result.native());
}

bool IsPlainName(CUnicodeStringView name) {
    const auto isForbidden = [](char16_t c) { return c < u' ' || c == 0x7F || Separators.find(c) != Separators.npos; };
    return !name.empty() && name != u"." && name != u".." && std::ranges::none_of(name, isForbidden);
}

bool IsUNCRootPath(CUnicodeStringView path) {
    return path.size() > 2 && path.find_first_not_of(Separators) == 2;
}

}  // namespace VObj::FileSystem
