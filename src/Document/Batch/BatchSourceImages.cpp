/// The stored form, which FastSerializeHelper.cpp describes the start of:
///
///     last number   int32, of the image that was registered last
///     images        count int32, for each:
///         id              GUID
///         number          int32, from 1
///         PDF identity    byte count int32, bytes
///         digest          16 bytes: MD5 of the file, or of its ends when it has an identity; zeros for a temporary one
///                         and while no other file of that size was added
///         file size       8 bytes
///         reference path  UTF-8 string
///         is PDF          bool
///         is temporary    bool

#include "Document/Batch/BatchSourceImages.h"

#include "Document/Records/BatchPageAttributes.h"
#include "Document/Storage/FolderCopy.h"
#include "Foundation/Serialization/ArchiveTools.h"
#include "Library/EngineTools.h"

#include <Image/IImageServices.h>
#include <PdfService/IPdfServices.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/FlushTogether.h>
#include <VObj/Files/SystemCalls.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

#include <limits>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::Verify;

namespace {

/// The ends of a PDF file, by which it is known together with its identity.
constexpr int64_t EndSize = 4095;

VObj::CUnicodeString NameOfCopy(const VObj::CGuid& id) {
    return id.UnicodeStr() + u".source";
}

}  // namespace

bool IsPdfFile(VObj::CUnicodeStringView path) {
    VeskTools::CBusyFileAccessSettings settings(1000);
    VObj::CFile file;
    VeskTools::OpenBusyFile(settings, file, path, VObj::EOpen::Read);
    return VObj::CreateObject<PdfService::IPdfServices>(u"PdfService.IPdfServices")->IsPdf(file);
}

// Registering

CBatchSourceImagesCollection::CNewCopy::~CNewCopy() {
    if (!path.empty()) {
        FileSystem::RemoveIgnoreErrors(path);
    }
}

VObj::CGuid CBatchSourceImagesCollection::AddFileCopy(VObj::CUnicodeStringView path, VObj::CUnicodeStringView password,
                                                      bool isPdf, ESourceFile source) {
    if (source == ESourceFile::Copy) {
        return AddNewCopy(MakeNewCopy(path, password, isPdf, {}));
    }
    const VObj::CGuid id = VObj::CGuid::Create();
    const VObj::CUnicodeString copyPath = GetCopyPath(id);
    CImage image;
    image.password = password;
    image.isPdf = isPdf;
    image.isTemporary = true;
    VObj::CRollback returning([&] {
        if (!FileSystem::AccessFile(path)) {
            FileSystem::Move(copyPath, path);  // there may be no other
        } else {
            FileSystem::RemoveIgnoreErrors(copyPath);
        }
    });
    VObj::TempFile::MakePermanent(path, copyPath, VObj::EBelongs::ToFolder);
    if (!VObj::CFlushTogether::TakesOver(copyPath)) {
        VObj::SystemCalls::SyncFolderOf(copyPath);
    }
    Register(id, std::move(image));
    returning.Commit();
    return id;
}

CBatchSourceImagesCollection::CNewCopy CBatchSourceImagesCollection::MakeNewCopy(VObj::CUnicodeStringView path,
                                                                                 VObj::CUnicodeStringView password,
                                                                                 bool isPdf,
                                                                                 VObj::CBytes pdfIdentity) const {
    CNewCopy copy;
    copy.path = GetCopyPath(copy.id);
    VObj::CFile source(path, VObj::EOpen::Read);
    VObj::CFile target(copy.path, VObj::EOpen::CreateNew, VObj::EBelongs::ToFolder);
    VObj::CopyRest(source, target);
    target.StartFlush();  // `BringToRest` will wait for it
    copy.image.password = password;
    copy.image.fileSize = static_cast<uint64_t>(target.GetPosition());
    copy.image.pdfIdentity = std::move(pdfIdentity);
    copy.image.isPdf = isPdf;
    return copy;
}

CBatchSourceImagesCollection::CNewCopy CBatchSourceImagesCollection::MakeNewCopy(const Image::IImage& picture) const {
    CNewCopy copy;
    copy.path = GetCopyPath(copy.id);
    copy.image.isTemporary = true;
    const auto formats = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")->GetFormats();
    const VObj::CUnicodeString unnamed = FileSystem::NewUnnamedPath(copy.path);
    VObj::CRollback removing([&] { FileSystem::RemoveIgnoreErrors(unnamed); });
    const auto writer = formats->FindFormat(Image::EFileFormat::Tiff)->OpenWriter(unnamed);
    writer->AddPage(picture, nullptr);
    writer->Close();
    FileSystem::Move(unnamed, copy.path, VObj::EBelongs::ToFolder);
    removing.Commit();
    return copy;
}

VObj::CGuid CBatchSourceImagesCollection::AddNewCopy(CNewCopy copy) {
    Verify(copy.path == GetCopyPath(copy.id));
    Register(copy.id, std::move(copy.image));
    restlessCopies.insert(copy.id);
    copy.path.clear();
    return copy.id;
}

VObj::CGuid CBatchSourceImagesCollection::AddFileReference(VObj::CUnicodeStringView path,
                                                           VObj::CUnicodeStringView password, bool isPdf) {
    FileSystem::GetStatus(path);  // raises if there is no such file
    const VObj::CGuid id = VObj::CGuid::Create();
    CImage image;
    image.password = password;
    image.referencePath = FileSystem::CanonicalizePath(path);
    image.isPdf = isPdf;
    image.isTemporary = true;
    Register(id, std::move(image));
    return id;
}

bool CBatchSourceImagesCollection::RegisterFromPage(const CBatchPageSourceImageRef& reference) {
    if (Has(reference.id)) {
        return true;
    }
    const VObj::CUnicodeString path = GetCopyPath(reference.id);
    if (!FileSystem::AccessFile(path)) {
        return false;
    }
    const CFileFingerprint fingerprint = CalculateFileHeadTailHash(path, WholeFile);
    CImage image;
    image.password = reference.password;
    image.digest = fingerprint.hash;
    image.fileSize = static_cast<uint64_t>(fingerprint.length);
    image.isPdf = IsPdfFile(path);
    Register(reference.id, std::move(image));
    return true;
}

void CBatchSourceImagesCollection::Register(const VObj::CGuid& id, CImage image) {
    do {
        Verify(lastNumber < std::numeric_limits<int32_t>::max());
        image.number = ++lastNumber;
    } while (locks.IsLocked(image.Key()));
    if (idsBySize && !image.isTemporary) {
        idsBySize->emplace(image.fileSize, id);
    }
    images.emplace(id, std::move(image));
    slots.push_back({id});
    record.MarkChanged();
}

VObj::CGuid CBatchSourceImagesCollection::FindExisting(VObj::CUnicodeStringView path,
                                                       const VObj::CBytes& pdfIdentity) const {
    const auto named = VObj::CGuid::Parse(FileSystem::GetName(path));
    if (named && Has(*named) && FileSystem::CmpNames(path, GetCopyPath(*named)) == 0) {
        return *named;
    }
    const auto length = static_cast<uint64_t>(FileSystem::GetStatus(path).length);
    VObj::COptional<VeskTools::CMD5Context::Hash> whole;
    VObj::COptional<VeskTools::CMD5Context::Hash> ends;
    const auto measure = [path](auto& known, int64_t part) {
        if (!known) {
            known = CalculateFileHeadTailHash(path, part).hash;
        }
        return *known;
    };
    const auto [first, last] = GetIdsBySize().equal_range(length);
    for (const auto& [size, id] : std::ranges::subrange(first, last)) {
        const CImage& image = GetImage(id);
        const bool hasIdentity = !image.pdfIdentity.empty();
        if (hasIdentity && image.pdfIdentity != pdfIdentity) {
            continue;
        }
        const VObj::CUnicodeString copy = GetCopyPath(id);
        if (!FileSystem::AccessFile(copy)) {
            continue;
        }
        const int64_t part = hasIdentity ? EndSize : WholeFile;
        if (image.digest == decltype(image.digest)()) {
            image.digest = CalculateFileHeadTailHash(copy, part).hash;
        }
        // Two bills from one template have the same identity, and differ only in the middle.
        if (image.digest == measure(hasIdentity ? ends : whole, part) &&
            (!hasIdentity || CalculateFileHeadTailHash(copy, WholeFile).hash == measure(whole, WholeFile))) {
            return id;
        }
    }
    return {};
}

const std::multimap<uint64_t, VObj::CGuid>& CBatchSourceImagesCollection::GetIdsBySize() const {
    if (!idsBySize) {
        idsBySize.emplace();
        for (const auto& [id, image] : images) {
            if (!image.isTemporary && image.referencePath.empty()) {
                idsBySize->emplace(image.fileSize, id);
            }
        }
    }
    return *idsBySize;
}

// What is registered

const CBatchSourceImagesCollection::CImage& CBatchSourceImagesCollection::GetImage(const VObj::CGuid& id) const {
    const auto image = images.find(id);
    Verify(image != images.end());
    return image->second;
}

VObj::CUnicodeString CBatchSourceImagesCollection::GetCopyPath(const VObj::CGuid& id) const {
    return FileSystem::MergePath(place.workingFolder, NameOfCopy(id));
}

VObj::COptional<VObj::CGuid> CBatchSourceImagesCollection::FindImageOfFile(VObj::CUnicodeStringView name) {
    const auto id = VObj::CGuid::Parse(FileSystem::GetName(name));
    return id && name == NameOfCopy(*id) ? id : std::nullopt;
}

VObj::CUnicodeString CBatchSourceImagesCollection::GetPassword(const VObj::CGuid& id) const {
    return GetImage(id).password;
}

VObj::CUnicodeString CBatchSourceImagesCollection::GetFilePath(const VObj::CGuid& id) const {
    return IsReference(id) ? GetImage(id).referencePath : GetCopyPath(id);
}

bool CBatchSourceImagesCollection::IsReference(const VObj::CGuid& id) const {
    return !GetImage(id).referencePath.empty();
}

bool CBatchSourceImagesCollection::IsPdfSource(const VObj::CGuid& id) const {
    return GetImage(id).isPdf;
}

void CBatchSourceImagesCollection::MakeCopy(const VObj::CGuid& id) {
    Verify(IsReference(id));
    const VObj::CUnicodeString path = GetCopyPath(id);
    FileSystem::Copy(GetFilePath(id), path, VObj::EBelongs::ToFolder);
    MarkChanged(id);
    images[id].referencePath.clear();
}

void CBatchSourceImagesCollection::MakeCopiesOfReferences() {
    for (const auto& [id, image] : images) {
        if (IsReference(id)) {
            VObj::WarnAndContinue([&] { MakeCopy(id); });
        }
    }
}

void CBatchSourceImagesCollection::BringToRest() {
    if (restlessCopies.empty()) {
        return;
    }
    for (const VObj::CGuid& id : restlessCopies) {
        if (Has(id) && FileSystem::AccessFile(GetCopyPath(id))) {
            VObj::CFile(GetCopyPath(id), VObj::EOpen::Read, VObj::EBelongs::ToFolder).Flush();
        }
    }
    VObj::SystemCalls::SyncFolderOf(GetCopyPath(*restlessCopies.begin()));
    restlessCopies.clear();  // after a failure the next checkpoint tries again
}

// References

void CBatchSourceImagesCollection::AddReference(const VObj::CGuid& id) const {
    Verify(Has(id));
    if (++references[id] == 1) {
        changedReferences.insert(id);
    }
}

void CBatchSourceImagesCollection::RemoveReference(const VObj::CGuid& id) const {
    const auto reference = references.find(id);
    Verify(reference != references.end());
    if (--reference->second == 0) {
        references.erase(reference);
        changedReferences.insert(id);
    }
}

/// Locks the images that this session refers to, and no others.
void CBatchSourceImagesCollection::UpdateLocks() {
    for (const VObj::CGuid& id : std::exchange(changedReferences, {})) {
        if (!Has(id)) {
            continue;
        }
        const CBatchLockKey key = GetImage(id).Key();
        if (IsReferenced(id) && !locks.IsLockedBySession(key)) {
            locks.AddLock(key);
        } else if (!IsReferenced(id) && locks.IsLockedBySession(key)) {
            locks.RemoveLock(key);
        }
    }
}

VObj::CArray<VObj::CUnicodeString> CBatchSourceImagesCollection::RemoveUnreferenced(const CIds& usedByPages) {
    UpdateLocks();
    VObj::CArray<VObj::CUnicodeString> copies;
    const auto remove = [&](const CImages::value_type& entry) {
        const auto& [id, image] = entry;
        if (usedByPages.contains(id) || locks.IsLocked(image.Key())) {
            return false;
        }
        if (image.referencePath.empty()) {
            copies.push_back(GetCopyPath(id));
        }
        return true;
    };
    if (std::erase_if(images, remove) > 0) {
        idsBySize.reset();
        const auto isGone = [this](const CSlot& slot) { return !Has(slot.id); };
        const auto first = std::ranges::find_if(slots, isGone);
        firstChanged = std::min(firstChanged, static_cast<std::size_t>(first - slots.begin()));
        std::erase_if(slots, isGone);
        record.MarkChanged();
    }
    return copies;
}

void CBatchSourceImagesCollection::CopyFrom(const CBatchSourceImagesCollection& source, const CIds& usedByPages) {
    Verify(images.empty());
    lastNumber = source.lastNumber;
    idsBySize.reset();
    for (const auto& [id, image] : source.images) {
        if (!usedByPages.contains(id)) {
            continue;
        }
        images.emplace(id, image);
        slots.push_back({id});
        if (!image.referencePath.empty() || IsForeign(source.GetCopyPath(id))) {
            continue;
        }
        try {
            FileSystem::Copy(source.GetCopyPath(id), GetCopyPath(id), VObj::EBelongs::ToFolder);
        } catch (const VObj::CFileException& exception) {
            if (exception.Cause() != VObj::EFileCause::FileNotFound) {
                throw;
            }
            VObj::Warning(exception);
        }
    }
    record.MarkChanged();
}

// The table

void CBatchSourceImagesCollection::CImage::Serialize(VObj::CArchive& archive) {
    archive.Serialize(number, pdfIdentity);
    for (uint8_t& byte : digest) {
        archive.Serialize(byte);
    }
    archive.Serialize(fileSize);
    SerializeUtf8String(archive, referencePath);
    archive.Serialize(isPdf, isTemporary);
}

/// The table of locks, which follows this one in the header, is brought up to date first.
void CBatchSourceImagesCollection::Serialize(VObj::CArchive& archive) {
    if (archive.IsStoring()) {
        UpdateLocks();
    }
    record.Serialize(archive, CFastSerializeHelper::EGrowth::Doubling, [&](auto content) {
        if (archive.IsStoring()) {
            Store(archive, content == CFastSerializeHelper::EContent::Moved);
        } else {
            Load(archive);
        }
    });
}

void CBatchSourceImagesCollection::MarkChanged(const VObj::CGuid& id) {
    const auto slot = std::ranges::find(slots, id, &CSlot::id);
    firstChanged = std::min(firstChanged, static_cast<std::size_t>(slot - slots.begin()));
    record.MarkChanged();
}

void CBatchSourceImagesCollection::Store(VObj::CArchive& archive, bool isWhole) {
    const int64_t start = archive.Position();
    archive.Serialize(lastNumber);
    archive.SerializeCount(slots.size());
    const std::size_t first = isWhole ? 0 : firstChanged;
    if (first > 0) {
        archive.Seek(start + slots[first - 1].end);
    }
    for (CSlot& slot : std::span(slots).subspan(first)) {
        archive.Serialize(slot.id, images.at(slot.id));
        slot.end = archive.Position() - start;
    }
    firstChanged = slots.size();
}

void CBatchSourceImagesCollection::Load(VObj::CArchive& archive) {
    const int64_t start = archive.Position();
    const auto storedLastNumber = archive.Load<int32_t>();
    constexpr std::size_t leastSize = 50;
    VObj::CArray<CSlot> storedSlots(archive.SerializeCount(0, leastSize));
    CImages stored;
    std::set<int32_t> numbers;
    for (CSlot& slot : storedSlots) {
        CImage image;
        archive.Serialize(slot.id, image);
        slot.end = archive.Position() - start;
        archive.Check(image.number > 0 && image.number <= storedLastNumber && numbers.insert(image.number).second);
        if (const auto known = images.find(slot.id); known != images.end()) {
            image.password = known->second.password;
        }
        archive.Check(stored.emplace(slot.id, std::move(image)).second);
    }
    // An image that could not be stored, or that others have removed, takes its lock along.
    for (const auto& [id, image] : images) {
        if (!stored.contains(id) && locks.IsLockedBySession(image.Key())) {
            locks.RemoveLock(image.Key());
        }
    }
    lastNumber = storedLastNumber;
    images = std::move(stored);
    slots = std::move(storedSlots);
    firstChanged = slots.size();
    idsBySize.reset();
}

}  // namespace Kavari
