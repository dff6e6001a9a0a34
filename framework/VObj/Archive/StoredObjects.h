#pragma once

#include <VObj/Archive/Archive.h>

/// Objects by their stored bytes: copied, compared, and created from data.
namespace VObj {

/// What the object's `Serialize` writes, and nothing else.
VOBJ_API CBytes StoredBytes(const IObject& object);
/// Loads the object from such bytes; `name` stands in reports of damaged data.
VOBJ_API void LoadStoredBytes(IObject& object, std::span<const uint8_t> bytes, CUnicodeString name);

/// A new object of the same registered class with the same stored data.
VOBJ_API CPtr<IObject> DuplicateObject(const IObject& object);
/// Loads the target from what the source stores.
VOBJ_API void CopyObject(const IObject& source, IObject& target);
VOBJ_API bool IsEqualBySerialization(const IObject& a, const IObject& b);

/// Creates an object of a class that stored data names. A name that stored data may not use
/// raises ERR_BAD_ARCHIVE with the archive's name.
VOBJ_API CPtr<IObject> CreateStoredObject(CUnicodeStringView className, CUnicodeStringView archiveName);

/// Held while one object inside another is stored or loaded. Objects nested too deeply for the stack
/// are refused: on storing, where they may form a ring, as an internal error, on loading as damaged.
class VOBJ_API CNestingScope {
public:
    explicit CNestingScope(const CArchive& archive);
    CNestingScope(const CNestingScope&) = delete;
    CNestingScope& operator=(const CNestingScope&) = delete;
    ~CNestingScope();
};

}  // namespace VObj
