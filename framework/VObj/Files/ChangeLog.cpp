/// Each record of the log is stored as
///
///     checksum  uint64  of the bytes that `size` counts
///     size      int64   of all that follows, in bytes
///     log       uint64  a random number, the same in all records of a log
///     number    int32   0, 1, 2, ...
///     state     COptional of {length int64, checksum uint64}
///     changes   CArray of {position int64, bytes CBytes}
///
/// Records are only added. What a killed writer left behind the last whole one is overwritten.

#include <VObj/Files/ChangeLog.h>

#include <cstring>

namespace VObj {

namespace {

struct CFrame {
    uint64_t checksum = 0;
    int64_t size = 0;
};

constexpr uint64_t FirstChecksum = 1;

/// Continues the checksum of bytes before, which must have been a multiple of 8.
uint64_t Checksum(std::span<const uint8_t> bytes, uint64_t sum = FirstChecksum) {
    const auto add = [&sum](const uint8_t* from, std::size_t count) {
        uint64_t word = 0;
        std::memcpy(&word, from, count);
        sum = (sum ^ word) * 0x9E3779B97F4A7C15;
        sum ^= sum >> 32;
    };
    const std::size_t rest = bytes.size() % sizeof(sum);
    const uint8_t* const end = bytes.data() + bytes.size() - rest;
    for (const uint8_t* next = bytes.data(); next != end; next += sizeof(sum)) {
        add(next, sizeof(sum));
    }
    if (rest > 0) {
        add(end, rest);
    }
    return sum;
}

bool BeginsWithWholeRecord(std::span<const uint8_t> bytes) {
    CFrame frame;
    if (bytes.size() < sizeof(frame)) {
        return false;
    }
    std::memcpy(&frame, bytes.data(), sizeof(frame));
    const auto rest = bytes.subspan(sizeof(frame));
    return frame.size >= 0 && frame.size <= std::ssize(rest) &&
           frame.checksum == Checksum(rest.first(static_cast<std::size_t>(frame.size)));
}

}  // namespace

CChangeLog::CState CChangeLog::CState::Of(CBaseFile& file) {
    CState state{file.GetLength(), FirstChecksum};
    CBytes buffer(65536);
    file.Seek(0);
    while (const std::size_t count = file.Read(buffer.data(), buffer.size())) {
        state.checksum = Checksum({buffer.data(), count}, state.checksum);
    }
    return state;
}

void CChangeLog::Open(CUnicodeStringView path, EOpen mode) {
    file.Open(path, mode);
    file.Unlock();
    nextNumber = 0;
    end = 0;
}

void CChangeLog::Begin(CUnicodeStringView path, const CFile& rightsOf) {
    if (!IsOpen()) {
        Open(path, EOpen::CreateNew);
    }
    file.CopyRightsOf(rightsOf);
    const CGuid random = CGuid::Create();
    std::memcpy(&id, random.bytes.data(), sizeof(id));
}

void CChangeLog::Close() {
    if (IsOpen()) {
        file.Close();
    }
}

CArray<CChangeLog::CRecord> CChangeLog::ReadNew() {
    CArray<CRecord> records;
    const int64_t length = file.GetLength();
    if (length <= end) {
        return records;
    }
    file.Seek(end);
    CMemoryFile memory(file.ReadToEnd<CBytes>(), file.GetFileName());
    CArchive archive(memory, CArchive::EDirection::Loading);
    while (BeginsWithWholeRecord(std::span(memory.Bytes()).subspan(static_cast<std::size_t>(archive.Position())))) {
        const int64_t start = archive.Position();
        archive.Seek(sizeof(CFrame), CArchive::EOrigin::Current);
        const auto log = archive.Load<uint64_t>();
        const auto number = archive.Load<int32_t>();
        auto record = archive.Load<CRecord>();
        if (number != nextNumber || (number == 0 ? !record.state.has_value() : log != id)) {
            break;
        }
        id = log;
        ++nextNumber;
        end += archive.Position() - start;
        records.push_back(std::move(record));
    }
    return records;
}

void CChangeLog::Append(CRecord& record) {
    CMemoryFile memory;
    CArchive archive(memory, CArchive::EDirection::Storing);
    archive.Seek(sizeof(CFrame));
    archive.Serialize(id, nextNumber, record);
    archive.Close();
    CBytes bytes = memory.Detach();
    const auto framed = std::span<const uint8_t>(bytes).subspan(sizeof(CFrame));
    const CFrame frame{Checksum(framed), std::ssize(framed)};
    std::memcpy(bytes.data(), &frame, sizeof(frame));

    CRollback cutting([this] { file.SetLength(end); });
    if (file.GetLength() > end) {
        file.SetLength(end);
    }
    file.Seek(end);
    file.Write(bytes.data(), bytes.size());
    cutting.Commit();
    end += std::ssize(bytes);
    ++nextNumber;
}

}  // namespace VObj
