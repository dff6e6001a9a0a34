#pragma once

#include "Document/Batch/BatchLocks.h"
#include "Foundation/Tools/Hashes.h"

#include <map>
#include <set>

namespace Image {
class IImage;
}

namespace Kavari {

struct CBatchPageSourceImageRef;

/// What becomes of a file that is taken into the document.
enum class ESourceFile {
    /// It stays; the document gets a copy, which the next page from the same file finds.
    Copy,
    /// A temporary file, which moves into the document. It is never found again.
    Move,
};

/// The files that a document's pages were made from, each known by a GUID. The document has a copy, named after that
/// with the extension "source", or says where the file is.
///
/// A file stays while a page refers to it or any session holds a reference (BatchSourceImageLock.h). Operations that
/// change something are called under the document's lock, those that take an id with one that is registered.
class CBatchSourceImagesCollection {
public:
    CBatchSourceImagesCollection(const CBatchPlace& documentPlace, CBatchLocks& documentLocks)
        : place(documentPlace), locks(documentLocks) {}
    CBatchSourceImagesCollection(const CBatchSourceImagesCollection&) = delete;
    CBatchSourceImagesCollection& operator=(const CBatchSourceImagesCollection&) = delete;

    /// The password opens a PDF file; it is kept here and in the pages, and must reach no message or trace. When the
    /// file cannot be registered, the document's copy is deleted again.
    VObj::CGuid AddFileCopy(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, bool isPdf,
                            ESourceFile source);
    /// The same in two steps, so that the document need not be locked while a file is copied: `MakeNewCopy` needs no
    /// lock. The identity tells PDF files apart; it may be empty.
    class CNewCopy;
    CNewCopy MakeNewCopy(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, bool isPdf,
                         VObj::CBytes pdfIdentity) const;
    /// A file with that picture, which is never found again.
    CNewCopy MakeNewCopy(const Image::IImage& image) const;
    VObj::CGuid AddNewCopy(CNewCopy copy);
    /// Registers a file that stays where it is.
    VObj::CGuid AddFileReference(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password, bool isPdf);
    /// The copy that stands for the file already: it has the same content, or it is that file. A null id when there
    /// is none, or its file is gone. Needs no lock.
    VObj::CGuid FindExisting(VObj::CUnicodeStringView path, const VObj::CBytes& pdfIdentity = {}) const;

    bool Has(const VObj::CGuid& id) const { return images.contains(id); }
    /// Empty in a document that was opened again: pages know their passwords.
    VObj::CUnicodeString GetPassword(const VObj::CGuid& id) const;
    VObj::CUnicodeString GetFilePath(const VObj::CGuid& id) const;
    /// Whether the document has no copy.
    bool IsReference(const VObj::CGuid& id) const;
    bool IsPdfSource(const VObj::CGuid& id) const;

    void MakeCopy(const VObj::CGuid& id);
    /// A file that cannot be copied stays a reference, with a warning.
    void MakeCopiesOfReferences();
    /// Registers what a page refers to that was found without a document. False when there is no such file: the page
    /// then drops its reference.
    bool RegisterFromPage(const CBatchPageSourceImageRef& reference);

    // References of this session. They are counted here and need no lock: the others learn of the first one to an
    // image, and of the end of the last one, when the header is stored next.

    bool IsReferenced(const VObj::CGuid& id) const { return references.contains(id); }
    void AddReference(const VObj::CGuid& id) const;
    void RemoveReference(const VObj::CGuid& id) const;

    /// The image whose copy has that name; nothing for any other name.
    static VObj::COptional<VObj::CGuid> FindImageOfFile(VObj::CUnicodeStringView name);

    using CIds = std::set<VObj::CGuid>;
    /// Forgets what no page uses and nobody holds. Answers the copies that go with it: the document deletes them when
    /// the header on the disk no longer names them.
    VObj::CArray<VObj::CUnicodeString> RemoveUnreferenced(const CIds& usedByPages);
    /// Fills an empty collection with those of another document that this one's pages use, and copies their files. One
    /// that the other document has lost is a warning.
    void CopyFrom(const CBatchSourceImagesCollection& source, const CIds& usedByPages);

    void Serialize(VObj::CArchive& archive);
    /// See `CBatchLocks`.
    void ForgetFile() noexcept { record.Reset(); }
    /// Returns when the copies that were made here have reached the disk.
    void BringToRest();

private:
    struct CImage {
        /// In memory only.
        VObj::CUnicodeString password;
        /// Zeros until another file of that size comes along.
        mutable VeskTools::CMD5Context::Hash digest{};
        uint64_t fileSize = 0;
        /// What PDF files are told apart by; the digest is then only that of the file's ends.
        VObj::CBytes pdfIdentity;
        /// By which the image is locked.
        int32_t number = 0;
        /// Empty when the document has a copy.
        VObj::CUnicodeString referencePath;
        bool isPdf = false;
        bool isTemporary = false;

        CBatchLockKey Key() const noexcept { return CBatchLockKey::SourceImage(number); }
        void Serialize(VObj::CArchive& archive);
    };
    using CImages = VObj::CMap<VObj::CGuid, CImage>;

    const CBatchPlace& place;
    CBatchLocks& locks;
    CFastSerializeHelper record;
    int32_t lastNumber = 0;
    CImages images;
    /// The images as they stand in the file, so that a new one is written without the others.
    struct CSlot {
        VObj::CGuid id;
        /// Behind the image, from the table's start.
        int64_t end = 0;
    };
    VObj::CArray<CSlot> slots;
    /// The first slot that the file doesn't have yet.
    std::size_t firstChanged = 0;
    mutable std::map<VObj::CGuid, int32_t> references;
    /// Images whose locks may not fit the references yet.
    mutable CIds changedReferences;
    /// Of the copies that can be found again; nothing after `images` has changed otherwise than by a new one.
    mutable VObj::COptional<std::multimap<uint64_t, VObj::CGuid>> idsBySize;
    /// The system may not have written them yet.
    CIds restlessCopies;

    VObj::CUnicodeString GetCopyPath(const VObj::CGuid& id) const;
    const CImage& GetImage(const VObj::CGuid& id) const;
    void Register(const VObj::CGuid& id, CImage image);
    const std::multimap<uint64_t, VObj::CGuid>& GetIdsBySize() const;
    /// Called before an image is changed.
    void MarkChanged(const VObj::CGuid& id);
    void Store(VObj::CArchive& archive, bool isWhole);
    void Load(VObj::CArchive& archive);
    void UpdateLocks();
};

/// A copy that is not registered yet. It is deleted with this object unless it is.
class CBatchSourceImagesCollection::CNewCopy {
public:
    CNewCopy(CNewCopy&& other) noexcept
        : id(other.id), path(std::exchange(other.path, {})), image(std::move(other.image)) {}
    CNewCopy& operator=(CNewCopy&&) = delete;
    ~CNewCopy();

private:
    friend class CBatchSourceImagesCollection;

    CNewCopy() = default;

    VObj::CGuid id = VObj::CGuid::Create();
    VObj::CUnicodeString path;
    CImage image;
};

/// Whether the file's content says that it is a PDF file.
bool IsPdfFile(VObj::CUnicodeStringView path);

}  // namespace Kavari
