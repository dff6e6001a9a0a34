#include <VObj/Archive/StoredObjects.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace VObj {

namespace {

constexpr int DeepestNesting = 200;
constinit thread_local int nesting = 0;

/// Somebody else's bytes, to be read only.
class CBytesFile final : public CBaseFile {
public:
    CBytesFile(std::span<const uint8_t> content, CUnicodeString fileName) : bytes(content), name(std::move(fileName)) {}

    const CUnicodeString& GetFileName() const override { return name; }
    int64_t GetPosition() const override { return position; }
    void Seek(int64_t newPosition) override { position = newPosition; }
    int64_t GetLength() const override { return static_cast<int64_t>(bytes.size()); }
    void SetLength(int64_t) override { GenerateInternalError(); }
    void Write(const void*, std::size_t) override { GenerateInternalError(); }
    std::size_t Read(void* buffer, std::size_t count) override {
        const auto rest = bytes.subspan(std::min(static_cast<std::size_t>(position), bytes.size()));
        const std::size_t taken = std::min(count, rest.size());
        std::copy_n(rest.begin(), taken, static_cast<uint8_t*>(buffer));
        position += static_cast<int64_t>(taken);
        return taken;
    }

private:
    std::span<const uint8_t> bytes;
    CUnicodeString name;
    int64_t position = 0;
};

}  // namespace

CBytes StoredBytes(const IObject& object) {
    CMemoryFile file(GetObjectClassName(object));
    CArchive archive(file, CArchive::EDirection::Storing);
    const CNestingScope scope(archive);
    archive.Store(object);
    archive.Close();
    return file.Detach();
}

void LoadStoredBytes(IObject& object, std::span<const uint8_t> bytes, CUnicodeString name) {
    CBytesFile file(bytes, std::move(name));
    CArchive archive(file, CArchive::EDirection::Loading);
    const CNestingScope scope(archive);
    archive.Serialize(object);
}

CPtr<IObject> DuplicateObject(const IObject& object) {
    CPtr<IObject> copy = DoCreateObject(GetObjectClassName(object));
    CopyObject(object, *copy);
    return copy;
}

void CopyObject(const IObject& source, IObject& target) {
    if (&source != &target) {
        LoadStoredBytes(target, StoredBytes(source), GetObjectClassName(source));
    }
}

bool IsEqualBySerialization(const IObject& a, const IObject& b) {
    return &a == &b || StoredBytes(a) == StoredBytes(b);
}

CPtr<IObject> CreateStoredObject(CUnicodeStringView className, CUnicodeStringView archiveName) {
    if (!IsStorableClassName(className)) {
        GenerateCheck(ERR_BAD_ARCHIVE, archiveName);
    }
    return DoCreateObject(className);
}

CNestingScope::CNestingScope(const CArchive& archive) {
    if (nesting == DeepestNesting) {
        Verify(archive.IsLoading());
        archive.RaiseBadArchive();
    }
    ++nesting;
}

CNestingScope::~CNestingScope() {
    --nesting;
}

}  // namespace VObj
