#pragma once

#include <VObj/Archive/Archive.h>

namespace Tests {

/// Writes records as older programs did, value by value.
class CRecordWriter {
public:
    /// Numbers in their own width, all else as archives store it.
    template <class... Values>
    CRecordWriter& Put(const Values&... values) {
        (archive.Store(values), ...);
        return *this;
    }
    /// Small values, which versions are too.
    template <std::same_as<int>... Values>
    CRecordWriter& Small(Values... values) {
        (archive.WriteSmallValue(values), ...);
        return *this;
    }
    CRecordWriter& Text(VObj::CUnicodeStringView text) { return Put(VObj::CUnicodeString(text)); }
    CRecordWriter& Object(const VObj::IObject* object) {
        archive.WriteObject(object);
        return *this;
    }
    CRecordWriter& NoObject() { return Object(nullptr); }
    CRecordWriter& Add(const VObj::CBytes& bytes) {
        archive.Write(bytes.data(), bytes.size());
        return *this;
    }

    VObj::CBytes Finish() {
        archive.Close();
        return file.Detach();
    }

private:
    VObj::CMemoryFile file;
    VObj::CArchive archive{file, VObj::CArchive::EDirection::Storing};
};

}  // namespace Tests
