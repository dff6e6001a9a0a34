#include "Recognition/Texts/LetterNetworks.h"

#include <VObj/Files/FileSystem.h>

#include <zlib.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <list>
#include <span>

// A model's file, whose numbers are little-endian:
//
//     int32     how many kinds of parts there are
//     int64[]   where the part of each kind begins, or -1
//     parts     in the order of their kinds, each as long as there is room before the next one
//
// A network of our own, "Kavari.Letters/eng" for the model "eng.traineddata" (tools/letters/train.py writes it):
//
//     uint32    the CRC-32 of the network that it replaces, and of no other
//     model     only with the parts that take the place of others: the network, its letters and their codes
//
// "Kavari.Letters/marks" and "Kavari.Letters/signs" are whole models, which replace none. "Kavari.Letters/looks" is no
// model, see LookLayers.cpp.
//
// Where a network only knows more letters than the model's own, the kinds of its parts are higher by 32, and each says
// what makes it of the model's part, from begin to end:
//
//     uint32    how many bytes of the model's part stay
//     uint32    how many behind them are left out
//     uint32    how many come in their place
//     uint8[]   these

namespace Recognition {

namespace {

constexpr const char* WholeModels[] = {"marks", "signs"};

std::vector<char> ReadFile(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    std::vector<char> content(file ? static_cast<std::size_t>(file.tellg()) : 0);
    file.seekg(0).read(content.data(), static_cast<std::streamsize>(content.size()));
    return file ? std::move(content) : std::vector<char>();
}

template <class T>
T ReadNumber(std::span<const char> content, std::size_t position) {
    T number{};
    if (position + sizeof(T) <= content.size()) {
        std::memcpy(&number, content.data() + position, sizeof(T));
    }
    return number;
}

using CPart = std::span<const char>;

/// By kind; those that a model doesn't have are empty. Of a damaged one, only parts that lie within it.
std::vector<CPart> GetParts(CPart model) {
    constexpr std::size_t head = sizeof(int32_t);
    const std::size_t most = model.size() < head ? 0 : (model.size() - head) / sizeof(int64_t);
    std::vector<CPart> parts(std::min<std::size_t>(ReadNumber<uint32_t>(model, 0), most));
    std::size_t end = model.size();
    for (std::size_t kind = parts.size(); kind-- > 0;) {
        const auto begin = ReadNumber<int64_t>(model, head + kind * sizeof(int64_t));
        if (begin > 0 && static_cast<std::size_t>(begin) <= end) {
            parts[kind] = model.subspan(static_cast<std::size_t>(begin), end - static_cast<std::size_t>(begin));
            end = static_cast<std::size_t>(begin);
        }
    }
    return parts;
}

template <class T>
void Append(std::vector<char>& content, T number) {
    const char* const bytes = reinterpret_cast<const char*>(&number);
    content.insert(content.end(), bytes, bytes + sizeof number);
}

std::vector<char> Join(const std::vector<CPart>& parts) {
    std::vector<char> model;
    Append(model, static_cast<int32_t>(parts.size()));
    std::size_t place = sizeof(int32_t) + parts.size() * sizeof(int64_t);
    for (const CPart part : parts) {
        Append(model, part.empty() ? int64_t(-1) : static_cast<int64_t>(place));
        place += part.size();
    }
    for (const CPart part : parts) {
        model.insert(model.end(), part.begin(), part.end());
    }
    return model;
}

/// Empty if the changes don't fit.
std::vector<char> Change(CPart part, CPart changes) {
    constexpr std::size_t head = 3 * sizeof(uint32_t);
    std::vector<char> changed;
    while (!changes.empty()) {
        const std::size_t kept = ReadNumber<uint32_t>(changes, 0);
        const std::size_t leftOut = ReadNumber<uint32_t>(changes, sizeof(uint32_t));
        const std::size_t own = ReadNumber<uint32_t>(changes, 2 * sizeof(uint32_t));
        if (changes.size() < head + own || part.size() < kept + leftOut) {
            return {};
        }
        changed.insert(changed.end(), part.begin(), part.begin() + static_cast<std::ptrdiff_t>(kept));
        part = part.subspan(kept + leftOut);
        changes = changes.subspan(head);
        changed.insert(changed.end(), changes.begin(), changes.begin() + static_cast<std::ptrdiff_t>(own));
        changes = changes.subspan(own);
    }
    return changed;
}

/// The model with the parts of our own network, if that was made for it.
std::vector<char> ReplaceNetwork(std::vector<char> model, CPart own) {
    constexpr std::size_t network = 17;
    constexpr std::size_t head = sizeof(uint32_t);
    std::vector<CPart> parts = GetParts(model);
    if (parts.size() <= network || own.size() <= head ||
        ReadNumber<uint32_t>(own, 0) !=
            crc32(0, reinterpret_cast<const Bytef*>(parts[network].data()), static_cast<uInt>(parts[network].size()))) {
        return model;
    }
    constexpr std::size_t changes = 32;
    const std::vector<CPart> ownParts = GetParts(own.subspan(head));
    std::list<std::vector<char>> changed;
    for (std::size_t kind = 0; kind < ownParts.size(); ++kind) {
        const std::size_t place = kind % changes;
        if (ownParts[kind].empty() || place >= parts.size()) {
            continue;
        }
        parts[place] = kind < changes ? ownParts[kind] : changed.emplace_back(Change(parts[place], ownParts[kind]));
        if (parts[place].empty()) {
            return model;
        }
    }
    return Join(parts);
}

/// Beside this module: hosts may lie elsewhere.
std::filesystem::path GetFolder() {
    return VObj::FileSystem::GetDrivePath(
               VObj::FileSystem::GetModuleFileName(reinterpret_cast<const void*>(&ReadModel))) +
           u"Kavari.Letters";
}

}  // namespace

bool HasNetworksForSigns() {
    static const bool has =
        std::ranges::all_of(WholeModels, [](const char* name) { return std::filesystem::exists(GetFolder() / name); });
    return has;
}

std::vector<char> ReadNetwork(const char* name) {
    return ReadFile(GetFolder() / name);
}

bool ReadModel(const char* path, std::vector<char>* content) noexcept {
    try {
        const std::filesystem::path file = path;
        std::vector<char> own = ReadFile(GetFolder() / file.stem());
        const bool isWhole = std::ranges::find(WholeModels, file.stem()) != std::end(WholeModels);
        *content = isWhole ? std::move(own) : ReplaceNetwork(ReadFile(file), own);
        return !content->empty();
    } catch (const std::exception&) {
        return false;
    }
}

}  // namespace Recognition
