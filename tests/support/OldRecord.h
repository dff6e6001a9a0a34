#pragma once

#include <VObj/Archive/StoredObjects.h>

namespace Tests {

/// Loads bytes that an object stored as if an older version had done so, without the last bytes.
inline void LoadAsOld(VObj::IObject& object, VObj::CBytes bytes, uint8_t version, std::size_t missingSize) {
    bytes.front() = version;
    bytes.resize(bytes.size() - missingSize);
    VObj::LoadStoredBytes(object, bytes, u"old");
}

}  // namespace Tests
