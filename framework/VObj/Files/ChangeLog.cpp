/// Each record of the log is stored as
///
///     checksum  uint64  of the bytes that `size` counts
///     size      int64   of all that follows, in bytes
///     log       uint64  a random number, the same in all records of a log
///     number    int32   0, 1, 2, ...
///     state     COptional of {length int64, checksum uint64}
///     changes   CArray of {position int64, bytes CBytes}
///
/// The last changes may write a note behind the end of the content and cut it off again. Whoever knows nothing of notes
/// does just that.
///
/// Records are only added. What a killed writer left behind the last whole one, a record without its end, is
/// overwritten. Anything else there is damage.

#include <VObj/Files/ChangeLog.h>

#include <VObj/Files/Checksum.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/PatchedContent.h>
#include <VObj/Files/ReplacedFile.h>

#include <algorithm>
#include <cstring>

namespace VObj {

namespace {

struct CFrame {
    uint64_t checksum = 0;
    int64_t size = 0;
};

/// Whether the next record is cut off, as far as it tells.
bool BeginsWithTornRecord(std::span<const uint8_t> bytes) {
    CFrame frame;
    if (bytes.size() < sizeof(frame)) {
        return true;
    }
    std::memcpy(&frame, bytes.data(), sizeof(frame));
    return frame.size > std::ssize(bytes.subspan(sizeof(frame)));
}

bool BeginsWithWholeRecord(std::span<const uint8_t> bytes) {
    if (BeginsWithTornRecord(bytes)) {
        return false;
    }
    CFrame frame;
    std::memcpy(&frame, bytes.data(), sizeof(frame));
    return frame.size >= 0 &&
           frame.checksum == Checksum(bytes.subspan(sizeof(frame), static_cast<std::size_t>(frame.size)));
}

/// Whether the last record only seems to be cut off: all of it is there, but its size is wrong.
bool IsWholeButForItsSize(std::span<const uint8_t> bytes) {
    CFrame frame;
    if (bytes.size() <= sizeof(frame)) {
        return false;
    }
    std::memcpy(&frame, bytes.data(), sizeof(frame));
    return frame.checksum == Checksum(bytes.subspan(sizeof(frame)));
}

/// Looks for a whole record further on, by the log's id.
bool HasWholeRecordBehind(std::span<const uint8_t> bytes) {
    uint64_t id = 0;
    constexpr std::size_t idPlace = sizeof(CFrame);
    if (bytes.size() < idPlace + sizeof(id)) {
        return false;
    }
    const auto idBytes = bytes.subspan(idPlace, sizeof(id));
    for (auto next = bytes.begin() + idPlace + 1;; ++next) {
        next = std::search(next, bytes.end(), idBytes.begin(), idBytes.end());
        if (next == bytes.end()) {
            return false;
        }
        if (BeginsWithWholeRecord({next - idPlace, bytes.end()})) {
            return true;
        }
    }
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

void CChangeLog::CRecord::AddNote(std::span<const uint8_t> note, int64_t length) {
    constexpr int64_t blockSize = CPatchedContent::BlockSize;
    int64_t position = (length + blockSize - 1) / blockSize * blockSize;
    changes.push_back({position + std::ssize(note), {}});
    while (!note.empty()) {
        const auto part = note.first(std::min(note.size(), static_cast<std::size_t>(blockSize)));
        changes.push_back({position, {part.begin(), part.end()}});
        position += blockSize;
        note = note.subspan(part.size());
    }
    changes.push_back({length, {}});
}

CBytes CChangeLog::CRecord::FindNote() const {
    CBytes note;
    if (!changes.empty() && changes.back().bytes.empty()) {
        for (const CChange& change : changes) {
            if (change.position >= changes.back().position) {
                note.insert(note.end(), change.bytes.begin(), change.bytes.end());
            }
        }
    }
    return note;
}

void CChangeLog::Open(CUnicodeStringView path, EOpen mode) {
    file.Open(path, mode, EBelongs::ToFolder);
    file.Unlock();
    nextNumber = 0;
    end = 0;
    isDamaged = false;
    knownLength.reset();
}

bool CChangeLog::CanGoOn(EOpen mode) {
    if (!IsOpen()) {
        return true;
    }
    knownLength = file.FindLength();
    return knownLength && (mode == EOpen::Read || (file.IsWritable() && !isDamaged));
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
    const int64_t length = knownLength ? *knownLength : file.GetLength();
    knownLength.reset();
    if (isDamaged || length <= end) {
        return records;
    }
    file.Seek(end);
    CMemoryFile memory(file.ReadToEnd<CBytes>(), file.GetFileName());
    CArchive archive(memory, CArchive::EDirection::Loading);
    std::span<const uint8_t> rest = memory.Bytes();
    while (BeginsWithWholeRecord(rest)) {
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
        record.start = end;
        end += archive.Position() - start;
        rest = rest.subspan(static_cast<std::size_t>(archive.Position() - start));
        records.push_back(std::move(record));
    }
    isDamaged = !BeginsWithTornRecord(rest) || IsWholeButForItsSize(rest) || HasWholeRecordBehind(rest);
    return records;
}

void CChangeLog::Refuse(CArray<CRecord>& records, CArray<CRecord>::iterator first) {
    end = first->start;
    nextNumber -= static_cast<int32_t>(records.end() - first);
    isDamaged = true;
    records.erase(first, records.end());
}

/// The log becomes another file: whoever has it open may know records that nobody else can read any more, and must not
/// go on behind them.
void CChangeLog::ReplaceDamaged(const CBytes& newRecord, CUnicodeStringView keptPath) {
    const CUnicodeString path = file.GetFileName();
    FileSystem::Copy(path, keptPath, EBelongs::ToFolder);
    CReplacedFile whole(path, EBelongs::ToFolder);
    CBytes bytes(static_cast<std::size_t>(end));
    file.Seek(0);
    file.ReadExactly(bytes.data(), bytes.size());
    whole.Content().Write(bytes.data(), bytes.size());
    whole.Content().Write(newRecord.data(), newRecord.size());
    whole.Commit();
    file.Close();
    file.Open(path, EOpen::Update, EBelongs::ToFolder);
    file.Unlock();
    isDamaged = false;
}

void CChangeLog::Append(CRecord& record, CUnicodeStringView keptPath) {
    CMemoryFile memory;
    CArchive archive(memory, CArchive::EDirection::Storing);
    archive.Seek(sizeof(CFrame));
    archive.Serialize(id, nextNumber, record);
    archive.Close();
    CBytes bytes = memory.Detach();
    const auto framed = std::span<const uint8_t>(bytes).subspan(sizeof(CFrame));
    const CFrame frame{Checksum(framed), std::ssize(framed)};
    std::memcpy(bytes.data(), &frame, sizeof(frame));

    if (isDamaged) {
        ReplaceDamaged(bytes, keptPath);
    } else {
        CRollback cutting([this] { file.SetLength(end); });
        if (file.GetLength() > end) {
            file.SetLength(end);
        }
        file.Seek(end);
        file.Write(bytes.data(), bytes.size());
        cutting.Commit();
    }
    end += std::ssize(bytes);
    ++nextNumber;
}

}  // namespace VObj
