#include "Recognition/Texts/LetterNetworks.h"

#include <VObj/Files/FileSystem.h>

#include <zlib.h>

#include <cstdint>
#include <cstring>
#include <filesystem>
#include <fstream>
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
//     network   as long as that one

namespace Recognition {

namespace {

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

/// Where a model has its network; empty if it has none.
std::span<char> FindNetwork(std::span<char> model) {
    constexpr int32_t network = 17;
    const auto kinds = ReadNumber<int32_t>(model, 0);
    const auto getBegin = [&](int32_t kind) {
        return ReadNumber<int64_t>(model, sizeof(int32_t) + static_cast<std::size_t>(kind) * sizeof(int64_t));
    };
    const auto size = static_cast<int64_t>(model.size());
    const int64_t begin = network < kinds ? getBegin(network) : -1;
    int32_t next = network + 1;
    while (next < kinds && getBegin(next) < 0) {  // ends with the file, however many kinds a damaged one claims
        ++next;
    }
    const int64_t end = next < kinds ? getBegin(next) : size;
    const bool isThere = begin > 0 && begin < end && end <= size;
    return isThere ? model.subspan(static_cast<std::size_t>(begin), static_cast<std::size_t>(end - begin))
                   : std::span<char>();
}

void ReplaceNetwork(std::span<char> network, std::span<const char> own) {
    constexpr std::size_t head = sizeof(uint32_t);
    if (!network.empty() && own.size() == head + network.size() &&
        ReadNumber<uint32_t>(own, 0) ==
            crc32(0, reinterpret_cast<const Bytef*>(network.data()), static_cast<uInt>(network.size()))) {
        std::memcpy(network.data(), own.data() + head, network.size());
    }
}

}  // namespace

bool ReadModel(const char* path, std::vector<char>* content) noexcept {
    try {
        const std::filesystem::path file = path;
        *content = ReadFile(file);
        const std::filesystem::path folder(VObj::FileSystem::GetBinariesDir() + u"/Kavari.Letters");
        ReplaceNetwork(FindNetwork(*content), ReadFile(folder / file.stem()));
        return !content->empty();
    } catch (const std::exception&) {
        return false;
    }
}

}  // namespace Recognition
