/// A container (MultiFileFile.cpp) for each kind of item: STEM.hdr with the table and STEM.dat with the items. A page's
/// id is the number of its stream, which holds what the item's `Serialize` wrote.
///
/// Items that belong together lie in several containers, each of which is changed by itself. So they are replaced in
/// three steps, and a process that is killed leaves the page between two of them:
///
///   1. The new items are stored beside the old ones, in streams of their own (`NewOf`). Nobody looks at them.
///   2. The container of layouts gets the new layout and, in one commit with it, a stream that names the kinds of the
///      other new items. From here on these are the page's.
///   3. Each of them takes the place of the old one, and that stream goes.
///
/// Where the layout changes with the texts, each step has reached the disk before the next one begins, or a loss of
/// power could leave blocks without their texts. Nothing waits for the disk where texts change alone.
///
/// A page that has none of them yet gets them at once.
///
/// The stream of step 2 is
///
///     version    0
///     replaced   the kinds whose new streams count, a bit for each
///     removed    the kinds whose new streams say that the page has no such item any more; they are empty

#include "Document/Storage/BatchPagesJointDataStorage.h"

#include "Foundation/Damage.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/LoggedFile.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;
using VObj::EOpen;
using VObj::Verify;

namespace {

/// Where step 2 is made.
constexpr auto Decisive = TStorageInternalDataType::Layout;

/// The stream of a page's new item. No page has such an id: they are counted up from 0, and a few passing ones down
/// from the last. So the first two bits tell what a stream is.
constexpr uint32_t NewOf(CPageId page) {
    return page.value ^ 0x80000000;
}
constexpr CPageId PageOf(uint32_t stream) {
    return {stream >> 30 == 2 ? stream ^ 0x80000000 : stream};
}

/// For streams that are no objects.
constexpr const char16_t* StreamName = u"replacement";

VObj::CPtr<CBufferedObject> MakeStream(VObj::CBytes bytes) {
    VObj::CMemoryFile file(std::move(bytes));
    auto stream = VObj::Make<CBufferedObject>();
    stream->AttachData(file, StreamName);
    return stream;
}

void RemoveIfThere(CMultiFileDataAccessor& container, uint32_t stream) {
    if (container.Has(stream)) {
        container.Remove(stream);
    }
}

}  // namespace

struct CBatchPagesJointDataStorage::CReplacement {
    CStorageInternalDataTypes replaced;
    CStorageInternalDataTypes removed;
    /// Whether the layout changes, too, as far as it is known.
    bool isLaidOutAnew = true;

    CStorageInternalDataTypes Types() const noexcept { return replaced | removed; }

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(replaced, removed);
    }
    void Store(CMultiFileDataAccessor& container, CPageId page) {
        if (Types().IsEmpty()) {
            RemoveIfThere(container, NewOf(page));
            return;
        }
        VObj::CMemoryFile file;
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        archive.Serialize(*this);
        archive.Close();
        container.WriteObject(NewOf(page), *MakeStream(file.Detach()));
    }
    /// Empty when nothing is being replaced, or nobody can tell any more what was.
    static CReplacement Load(CMultiFileDataAccessor& container, CPageId page) {
        CReplacement replacement;
        const bool isSound = !container.Has(NewOf(page)) || ReadUnlessDamaged([&] {
            VObj::CMemoryFile file(*container.ReadObject(NewOf(page), StreamName)->GetData(), StreamName);
            VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
            archive.Serialize(replacement);
        });
        return isSound ? replacement : CReplacement();
    }
};

/// Opens the container of a kind; false when there is none to be read or changed.
bool CBatchPagesJointDataStorage::Open(CMultiFileDataAccessor& accessor, TStorageInternalDataType type, EOpen mode) {
    if (!gathered.empty()) {
        StoreGathered();
    }
    const CPageItem& item = GetPageItem(type);
    Verify(kinds.Has(type) && !item.className.empty());
    const VObj::CUnicodeString path = FileSystem::MergePath(folder, item.stem);
    const VObj::CUnicodeString header = path + u".hdr";
    const VObj::CUnicodeString data = path + u".dat";
    if (mode == EOpen::UpdateOrCreate) {
        FileSystem::MakeDir(folder, VObj::EBelongs::ToFolder);
    } else if (mode == EOpen::Update || !containers.contains(type)) {
        if (!FileSystem::AccessFile(header) || !FileSystem::AccessFile(data)) {
            return false;
        }
    }
    try {
        accessor.Open(containers[type], header, data, mode);
    } catch (const VObj::CFileException& exception) {
        const bool isMissing =
            exception.Cause() == VObj::EFileCause::FileNotFound || exception.Cause() == VObj::EFileCause::PathNotFound;
        if (mode != EOpen::Read || !isMissing) {
            throw;
        }
        return false;  // it was there the last time
    }
    return true;
}

/// The stream that holds a page's item, in the open container of its kind; nothing when the page has none.
VObj::COptional<uint32_t> CBatchPagesJointDataStorage::FindStream(const CMultiFileDataAccessor& container,
                                                                  TStorageInternalDataType type, CPageId page) {
    if (type != Decisive && container.Has(NewOf(page))) {
        const CReplacement replacement = FindReplacement(page, EOpen::Read);
        if (replacement.replaced.Has(type)) {
            return NewOf(page);
        }
        if (replacement.removed.Has(type)) {
            return std::nullopt;
        }
    }
    return container.Has(page.value) ? VObj::COptional(page.value) : std::nullopt;
}

bool CBatchPagesJointDataStorage::Has(TStorageInternalDataType type, CPageId page) {
    CMultiFileDataAccessor container;
    return Open(container, type, EOpen::Read) && FindStream(container, type, page);
}

VObj::CArray<CPageId> CBatchPagesJointDataStorage::FindPages(TStorageInternalDataType type) {
    CMultiFileDataAccessor container;
    VObj::CArray<CPageId> pages;
    if (Open(container, type, EOpen::Read)) {
        for (const uint32_t id : container.GetIds()) {
            if (FindStream(container, type, PageOf(id)) == id) {
                pages.push_back(PageOf(id));
            }
        }
    }
    return pages;
}

VObj::CPtr<CBufferedObject> CBatchPagesJointDataStorage::Read(TStorageInternalDataType type, CPageId page) {
    CMultiFileDataAccessor container;
    if (!Open(container, type, EOpen::Read)) {
        return nullptr;
    }
    const VObj::COptional<uint32_t> stream = FindStream(container, type, page);
    return stream ? container.ReadObject(*stream, GetPageItem(type).className) : nullptr;
}

void CBatchPagesJointDataStorage::Write(TStorageInternalDataType type, CPageId page, const CBufferedObject& item) {
    Verify(item.HasObject());
    CMultiFileDataAccessor container;
    Open(container, type, EOpen::UpdateOrCreate);
    container.WriteObject(page.value, item);
    if (type != Decisive) {
        RemoveIfThere(container, NewOf(page));
    }
    container.Close();
}

void CBatchPagesJointDataStorage::Write(CPageId page, const CItems& items) {
    if (items.size() == 1) {
        const auto& [type, item] = *items.begin();
        item ? Write(type, page, *item) : Delete(page, {type});
        return;
    }
    if (!items.contains(Decisive) || std::ranges::any_of(items, [](const auto& item) { return !item.second; })) {
        Replace(page, items);
        return;
    }
    gathered[page] = items;
    if (!isGathering) {
        StoreGathered();
    }
}

void CBatchPagesJointDataStorage::Replace(CPageId page, const CItems& items) {
    // Damaged containers are only looked at by who may repair them, or nothing could ever be stored again.
    FinishReplacement(page, FindReplacement(page, EOpen::Update));
    CReplacement replacement{.replaced = {}, .removed = {}, .isLaidOutAnew = items.contains(Decisive)};
    Settle(replacement, {Decisive});
    for (const auto& [type, item] : items) {
        CMultiFileDataAccessor container;
        if (type != Decisive && Open(container, type, item ? EOpen::UpdateOrCreate : EOpen::Update) &&
            (item || container.Has(page.value))) {
            container.WriteObject(NewOf(page), item ? *item : *MakeStream({}));
            container.Close();
            (item ? replacement.replaced : replacement.removed).Add(type);
        }
    }
    Settle(replacement, replacement.Types());
    CMultiFileDataAccessor container;
    Open(container, Decisive, EOpen::UpdateOrCreate);
    if (const auto decisive = items.find(Decisive); decisive != items.end()) {
        if (decisive->second) {
            container.WriteObject(page.value, *decisive->second);
        } else {
            RemoveIfThere(container, page.value);
        }
    }
    replacement.Store(container, page);
    container.Close();
    // All is stored. What may fail now is done before items of the page are next replaced together.
    VObj::Swallow<VObj::CException>([&] { FinishReplacement(page, replacement); });
}

/// A page that has none of its items yet has nothing to lose, so one change of each container is enough for all such
/// pages. That of layouts comes first: a page without the others has been analysed and not yet read.
void CBatchPagesJointDataStorage::StoreGathered() {
    std::map<CPageId, CItems> pages = std::exchange(gathered, {});
    CStorageInternalDataTypes others;
    for (const auto& [page, items] : pages) {
        std::ranges::for_each(items, [&](const auto& item) { others.Set(item.first, item.first != Decisive); });
    }
    std::map<TStorageInternalDataType, CMultiFileDataAccessor> opened;
    // Whoever looks for one of the others holds its container while he opens that of the layouts.
    others.ForEach([&](auto type) { Open(opened[type], type, EOpen::UpdateOrCreate); });
    Open(opened[Decisive], Decisive, EOpen::UpdateOrCreate);
    std::erase_if(pages, [&](const auto& each) {
        const CPageId page = each.first;
        const bool isNew = std::ranges::none_of(opened, [&](const auto& container) {
            return container.second.Has(page.value) || container.second.Has(NewOf(page));
        });
        if (isNew) {
            for (const auto& [type, item] : each.second) {
                opened[type].WriteObject(page.value, *item);
            }
        }
        return isNew;
    });
    opened[Decisive].Close();
    others.ForEach([&](auto type) { opened[type].Close(); });
    for (const auto& [page, items] : pages) {
        Replace(page, items);
    }
}

CBatchPagesJointDataStorage::CTogether::CTogether(CBatchPagesJointDataStorage& jointStorage) : storage(jointStorage) {
    Verify(!storage.isGathering);
    storage.isGathering = true;
}

CBatchPagesJointDataStorage::CTogether::~CTogether() {
    storage.isGathering = false;
    storage.gathered.clear();
}

void CBatchPagesJointDataStorage::CTogether::Store() {
    if (!storage.gathered.empty()) {
        storage.StoreGathered();
    }
}

/// Has the step that changed these containers reach the disk, if the next one must wait for that.
void CBatchPagesJointDataStorage::Settle(const CReplacement& replacement, CStorageInternalDataTypes types) {
    if (!replacement.isLaidOutAnew) {
        return;
    }
    types.ForEach([&](auto type) {
        CMultiFileDataAccessor container;
        if (Open(container, type, EOpen::Read)) {
            container.Flush();
        }
    });
}

CBatchPagesJointDataStorage::CReplacement CBatchPagesJointDataStorage::FindReplacement(CPageId page, EOpen mode) {
    CMultiFileDataAccessor container;
    return Open(container, Decisive, mode) ? CReplacement::Load(container, page) : CReplacement();
}

void CBatchPagesJointDataStorage::FinishReplacement(CPageId page, const CReplacement& replacement) {
    if (replacement.Types().IsEmpty()) {
        return;
    }
    Settle(replacement, {Decisive});
    replacement.Types().ForEach([&](auto type) {
        CMultiFileDataAccessor container;
        if (!Open(container, type, EOpen::Update) || !container.Has(NewOf(page))) {
            return;  // done
        }
        if (replacement.replaced.Has(type)) {
            container.Rename(NewOf(page), page.value);
        } else {
            RemoveIfThere(container, page.value);
            container.Remove(NewOf(page));
        }
        container.Close();
    });
    Settle(replacement, replacement.Types());
    CMultiFileDataAccessor container;
    Open(container, Decisive, EOpen::Update);
    CReplacement().Store(container, page);
    container.Close();
}

/// Layouts come last: by them it is known which of the others count.
void CBatchPagesJointDataStorage::Delete(CPageId page, CStorageInternalDataTypes types) {
    constexpr CStorageInternalDataTypes decisive{Decisive};
    (types - decisive).ForEach([&](auto type) {
        CMultiFileDataAccessor container;
        if (Open(container, type, EOpen::Update)) {
            RemoveIfThere(container, page.value);
            RemoveIfThere(container, NewOf(page));
            container.Close();
        }
    });
    CMultiFileDataAccessor container;
    if (types.Has(Decisive) && Open(container, Decisive, EOpen::Update)) {
        RemoveIfThere(container, page.value);
        if (types.Includes(CReplacement::Load(container, page).Types())) {
            RemoveIfThere(container, NewOf(page));
        }
        container.Close();
    }
}

void CBatchPagesJointDataStorage::DeleteAll() {
    containers.clear();
    if (!FileSystem::AccessDir(folder)) {
        return;
    }
    kinds.ForEach([this](auto type) {
        const VObj::CUnicodeString path = FileSystem::MergePath(folder, GetPageItem(type).stem);
        if (FileSystem::AccessFile(path + u".hdr")) {
            VObj::CLoggedFile::Remove(path + u".hdr");
        }
        if (FileSystem::AccessFile(path + u".dat")) {
            FileSystem::Remove(path + u".dat");
        }
        for (const auto& damaged : FileSystem::List(folder, FileSystem::GetName(path) + u".*.damaged*")) {
            FileSystem::Remove(FileSystem::MergePath(folder, damaged.name));
        }
    });
    FileSystem::RemoveLeftovers(folder);
    if (FileSystem::List(folder).empty()) {
        FileSystem::DelDir(folder);
    }
}

void CBatchPagesJointDataStorage::Close() {
    for (auto& [type, container] : containers) {
        container.Rest();
    }
    containers.clear();
}

void CBatchPagesJointDataStorage::CleanUp() {
    kinds.ForEach([this](auto type) {
        const VObj::CUnicodeString path = FileSystem::MergePath(folder, GetPageItem(type).stem);
        if (FileSystem::AccessFile(path + u".hdr.changes")) {
            VObj::Swallow<VObj::CException>([&] {
                CMultiFileFile container;
                container.Open(path + u".hdr", path + u".dat", EOpen::Update, VeskTools::CBusyFileAccessSettings(0));
                container.Close();
                container.Rest();
            });
        }
    });
}

}  // namespace Kavari
