#pragma once

#include "Foundation/Serialization/BufferedObject.h"
#include "Foundation/Serialization/MultiFileFileHeader.h"
#include "Foundation/Tools/BusyFiles.h"

#include <VObj/Files/LoggedFile.h>

namespace Kavari {

/// Many numbered streams, each the stored bytes of one object, in two files: a data file with the
/// streams and a header file that says where they lie. Several processes may use the same files;
/// whoever writes has them alone while the container is open, and waits for no readers that come later.
///
/// `Close` makes all changes permanent together; until then the files still hold every stream as it
/// was. A closed container keeps its files open and remembers what it knows of them, so that opening it
/// again costs little. Only 96 in a process do so, the first ones, or many open documents would use up its
/// descriptors. The others open their files anew each time.
/// Used by one thread at a time.
class CMultiFileFile {
public:
    /// Either all streams of a container are compressed, or none.
    explicit CMultiFileFile(bool compressStreams = false) noexcept : isCompressed(compressStreams) {}
    CMultiFileFile(const CMultiFileFile&) = delete;
    CMultiFileFile& operator=(const CMultiFileFile&) = delete;
    /// Closes the container and lets go of its files, which are then whole on the disk. Failures are
    /// warnings.
    ~CMultiFileFile();

    /// Opens the files to read, to update, or to update and make when they are missing. Waits for
    /// files that somebody else holds as the settings say.
    ///
    /// A damaged header file costs the streams that it no longer tells the place of, with a warning. When there is none
    /// that it tells, it raises ERR_BAD_ARCHIVE or the end of the file, except by `EOpen::UpdateOrCreate`: the
    /// container is empty then. Whoever writes keeps the old files with the ending ".damaged". Streams that the data
    /// file has lost are removed before it is written, with a warning. A header file of a newer version is left alone.
    void Open(VObj::CUnicodeStringView headerPath, VObj::CUnicodeStringView dataPath, VObj::EOpen mode,
              VeskTools::CBusyFileAccessSettings settings);
    /// Closes an open container. When it fails, the container is closed and nothing has changed.
    void Close();
    /// Closes an open container, which then is what it was before it was opened.
    void GiveUp();
    bool IsOpen() const noexcept { return isOpen; }
    /// Brings to the disk what an open container held when it was opened, whoever stored it: a loss of power can no
    /// longer take it.
    void Flush();
    /// Brings what a closed container has changed to the disk, where the two files then are the whole, and lets go of
    /// them. Nothing is left there of streams that it has removed or replaced. After a failure nothing is lost, and it
    /// may be called again.
    void Rest();

    bool Has(uint32_t id) const;
    /// Of all streams, in no order.
    VObj::CArray<uint32_t> GetIds() const;
    /// The stream must be there.
    void Remove(uint32_t id);
    /// Gives a stream, which must be there, another id, in the place of the one that has it.
    void Rename(uint32_t from, uint32_t to);

    /// The stream must be there.
    VObj::CMemoryFile ReadStream(uint32_t id);
    /// The stream as an object of the class, which the container doesn't know.
    VObj::CPtr<CBufferedObject> ReadObject(uint32_t id, VObj::CUnicodeStringView className);
    /// The stream must be there unless it may be created. A failure leaves it as it was.
    void WriteStream(const VObj::CMemoryFile& stream, uint32_t id, bool mayCreate);
    void WriteObject(const CBufferedObject& object, uint32_t id, bool mayCreate);

private:
    /// One of those that keep their files open.
    class CPlace {
    public:
        CPlace() = default;
        CPlace(const CPlace&) = delete;
        CPlace& operator=(const CPlace&) = delete;
        ~CPlace() { Leave(); }

        /// Answers whether there is one.
        bool Take() noexcept;
        void Leave() noexcept;

    private:
        bool isTaken = false;
    };

    /// What was written to the data file, in short.
    struct CWritten {
        int64_t offset = 0;
        int64_t length = 0;
        uint64_t checksum = 0;

        void Serialize(VObj::CArchive& archive) { archive.Serialize(offset, length, checksum); }
        bool IsIn(VObj::CFile& file) const;
    };

    const bool isCompressed;
    bool isOpen = false;
    bool isWritable = false;
    /// Since it last rested.
    bool hasLeftStreams = false;
    CPlace place;
    VObj::CFile data;
    int64_t dataLength = 0;  // as last looked up; the file never gets shorter
    VObj::COptional<VObj::CLoggedFile> header;
    CMultiFileFileHeader table;
    /// The header file's, as long as the table is what that file holds.
    VObj::COptional<int64_t> tableIdentity;
    /// Since the container was opened.
    VObj::CArray<CWritten> written;

    bool TakeFiles(VObj::CUnicodeStringView dataPath, VObj::EOpen mode, VeskTools::CBusyFileAccessSettings& settings);
    bool TryToPass(VObj::CUnicodeStringView dataPath);
    void StandInFront(VObj::CUnicodeStringView path, VObj::EOpen mode);
    void LoadTable(VObj::EOpen mode);
    void RecoverTable(VObj::CArchive& archive);
    void StoreRecovered();
    void StartAnew();
    void StoreWholeTable();
    void ReclaimSpace();
    void Overwrite(int64_t offset, int64_t length);
    void RemoveLostStreams();
    void SaveTable();
    VObj::CBytes NoteWritten() const;
    VObj::CLoggedFile::ENote ReadNote(const VObj::CBytes& note);
    void FlushData();
    void Unlock();
    int Allocate(uint32_t id, int64_t size);
    void Write(const VObj::CBytes& bytes, uint32_t id, bool mayCreate);
};

}  // namespace Kavari
