#pragma once

#include <VObj/Files/BaseFile.h>

#include <bit>
#include <concepts>

/// The file system in a file that office formats had before they were ZIP files. From its start:
///
///     512    head: signature, sizes, where the directory and the first 109 parts of the table are
///     512 n  sectors: those of the streams, one stream after the other, then the directory, which has 128 bytes for
///            each stream, then the table, which says for each sector which one follows it, then the list of the
///            table's other parts
namespace OcrExport {

/// The bytes of a record: numbers in little-endian order, as wide as their types, and texts as they are.
template <class... Fields>
std::string PackFields(const Fields&... fields) {
    std::string bytes;
    [[maybe_unused]] const auto add = [&](const auto& field) {
        using Field = std::remove_cvref_t<decltype(field)>;
        if constexpr (std::same_as<Field, double>) {
            bytes += PackFields(std::bit_cast<uint64_t>(field));
        } else if constexpr (std::integral<Field>) {
            auto rest = static_cast<uint64_t>(field);
            for (std::size_t i = 0; i < sizeof(Field); ++i, rest >>= 8) {
                bytes += static_cast<char>(rest & 0xFF);
            }
        } else {
            bytes += field;
        }
    };
    (add(fields), ...);
    return bytes;
}
/// The same of a text in 16-bit units.
inline std::string PackUnits(VObj::CUnicodeStringView text) {
    std::string bytes;
    for (const char16_t unit : text) {
        bytes += static_cast<char>(unit & 0xFF);
        bytes += static_cast<char>(unit >> 8);
    }
    return bytes;
}

/// Streams are written one after the other. Short ones are filled up with zeros, since the format has another place for
/// what is shorter than 4096 bytes.
class CCompoundFile {
public:
    explicit CCompoundFile(VObj::CBaseFile& target) : file(target) { Write(std::string(SectorSize, '\0')); }

    /// The names of later streams are longer.
    void BeginStream(VObj::CUnicodeStringView name) { streams.push_back({VObj::CUnicodeString(name), GetSector(), 0}); }
    void Write(std::string_view bytes) {
        file.Write(bytes.data(), bytes.size());
        length += bytes.size();
    }
    void EndStream() {
        constexpr std::size_t shortest = 4096;
        CStream& stream = streams.back();
        const std::size_t start = (stream.firstSector + 1) * SectorSize;
        if (length - start < shortest) {
            Write(std::string(shortest - (length - start), '\0'));
        }
        stream.length = length - start;
        FillSector('\0');
        AddChain(stream.firstSector);
    }

    void Finish() {
        const uint32_t directory = GetSector();
        Write(MakeDirectory());
        FillSector('\0');
        AddChain(directory);

        // The table has an entry for each of its own sectors, too.
        const auto firstOfTable = static_cast<uint32_t>(table.size());
        std::size_t tableSectors = 0;
        std::size_t listSectors = 0;
        while (tableSectors * EntriesPerSector < table.size() + tableSectors + listSectors) {
            ++tableSectors;
            listSectors = tableSectors > EntriesInHead
                              ? (tableSectors - EntriesInHead + EntriesPerSector - 2) / (EntriesPerSector - 1)
                              : 0;
        }
        table.insert(table.end(), tableSectors, OfTable);
        table.insert(table.end(), listSectors, OfList);
        for (const uint32_t next : table) {
            Write(PackFields(next));
        }
        FillSector('\xFF');

        const auto firstOfList = static_cast<uint32_t>(firstOfTable + tableSectors);
        std::string places;
        for (std::size_t i = 0; i < std::max(tableSectors, EntriesInHead); ++i) {
            places += PackFields(i < tableSectors ? static_cast<uint32_t>(firstOfTable + i) : Free);
        }
        for (std::size_t i = 0; i < listSectors; ++i) {
            constexpr std::size_t bytes = SectorSize - 4;
            Write(places.substr(4 * EntriesInHead + i * bytes, bytes));
            const std::size_t missing = (SectorSize - length % SectorSize) % SectorSize;
            Write(std::string(missing - 4, '\xFF'));
            Write(PackFields(i + 1 < listSectors ? static_cast<uint32_t>(firstOfList + i + 1) : EndOfChain));
        }
        file.Seek(0);
        file.Write(MakeHead(directory, tableSectors, firstOfList, listSectors, places).data(), SectorSize);
        file.Seek(static_cast<int64_t>(length));
    }

private:
    struct CStream {
        VObj::CUnicodeString name;
        uint32_t firstSector = 0;
        uint64_t length = 0;
    };

    static constexpr std::size_t SectorSize = 512;
    static constexpr std::size_t EntriesPerSector = SectorSize / 4;
    static constexpr std::size_t EntriesInHead = 109;
    static constexpr uint32_t Free = 0xFFFFFFFF;
    static constexpr uint32_t EndOfChain = 0xFFFFFFFE;
    static constexpr uint32_t OfTable = 0xFFFFFFFD;
    static constexpr uint32_t OfList = 0xFFFFFFFC;

    VObj::CBaseFile& file;
    std::size_t length = 0;
    VObj::CArray<CStream> streams;
    /// For each sector the one behind it.
    VObj::CArray<uint32_t> table;

    /// That which begins here.
    uint32_t GetSector() const { return static_cast<uint32_t>(length / SectorSize - 1); }
    void FillSector(char filling) { Write(std::string((SectorSize - length % SectorSize) % SectorSize, filling)); }
    /// Up to here.
    void AddChain(uint32_t firstSector) {
        for (uint32_t next = firstSector + 1; next < GetSector(); ++next) {
            table.push_back(next);
        }
        table.push_back(EndOfChain);
    }

    std::string MakeDirectory() const {
        constexpr uint8_t root = 5;
        constexpr uint8_t stream = 2;
        std::string directory = MakeEntry(u"Root Entry", root, Free, 1, EndOfChain, 0);
        for (std::size_t i = 0; i < streams.size(); ++i) {
            const uint32_t next = i + 1 < streams.size() ? static_cast<uint32_t>(i + 2) : Free;
            directory += MakeEntry(streams[i].name, stream, next, Free, streams[i].firstSector, streams[i].length);
        }
        while (directory.size() % SectorSize != 0) {
            directory += MakeEntry(u"", 0, Free, Free, 0, 0);
        }
        return directory;
    }
    static std::string MakeEntry(VObj::CUnicodeStringView name, uint8_t type, uint32_t next, uint32_t child,
                                 uint32_t firstSector, uint64_t length) {
        constexpr std::size_t nameBytes = 64;
        constexpr uint8_t black = 1;
        std::string units = PackUnits(name);
        const auto used = static_cast<uint16_t>(name.empty() ? 0 : units.size() + 2);
        units.resize(nameBytes);
        return PackFields(units, used, type, black, Free, next, child, std::string(36, '\0'), firstSector, length);
    }
    static std::string MakeHead(uint32_t directory, std::size_t tableSectors, uint32_t firstOfList,
                                std::size_t listSectors, std::string_view places) {
        constexpr std::string_view signature = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";
        constexpr uint16_t version[] = {0x3E, 3};
        constexpr uint16_t byteOrder = 0xFFFE;
        constexpr uint16_t sectorBits = 9;
        constexpr uint16_t shortSectorBits = 6;
        constexpr uint32_t longest = 4096;  // of what stands elsewhere, which is nothing
        return PackFields(signature, std::string(16, '\0'), version[0], version[1], byteOrder, sectorBits,
                          shortSectorBits, std::string(10, '\0'), static_cast<uint32_t>(tableSectors), directory,
                          uint32_t{0}, longest, EndOfChain, uint32_t{0}, listSectors > 0 ? firstOfList : EndOfChain,
                          static_cast<uint32_t>(listSectors), places.substr(0, 4 * EntriesInHead));
    }
};

}  // namespace OcrExport
