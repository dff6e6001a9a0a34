/// The header file holds a version, 0, and the stream table (MultiFileFileHeader.cpp). A later version will be
/// followed by its complement, as int32, so that no damage passes for one. The data file holds the regions of
/// the table's entries, one after the other, each with its stream at the start. It is never shortened, and what
/// lies behind a stream means nothing.
///
/// A stream is always written to a free region, and the one it leaves stays as it is until the header file is at rest,
/// and is overwritten then. So whichever of its states the header file returns to after a failure, the data file still
/// has the streams. Only a loss of power can cost some, of those written since the rest, and then the header file
/// returns to the state before the first of them. That is found out by the note that each commit of the table has:
///
///     machine  uint64, VObj::SystemCalls::GetMachine
///     start    uint64, WhileRunning
///     written  CArray of {offset int64, length int64, checksum uint64}, the streams that came with it

#include "Foundation/Serialization/MultiFileFile.h"

#include "Foundation/Damage.h"

#include <VObj/Files/Checksum.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>
#include <Zlib/ZlibFile.h>

#include <sys/stat.h>

#include <algorithm>
#include <atomic>

namespace Kavari {

using VObj::CArchive;
using VObj::EOpen;
using VObj::Verify;

namespace {

constexpr int64_t TableStart = 1;
constexpr int64_t SmallestRegion = 512;
constexpr std::size_t ExpandedStep = 1 << 20;
/// When streams have left so much space, the header file is brought to rest to have it back.
constexpr int64_t LargestSizeLeft = 16 << 20;

/// A version that is not 0 and has no complement is a damaged 0.
void ReadVersion(CArchive& archive) {
    const int32_t version = archive.ReadSmallValue();
    constexpr int64_t complementSize = sizeof(int32_t);
    if (version != 0 && archive.Remaining() >= complementSize && archive.Load<int32_t>() == ~version) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE_VERSION, archive.Name());
    }
    archive.Seek(TableStart);
}

/// Room for a stream that may grow by a fifth.
int64_t GrowthSize(int64_t size) {
    return (size + 2 * size / 10 + SmallestRegion - 1) / SmallestRegion * SmallestRegion;
}

VObj::CBytes Compress(std::span<const uint8_t> bytes) {
    VObj::CMemoryFile compressed;
    Zlib::CZlibFile file(compressed, Zlib::EDirection::Writing);
    file.Write(bytes.data(), bytes.size());
    file.Finish();
    return compressed.Detach();
}

VObj::CBytes Expand(VObj::CBytes bytes, const VObj::CUnicodeString& name) {
    VObj::CMemoryFile compressed(std::move(bytes), name);
    Zlib::CZlibFile file(compressed, Zlib::EDirection::Reading);
    VObj::CBytes expanded;
    std::size_t length = 0;
    do {
        expanded.resize(length + ExpandedStep);
        length += file.Read(expanded.data() + length, ExpandedStep);
    } while (length == expanded.size());
    expanded.resize(length);
    return expanded;
}

/// Stays the same as long as the system runs, but is another one for each copy of the data file: a copy that was made
/// while others used the container may lack what the header file's copy relies on. 0 when nobody can tell.
uint64_t WhileRunning(const VObj::CUnicodeString& dataPath) {
    struct stat status {};
    const uint64_t start = VObj::SystemCalls::GetSystemStart();
    const bool isKnown = start != 0 && stat(VObj::SystemCalls::NativePath(dataPath).c_str(), &status) == 0;
    return isKnown ? start + status.st_ino : 0;
}

/// Each takes up to three of the 1024 descriptors that a process has as a rule, and a document three for itself.
constexpr int MostPlaces = 96;
constinit std::atomic<int> takenPlaces = 0;

}  // namespace

bool CMultiFileFile::CPlace::Take() noexcept {
    if (!isTaken) {
        isTaken = takenPlaces.fetch_add(1) < MostPlaces;
        takenPlaces -= isTaken ? 0 : 1;
    }
    return isTaken;
}

void CMultiFileFile::CPlace::Leave() noexcept {
    takenPlaces -= std::exchange(isTaken, false) ? 1 : 0;
}

CMultiFileFile::~CMultiFileFile() {
    VObj::WarnAndContinue([this] {
        Close();
        Rest();
    });
}

void CMultiFileFile::Open(VObj::CUnicodeStringView headerPath, VObj::CUnicodeStringView dataPath, EOpen mode,
                          VeskTools::CBusyFileAccessSettings settings) {
    Verify(!IsOpen() && (mode == EOpen::Read || mode == EOpen::Update || mode == EOpen::UpdateOrCreate));
    if (!header || header->GetFileName() != headerPath) {
        header.emplace(
            headerPath, [this] { FlushData(); }, [this](const VObj::CBytes& note) { return ReadNote(note); });
        tableIdentity.reset();
    }
    while (!TakeFiles(dataPath, mode, settings)) {
    }
    VObj::CRollback unlocking([this] { Unlock(); });
    if (mode != EOpen::UpdateOrCreate) {
        LoadTable(mode);
    } else if (!ReadUnlessDamaged([&] { LoadTable(mode); })) {
        StartAnew();
    }
    if (mode != EOpen::Read) {
        header->Commit();  // ends a damaged log
        StoreRecovered();
        if (table.GetSizeLeft() > LargestSizeLeft) {
            VObj::WarnAndContinue([this] { ReclaimSpace(); });
        }
        RemoveLostStreams();
    }
    unlocking.Commit();
    isOpen = true;
    isWritable = mode != EOpen::Read;
}

/// Whoever has the header file has both. The data file's lock is only a place in front of it: those who must wait stand
/// there, and nobody who comes later goes first. False when the data file was replaced before the header file could be
/// had.
bool CMultiFileFile::TakeFiles(VObj::CUnicodeStringView dataPath, EOpen mode,
                               VeskTools::CBusyFileAccessSettings& settings) {
    if (mode == EOpen::Read && TryToPass(dataPath)) {
        return true;
    }
    VeskTools::AccessBusyFile(settings, [&] { StandInFront(dataPath, mode); });
    const VObj::CRollback leaving([this] { data.Unlock(); });
    VeskTools::AccessBusyFile(settings, [&] { header->Lock(mode); });
    if (data.IsInPlace()) {
        return true;
    }
    header->Unlock();
    return false;
}

/// For a reader who finds no writer, neither in front nor inside. If such readers kept the place until they are in, a
/// writer would hardly ever find it free.
bool CMultiFileFile::TryToPass(VObj::CUnicodeStringView dataPath) {
    if (!data.IsOpen() || data.GetFileName() != dataPath || !data.CanBeLocked(EOpen::Read) ||
        !VObj::Swallow<VObj::CFileException>([this] { header->Lock(EOpen::Read); })) {
        return false;
    }
    if (!data.IsInPlace()) {
        header->Unlock();
        return false;
    }
    return true;
}

void CMultiFileFile::StandInFront(VObj::CUnicodeStringView path, EOpen mode) {
    if (data.IsOpen() && data.GetFileName() == path && data.TryLockAgain(mode)) {
        return;
    }
    if (data.IsOpen()) {
        data.Close();
    }
    dataLength = 0;
    data.Open(path, mode, VObj::EBelongs::ToFolder);
}

void CMultiFileFile::LoadTable(EOpen mode) {
    const bool isKnown = tableIdentity == header->Identity();
    if (isKnown && header->IsAtRest()) {
        return;  // nobody has committed anything since
    }
    tableIdentity.reset();
    if (!isKnown) {
        table.Reset();
    }
    if (header->GetLength() == 0 && data.GetLength() == 0) {
        if (mode == EOpen::UpdateOrCreate) {
            SaveTable();
        }
        return;  // whoever made the files has stored nothing yet
    }
    CArchive archive(*header, CArchive::EDirection::Loading);
    ReadVersion(archive);
    try {
        table.Serialize(archive);
    } catch (const VObj::CCheckException&) {
        RecoverTable(archive);
    }
    if (!isKnown && header->IsAtRest()) {
        table.ReuseRegions();
    }
    tableIdentity = header->Identity();
}

void CMultiFileFile::RecoverTable(CArchive& archive) {
    archive.Seek(TableStart);
    archive.Check(table.Recover(archive, data.GetLength()));
    VObj::Warning(VObj::CCheckException(VObj::ERR_BAD_ARCHIVE, header->GetFileName(), {}, {}));
}

/// A table that was recovered is all changes, until somebody who may write opens the container.
void CMultiFileFile::StoreRecovered() {
    if (table.IsChanged()) {
        KeepCopyAsDamaged(*header);
        KeepCopyAsDamaged(data);
        StoreWholeTable();
    }
}

/// In place of a damaged one. Nobody must go on with what he knows of that.
void CMultiFileFile::StoreWholeTable() {
    header->SetLength(0);
    SaveTable();
    header->BringToRest();
}

/// A failure leaves the table ahead of the file, and then it is read anew.
void CMultiFileFile::SaveTable() {
    tableIdentity.reset();
    header->Seek(0);
    CArchive archive(*header, CArchive::EDirection::Storing);
    archive.SerializeVersion(0);
    table.Serialize(archive);
    archive.Close();
    header->Commit(NoteWritten());
    tableIdentity = header->Identity();
}

VObj::CBytes CMultiFileFile::NoteWritten() const {
    VObj::CMemoryFile note;
    if (!written.empty()) {
        CArchive archive(note, CArchive::EDirection::Storing);
        archive.Store(VObj::SystemCalls::GetMachine());
        archive.Store(WhileRunning(data.GetFileName()));
        archive.Store(written);
        archive.Close();
    }
    return note.Detach();
}

/// Tells whether the data file has what was written for a commit. While the system runs, nothing gets lost. What
/// another machine writes on a network share may only be late.
VObj::CLoggedFile::ENote CMultiFileFile::ReadNote(const VObj::CBytes& note) {
    using ENote = VObj::CLoggedFile::ENote;
    VObj::CMemoryFile memory(note, header->GetFileName());
    CArchive archive(memory, CArchive::EDirection::Loading);
    const auto machine = archive.Load<uint64_t>();
    const auto start = archive.Load<uint64_t>();
    if (machine != VObj::SystemCalls::GetMachine() || (start != 0 && start == WhileRunning(data.GetFileName()))) {
        return ENote::Recent;
    }
    VObj::CFile opened;
    if (!data.IsOpen()) {
        opened.Open(data.GetFileName(), EOpen::Read, VObj::EBelongs::ToFolder);
    }
    VObj::CFile& file = data.IsOpen() ? data : opened;
    const auto streams = archive.Load<VObj::CArray<CWritten>>();
    const bool isWhole = std::ranges::all_of(streams, [&](const CWritten& stream) { return stream.IsIn(file); });
    return isWhole ? ENote::Whole : ENote::Lost;
}

bool CMultiFileFile::CWritten::IsIn(VObj::CFile& file) const {
    if (offset < 0 || length < 0 || offset > file.GetLength() - length) {
        return false;
    }
    VObj::CBytes bytes(static_cast<std::size_t>(length));
    file.Seek(offset);
    // What a bad disk can't read is there. It only fails whoever asks for it.
    return !VObj::Swallow<VObj::CFileException>([&] { file.ReadExactly(bytes.data(), bytes.size()); }) ||
           VObj::Checksum(bytes) == checksum;
}

/// Keeps the two files beside an empty container that takes their place.
void CMultiFileFile::StartAnew() {
    KeepCopyAsDamaged(*header);
    const VObj::CUnicodeString dataPath = data.GetFileName();
    data.Close();
    dataLength = 0;
    KeepAsDamaged(dataPath, [&](const auto& path) { return VObj::SystemCalls::RenameNew(dataPath, path); });
    data.OpenUnnamed(dataPath, VObj::EBelongs::ToFolder);
    VObj::CRollback deletingNew([this] { data.Delete(); });
    data.TakeName(dataPath, true);  // others may have made one to wait at
    deletingNew.Commit();
    data.Unlock();

    table.Reset();
    StoreWholeTable();
}

/// Once no failure can bring back the streams that were left, their bytes go: somebody may have removed them to keep
/// them from others. The table says so beforehand, or everybody who reads it anew would do it again.
void CMultiFileFile::ReclaimSpace() {
    const auto left = table.TakeLeftStreams();
    if (table.IsChanged()) {
        SaveTable();
    }
    header->BringToRest();
    for (const auto& [offset, length] : left) {
        Overwrite(offset, length);
    }
    table.ReuseRegions();
}

void CMultiFileFile::Overwrite(int64_t offset, int64_t length) {
    const VObj::CBytes nothing(static_cast<std::size_t>(std::clamp<int64_t>(data.GetLength() - offset, 0, length)));
    data.Seek(offset);
    data.Write(nothing.data(), nothing.size());
}

/// The file has no room for them, and must not seem to have it once it grows.
void CMultiFileFile::RemoveLostStreams() {
    dataLength = data.GetLength();
    const VObj::CArray<uint32_t> lost = table.FindStreamsBeyond(dataLength);
    if (!lost.empty()) {
        VObj::Warning(VObj::CCheckException(VObj::ERR_BAD_ARCHIVE, data.GetFileName(), {}, {}));
    }
    for (const uint32_t id : lost) {
        table.FreeEntry(id);
    }
}

void CMultiFileFile::Close() {
    if (!IsOpen()) {
        return;
    }
    const VObj::CRollback unlocking([this] { Unlock(); });
    if (isWritable) {
        if (table.IsChanged()) {
            SaveTable();
        }
        hasLeftStreams |= table.GetSizeLeft() > 0;
    }
}

void CMultiFileFile::GiveUp() {
    Verify(IsOpen());
    if (isWritable && table.IsChanged()) {
        tableIdentity.reset();
    }
    Unlock();
}

void CMultiFileFile::Flush() {
    Verify(IsOpen());
    if (!header->IsAtRest()) {
        FlushData();
        header->Flush();
    }
}

void CMultiFileFile::Rest() {
    Verify(!IsOpen());
    const VObj::CUnicodeString dataPath = data.GetFileName();
    if (hasLeftStreams && VObj::FileSystem::AccessFile(header->GetFileName()) &&
        VObj::FileSystem::AccessFile(dataPath)) {
        VObj::WarnAndContinue([&] {
            Open(header->GetFileName(), dataPath, EOpen::Update,
                 VeskTools::CBusyFileAccessSettings(1000, nullptr, 1, 16));
            const VObj::CRollback closing([this] { Close(); });
            ReclaimSpace();
        });
    }
    hasLeftStreams = false;
    if (header) {
        header->Close();
    }
    if (data.IsOpen()) {
        data.Close();
    }
    place.Leave();
}

/// Called before the header file on the disk comes to rely on the data.
void CMultiFileFile::FlushData() {
    if (data.IsOpen()) {
        data.Flush();
    } else {
        VObj::SystemCalls::SyncFile(data.GetFileName());
    }
}

void CMultiFileFile::Unlock() {
    isOpen = false;
    written.clear();
    if (header->IsLocked()) {
        header->Unlock();
    }
    if (!place.Take()) {
        VObj::WarnAndContinue([this] {
            header->LetGo();
            if (data.IsOpen()) {
                data.Close();
            }
        });
    }
}

bool CMultiFileFile::Has(uint32_t id) const {
    Verify(IsOpen());
    return table.Find(id) >= 0;
}

VObj::CArray<uint32_t> CMultiFileFile::GetIds() const {
    Verify(IsOpen());
    VObj::CArray<uint32_t> ids;
    for (const auto& [id, index] : table.GetStreams()) {
        ids.push_back(id);
    }
    return ids;
}

void CMultiFileFile::Remove(uint32_t id) {
    Verify(IsOpen() && isWritable);
    table.FreeEntry(id);
}

void CMultiFileFile::Rename(uint32_t from, uint32_t to) {
    Verify(IsOpen() && isWritable);
    table.RenameStream(from, to);
}

VObj::CMemoryFile CMultiFileFile::ReadStream(uint32_t id) {
    const int index = table.Find(id);
    Verify(IsOpen() && index >= 0);
    const auto& entry = table.GetEntry(index);
    if (entry.used == 0) {
        return VObj::CMemoryFile(data.GetFileName());
    }
    if (entry.offset + entry.used > dataLength) {
        dataLength = data.GetLength();
        if (entry.offset + entry.used > dataLength) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, data.GetFileName());
        }
    }
    VObj::CBytes bytes(static_cast<std::size_t>(entry.used));
    data.Seek(entry.offset);
    data.ReadExactly(bytes.data(), bytes.size());
    if (isCompressed) {
        bytes = Expand(std::move(bytes), data.GetFileName());
    }
    return VObj::CMemoryFile(std::move(bytes), data.GetFileName());
}

VObj::CPtr<CBufferedObject> CMultiFileFile::ReadObject(uint32_t id, VObj::CUnicodeStringView className) {
    VObj::CMemoryFile stream = ReadStream(id);
    auto object = VObj::Make<CBufferedObject>();
    object->AttachData(stream, className);
    return object;
}

void CMultiFileFile::WriteStream(const VObj::CMemoryFile& stream, uint32_t id, bool mayCreate) {
    Write(stream.Bytes(), id, mayCreate);
}

void CMultiFileFile::WriteObject(const CBufferedObject& object, uint32_t id, bool mayCreate) {
    Write(*object.GetData(), id, mayCreate);
}

void CMultiFileFile::Write(const VObj::CBytes& bytes, uint32_t id, bool mayCreate) {
    Verify(IsOpen() && isWritable && id != CMultiFileFileHeader::FreeId && (mayCreate || Has(id)));
    const VObj::CBytes compressed = isCompressed ? Compress(bytes) : VObj::CBytes();
    const VObj::CBytes& stored = isCompressed ? compressed : bytes;
    const int index = Allocate(id, std::ssize(stored));
    const CMultiFileFileHeader::CEntry region = table.GetEntry(index);
    data.Seek(region.offset);
    data.Write(stored.data(), stored.size());
    if (const int64_t left = std::min(region.used, region.allocated) - std::ssize(stored); left > 0) {
        Overwrite(region.offset + std::ssize(stored), left);
    }
    written.push_back({region.offset, std::ssize(stored), VObj::Checksum(stored)});
    table.AssignId(index, id, std::ssize(stored));
}

/// A free entry for the next content of the stream.
int CMultiFileFile::Allocate(uint32_t id, int64_t size) {
    const int held = table.Find(id);
    const int64_t heldRegion = held < 0 ? SmallestRegion : table.GetEntry(held).allocated;
    const int free = table.TakeFreeRegion(size);
    return free >= 0 ? free : table.AppendEntry(size <= heldRegion ? heldRegion : GrowthSize(size));
}

}  // namespace Kavari
