#include <VObj/Setups/Setup.h>

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>

#include <algorithm>
#include <chrono>
#include <thread>

namespace VObj {

namespace {

struct CEscape {
    char meaning;
    char letter;
};
constexpr CEscape Escapes[] = {{'\n', 'n'}, {'\r', 'r'}, {'\\', '\\'}};

CString Escaped(std::string_view value) {
    CString result;
    for (const char next : value) {
        const auto* const escape = std::ranges::find(Escapes, next, &CEscape::meaning);
        result += escape == std::end(Escapes) ? CString{next} : CString{'\\', escape->letter};
    }
    return result;
}

/// A backslash that begins no escape stands for itself, since people write them so.
CString Unescaped(std::string_view text) {
    CString result;
    while (!text.empty()) {
        const auto* const escape = text.size() > 1 && text[0] == '\\'
                                       ? std::ranges::find(Escapes, text[1], &CEscape::letter)
                                       : std::end(Escapes);
        const bool isEscape = escape != std::end(Escapes);
        result += isEscape ? escape->meaning : text[0];
        text.remove_prefix(isEscape ? 2 : 1);
    }
    return result;
}

/// The part of the content that holds the key's value; null data without one.
std::string_view FindValue(std::string_view content, std::string_view key) {
    while (!content.empty()) {
        const std::string_view line = content.substr(0, content.find('\n'));
        if (line.starts_with(key)) {
            return line.substr(key.size());
        }
        content.remove_prefix(std::min(line.size() + 1, content.size()));
    }
    return {};
}

/// Others hold the file only as long as it takes to read or replace it.
template <class Step>
void WaitForFile(Step&& step) {
    using namespace std::chrono;
    for (const auto end = steady_clock::now() + seconds(10);;) {
        try {
            step();
            return;
        } catch (const CFileException& exception) {
            if (exception.Cause() != EFileCause::SharingViolation || steady_clock::now() > end) {
                throw;
            }
        }
        std::this_thread::sleep_for(milliseconds(1));
    }
}

}  // namespace

CUnicodeString GetSetupFileName() {
    return FileSystem::MergePath(FileSystem::GetApplicationDataPath(FileSystem::EApplicationData::Kept), u"Setups.txt");
}

CString CSetupBase::Key() const {
    return ToUtf8(section) + "\\" + ToUtf8(name) + "=";
}

std::optional<CUnicodeString> CSetupBase::GetString() const {
    const CUnicodeString path = GetSetupFileName();
    CString content;
    WaitForFile([&] {
        if (FileSystem::AccessFile(path)) {
            CFile file(path, EOpen::Read);
            content = file.ReadToEnd<CString>();
        }
    });
    std::string_view value = FindValue(content, Key());
    if (value.data() == nullptr) {
        return std::nullopt;
    }
    if (value.ends_with('\r')) {
        value.remove_suffix(1);  // from an editor that ends lines so
    }
    return FromUtf8(Unescaped(value));
}

void CSetupBase::SetString(CUnicodeStringView value) const {
    const CUnicodeString path = GetSetupFileName();
    const CString key = Key();
    const CString newValue = Escaped(ToUtf8(value));
    FileSystem::MakeDir(FileSystem::GetDrivePath(path));
    FileSystem::RemoveLeftovers(FileSystem::GetDrivePath(path));
    WaitForFile([&] {
        CFile(path, EOpen::UpdateOrCreate);  // there must be a file to hold while it is replaced
        CReplacedFile file(path);
        CString content = file.OldContent().ReadToEnd<CString>();
        const std::string_view oldValue = FindValue(content, key);
        if (oldValue.data() != nullptr) {
            if (oldValue == newValue) {
                return;
            }
            content.replace(static_cast<std::size_t>(oldValue.data() - content.data()), oldValue.size(), newValue);
        } else {
            content += (content.empty() || content.ends_with('\n') ? "" : "\n") + key + newValue + "\n";
        }
        file.Content().Write(content.data(), content.size());
        file.Commit();
    });
}

}  // namespace VObj
