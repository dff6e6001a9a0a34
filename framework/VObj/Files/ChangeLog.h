#pragma once

#include <VObj/Archive/Archive.h>
#include <VObj/Files/File.h>

#include <span>

namespace VObj {

/// The log beside a file that is changed in place (`CLoggedFile`): a row of records, each of which is
/// whole or not there. Whoever uses it holds the file that it belongs to.
class CChangeLog {
public:
    /// What the file holds, in short.
    struct CState {
        // Clang could not make one for `CRecord` if they had initial values here.
        int64_t length;
        uint64_t checksum;

        static CState Of(CBaseFile& file);
        void Serialize(CArchive& archive) { archive.Serialize(length, checksum); }
        friend bool operator==(const CState&, const CState&) = default;
    };
    /// Bytes that were written, or, when there are none, a new length.
    struct CChange {
        int64_t position = 0;
        CBytes bytes;

        void Serialize(CArchive& archive) { archive.Serialize(position, bytes); }
    };
    struct CRecord {
        /// Before the changes; the first record and each checkpoint have one.
        COptional<CState> state;
        CArray<CChange> changes;
        /// Where it was read.
        int64_t start = 0;

        void Serialize(CArchive& archive) { archive.Serialize(state, changes); }
        /// Adds bytes that don't change the content, which has that length after the changes.
        void AddNote(std::span<const uint8_t> note, int64_t length);
        CBytes FindNote() const;
    };

    bool IsOpen() const noexcept { return file.IsOpen(); }
    /// The log must be there.
    void Open(CUnicodeStringView path, EOpen mode);
    /// False when the log that is open was deleted meanwhile, or can only be read: it was opened so, or is damaged.
    bool CanGoOn(EOpen mode);
    void Close();
    void Delete() { file.Delete(); }
    void Flush() { file.Flush(); }

    /// The records that others have added since the last time. There are none behind a damaged one, as each is a
    /// change on top of those before.
    CArray<CRecord> ReadNew();
    /// Takes those that were just read for damaged, from this one on.
    void Refuse(CArray<CRecord>& records, CArray<CRecord>::iterator first);
    /// Whether a damaged record has ended the reading, and not just the end of the log, whole or torn.
    bool IsDamaged() const noexcept { return IsOpen() && isDamaged; }
    /// Whether there is more behind the last record, until the next one replaces it.
    bool HasRemains() const { return IsOpen() && file.GetLength() > end; }
    /// Takes all that the log holds as read.
    void SkipAll() { end = file.GetLength(); }

    /// Whether the next record is the first; it must have a state.
    bool IsEmpty() const noexcept { return !IsOpen() || nextNumber == 0; }
    /// Makes a log with the access rights of the other file, unless an empty one is open.
    void Begin(CUnicodeStringView path, const CFile& rightsOf);
    /// Adds a record, which lasts from then on unless the system crashes. A failure takes back what
    /// was written, if it can. A damaged log is kept under the other name, and the record comes behind those before the
    /// damage.
    void Append(CRecord& record, CUnicodeStringView keptPath);
    /// Behind the last record.
    int64_t GetEnd() const noexcept { return end; }

private:
    CFile file;
    uint64_t id = 0;
    int32_t nextNumber = 0;
    int64_t end = 0;
    bool isDamaged = false;
    /// As `CanGoOn` found it, for the next reading.
    COptional<int64_t> knownLength;

    void ReplaceDamaged(const CBytes& newRecord, CUnicodeStringView keptPath);
};

}  // namespace VObj
