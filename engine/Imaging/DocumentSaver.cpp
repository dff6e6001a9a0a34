#include "Imaging/DocumentSaver.h"

#include "Imaging/Document.h"

#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>

#include <zlib.h>

/// A document in an archive, and what "image.dat" begins with:
///
///     version       small value, 1; 0 without metadata
///     id            16 bytes
///     format        int32, the number that the document was saved with
///     description   as `CDescription` tells, from the id on
///     metadata      version 1: what the image's file said of it, such as how the camera was held
///     pixels        as `SerializePacked` tells: the last part is a file of a common image format
///
/// In the file the page's own bytes may follow, then their count and their checksum as uint32, and the mark "PAGE".
/// Where the end is anything else there are none.
namespace ImageDocument {

namespace {

constexpr VObj::CUnicodeStringView FileName = u"image.dat";
constexpr uint32_t PageMark = 0x45474150;

struct CPageTrailer {
    uint32_t count = 0;
    uint32_t checksum = 0;
    uint32_t mark = 0;
};

struct CHead {
    bool hasMetadata = false;
    VObj::CGuid id;
    int32_t format = 0;

    void Serialize(VObj::CArchive& archive) {
        hasMetadata = archive.SerializeVersion(archive.IsLoading() || hasMetadata ? 1 : 0) == 1;
        archive.Serialize(id, format);
    }
};

VObj::CUnicodeString GetPath(const IDocumentStorage& storage) {
    const auto* const folder = dynamic_cast<const IFolderDocumentStorage*>(&storage);
    VObj::Verify(folder != nullptr && !folder->GetFolder().empty());
    return VObj::FileSystem::MergePath(folder->GetFolder(), FileName);
}

void StoreDocument(const IImageDocument& document, int32_t format, VObj::CArchive& archive) {
    const VObj::CPtr<Image::IImage> image = document.GetImage();
    const auto& metadata = image->GetInfo()->GetAllMetadata();
    CHead head{!metadata.empty(), document.GetId(), format};
    CDescription description = Describe(document);
    Image::CPackedPixels packed = Image::Pack(*image);
    archive.Serialize(head, description);
    if (head.hasMetadata) {
        archive.Store(metadata);
    }
    SerializePacked(archive, packed, description.size);
}

VObj::CPtr<IImageDocument> LoadDocument(VObj::CArchive& archive, const VObj::CPtr<IDocumentStorage>& storage) {
    CHead head;
    CDescription description;
    const auto packed = std::make_shared<Image::CPackedPixels>();
    archive.Serialize(head, description);
    archive.Check(head.id == description.id);
    VObj::CMap<VObj::CUnicodeString, int32_t> metadata;
    if (head.hasMetadata) {
        archive.Serialize(metadata);
    }
    SerializePacked(archive, *packed, description.size);
    const auto info =
        Image::MakeInfo(description.size, description.resolution, description.resolution, std::move(metadata));
    const auto image = VObj::Make<Image::CImage>(info, packed, packed->type);
    const auto link = storage ? VObj::Make<CStorageLink>(storage, head.format) : nullptr;
    return VObj::Make<CDocument>(std::move(description), image, link);
}

/// Nothing for a storage without a document.
VObj::COptional<CHead> ReadHead(const IDocumentStorage& storage) {
    const VObj::CUnicodeString path = GetPath(storage);
    if (!VObj::FileSystem::AccessFile(path)) {
        return std::nullopt;
    }
    VObj::CFile file(path, VObj::EOpen::Read, VObj::EBelongs::ToFolder);
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading, 64);
    CHead head;
    const bool isWhole = VObj::Swallow<VObj::CException>([&] { archive.Serialize(head); });
    return isWhole ? VObj::COptional<CHead>(head) : std::nullopt;
}

/// The page's bytes with what follows them; the file's end when there are none.
struct CPageBytes {
    int64_t start;
    VObj::COptional<VObj::CBytes> bytes;
};

CPageBytes ReadPageBytes(VObj::CBaseFile& file) {
    const int64_t length = file.GetLength();
    CPageTrailer trailer;
    if (length >= static_cast<int64_t>(sizeof(trailer))) {
        file.Seek(length - static_cast<int64_t>(sizeof(trailer)));
        file.ReadExactly(&trailer, sizeof(trailer));
    }
    const int64_t start = length - static_cast<int64_t>(sizeof(trailer)) - trailer.count;
    if (trailer.mark != PageMark || start < 0) {
        return {length, std::nullopt};
    }
    VObj::CBytes bytes(trailer.count);
    file.Seek(start);
    file.ReadExactly(bytes.data(), bytes.size());
    if (crc32_z(0, bytes.data(), bytes.size()) != trailer.checksum) {
        return {length, std::nullopt};
    }
    return {start, std::move(bytes)};
}

void WritePageBytes(VObj::CFile& file, int64_t start, const VObj::CBytes& bytes) {
    VObj::CBytes tail = bytes;
    const CPageTrailer trailer{static_cast<uint32_t>(bytes.size()),
                               static_cast<uint32_t>(crc32_z(0, bytes.data(), bytes.size())), PageMark};
    const auto* const trailerBytes = reinterpret_cast<const uint8_t*>(&trailer);
    tail.insert(tail.end(), trailerBytes, trailerBytes + sizeof(trailer));
    file.Seek(start);
    file.Write(tail.data(), tail.size());
}

/// Replaces the storage's file as a whole.
template <class Write>
void ReplaceFile(const IDocumentStorage& storage, Write&& write) {
    const VObj::CUnicodeString path = GetPath(storage);
    VObj::FileSystem::MakeDir(VObj::FileSystem::GetDrivePath(path), VObj::EBelongs::ToFolder);
    VObj::CReplacedFile file(path, VObj::EBelongs::ToFolder);
    write(file.Content());
    file.Commit();
}

}  // namespace

void CDocumentSaver::Store(const IImageDocument& document, VObj::CArchive& archive) {
    StoreDocument(document, 0, archive);
}

VObj::CPtr<IImageDocument> CDocumentSaver::Load(VObj::CArchive& archive) {
    return LoadDocument(archive, nullptr);
}

void CDocumentSaver::Save(const IImageDocument& document, const VObj::CPtr<IDocumentStorage>& storage, int32_t format) {
    VObj::Verify(format >= 0 && format <= 4);
    if (Holds(*storage, document.GetId())) {
        return;
    }
    ReplaceFile(*storage, [&](VObj::CBaseFile& file) {
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        StoreDocument(document, format, archive);
        archive.Close();
    });
}

void CDocumentSaver::SaveNew(const IImageDocument& document, const IDocumentStorage& storage, int32_t format,
                             const VObj::CBytes& pageBytes) {
    VObj::Verify(format >= 0 && format <= 4);
    const VObj::CUnicodeString path = GetPath(storage);
    VObj::FileSystem::MakeDir(VObj::FileSystem::GetDrivePath(path), VObj::EBelongs::ToFolder);
    VObj::CFile file(path, VObj::EOpen::CreateNew, VObj::EBelongs::ToFolder);
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
    StoreDocument(document, format, archive);
    const int64_t end = archive.Position();
    archive.Close();
    WritePageBytes(file, end, pageBytes);
}

VObj::CPtr<IImageDocument> CDocumentSaver::Load(const VObj::CPtr<IDocumentStorage>& storage) {
    VObj::CFile file(GetPath(*storage), VObj::EOpen::Read, VObj::EBelongs::ToFolder);
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    return LoadDocument(archive, storage);
}

bool CDocumentSaver::Holds(const IDocumentStorage& storage) {
    return ReadHead(storage).has_value();
}

bool CDocumentSaver::Holds(const IDocumentStorage& storage, const VObj::CGuid& id) {
    const VObj::COptional<CHead> head = ReadHead(storage);
    return head && head->id == id;
}

/// Version 0, the count of bytes as int64, the file.
void CDocumentSaver::StoreFile(const IImageDocument& document, int32_t format, VObj::CArchive& archive) {
    VObj::CMemoryFile file;
    VObj::CArchive inner(file, VObj::CArchive::EDirection::Storing);
    StoreDocument(document, format, inner);
    inner.Close();
    archive.SerializeVersion(0);
    archive.Store(std::ssize(file.Bytes()));
    archive.Write(file.Bytes().data(), file.Bytes().size());
}

VObj::CPtr<IImageDocument> CDocumentSaver::LoadFile(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    const auto size = archive.Load<int64_t>();
    const int64_t start = archive.Position();
    archive.Check(size >= 0 && size <= archive.Remaining());
    VObj::CPtr<IImageDocument> document = LoadDocument(archive, nullptr);
    archive.Check(archive.Position() <= start + size);
    archive.Seek(start + size);
    return document;
}

void CDocumentSaver::SetPageBytes(const IDocumentStorage& storage, const VObj::CBytes& bytes) {
    VObj::CFile file(GetPath(storage), VObj::EOpen::Update, VObj::EBelongs::ToFolder);
    const CPageBytes old = ReadPageBytes(file);
    if (old.bytes == bytes) {
        return;
    }
    file.SetLength(old.start);
    WritePageBytes(file, old.start, bytes);
    file.Flush();
}

VObj::COptional<VObj::CBytes> CDocumentSaver::GetPageBytes(const IDocumentStorage& storage) {
    VObj::CFile file(GetPath(storage), VObj::EOpen::Read, VObj::EBelongs::ToFolder);
    return ReadPageBytes(file).bytes;
}

}  // namespace ImageDocument
