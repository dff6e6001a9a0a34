/// A container (MultiFileFile.cpp), "synCache.hdr" and "synCache.dat". Stream 0 is the index:
///
///     version        0
///     groups         their count as int32, and of each:
///       key            int32
///       pages          their count as int32, and the id of each
///       stream         uint32, the stream with the group's properties
///     next stream    uint32, for the next new group

#include "Document/DocumentSynthesis/DocumentSynthesisCache.h"

#include "Foundation/Damage.h"

#include <VObj/Files/FileSystem.h>

#include <set>

namespace Kavari {

using VObj::CArchive;
using VObj::Verify;

static constexpr uint32_t IndexStream = 0;

void CDocumentSynthesisCache::Open(VObj::CUnicodeStringView folder) {
    Verify(!IsOpen());
    VObj::FileSystem::MakeDir(folder, VObj::EBelongs::ToFolder);
    container.Open(VObj::FileSystem::MergePath(folder, u"synCache.hdr"),
                   VObj::FileSystem::MergePath(folder, u"synCache.dat"), VObj::EOpen::UpdateOrCreate,
                   VeskTools::CBusyFileAccessSettings(1000));
    VObj::CRollback closing([this] { container.Close(); });
    groups.clear();
    nextStream = 1;
    if (container.Has(IndexStream) && !ReadUnlessDamaged([this] { LoadIndex(); })) {
        groups.clear();
        for (const uint32_t stream : container.GetIds()) {
            nextStream = std::max(nextStream, stream + 1);
        }
    }
    closing.Commit();
}

void CDocumentSynthesisCache::SerializeIndex(CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(groups, nextStream);
}

void CDocumentSynthesisCache::LoadIndex() {
    VObj::CMemoryFile index = container.ReadStream(IndexStream);
    CArchive archive(index, CArchive::EDirection::Loading);
    ReadOfKnownVersion(archive.Name(), [&] { SerializeIndex(archive); });
    std::set<uint32_t> streams{IndexStream};
    for (const auto& group : groups) {
        archive.Check(group.stream < nextStream && streams.insert(group.stream).second);
    }
}

IPropertySet& CDocumentSynthesisCache::GetProperties(std::size_t group) {
    Verify(IsOpen() && group < groups.size());
    auto& [key, pages, stream, properties] = groups[group];
    if (!properties) {
        auto loaded = VObj::Make<CCreatablePropertySet>();
        if (container.Has(stream)) {
            container.ReadObject(stream, u"Kavari.CreatablePropertySet")->LoadObject(*loaded);
        }
        properties = std::move(loaded);
    }
    return *properties;
}

void CDocumentSynthesisCache::Clear() {
    Verify(IsOpen());
    groups.clear();
    std::ranges::for_each(container.GetIds(), [this](uint32_t stream) { container.Remove(stream); });
}

void CDocumentSynthesisCache::Store() {
    for (const auto& group : groups) {
        if (group.properties) {
            container.WriteObject(CBufferedObject(group.properties.Get()), group.stream, true);
        }
    }
    VObj::CMemoryFile index;
    CArchive archive(index, CArchive::EDirection::Storing);
    SerializeIndex(archive);
    archive.Close();
    container.WriteStream(index, IndexStream, true);
}

void CDocumentSynthesisCache::Close(bool isSaved) {
    Verify(IsOpen());
    VObj::CRollback closing([this] { container.Close(); });
    if (isSaved) {
        Store();
    }
    groups.clear();
    closing.Commit();
    container.Close();
    container.Rest();
}

}  // namespace Kavari
