#pragma once

#include "Foundation/Serialization/MultiFileFile.h"

namespace Kavari {

/// How the storages use a container: they open it, read or write a few objects and close it again.
/// The container outlives the accessor. Waits up to ten seconds for files that somebody else holds.
class CMultiFileDataAccessor {
public:
    CMultiFileDataAccessor() = default;
    CMultiFileDataAccessor(const CMultiFileDataAccessor&) = delete;
    CMultiFileDataAccessor& operator=(const CMultiFileDataAccessor&) = delete;
    /// Gives up what was changed without `Close`.
    ~CMultiFileDataAccessor();

    /// Opens the container to read, or, with any other mode, to update files that are made when missing.
    void Open(CMultiFileFile& file, VObj::CUnicodeStringView headerPath, VObj::CUnicodeStringView dataPath,
              VObj::EOpen mode);
    /// Makes the changes permanent, or raises and has changed nothing.
    void Close();
    /// See `CMultiFileFile::Flush`.
    void Flush() { Container().Flush(); }

    bool Has(uint32_t id) const { return Container().Has(id); }
    VObj::CArray<uint32_t> GetIds() const { return Container().GetIds(); }
    void Remove(uint32_t id) { Container().Remove(id); }
    void Rename(uint32_t from, uint32_t to) { Container().Rename(from, to); }
    VObj::CPtr<CBufferedObject> ReadObject(uint32_t id, VObj::CUnicodeStringView className) {
        return Container().ReadObject(id, className);
    }
    void WriteObject(uint32_t id, const CBufferedObject& object) { Container().WriteObject(object, id, true); }

    /// Who waits while files are busy, in the whole process; null, as at the start, just sleeps.
    static void SetBusyFileCallback(VeskTools::IBusyFileCallback* callback) noexcept;

private:
    CMultiFileFile* container = nullptr;

    CMultiFileFile& Container() const;
};

}  // namespace Kavari
