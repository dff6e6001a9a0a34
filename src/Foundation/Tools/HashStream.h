#pragma once

#include "Foundation/Tools/Hashes.h"

#include <VObj/Archive/Archive.h>

/// Hashes of stored objects, taken while they are stored, without keeping the bytes:
///
///     CHashStream<CMD5Context> stream;
///     region.Serialize(stream.Archive());
///     const CMD5Context::Hash hash = stream.GetHash();
namespace VeskTools {

/// A file that feeds a hash with what is written and keeps nothing. It can only be written from
/// its start to its end; everything else is an internal error.
template <class Context>
class CHashFileCalculator final : public VObj::CBaseFile {
public:
    auto GetHash() { return context.GetHash(); }

    const VObj::CUnicodeString& GetFileName() const override { return name; }
    int64_t GetPosition() const override { return length; }
    int64_t GetLength() const override { return length; }
    void Seek(int64_t position) override { VObj::Verify(position == length); }
    void SetLength(int64_t newLength) override { VObj::Verify(newLength == length); }
    std::size_t Read(void*, std::size_t) override { VObj::GenerateInternalError(); }
    void Write(const void* bytes, std::size_t count) override {
        context.Update(bytes, count);
        length += static_cast<int64_t>(count);
    }

private:
    Context context;
    int64_t length = 0;
    VObj::CUnicodeString name = u"<hash>";
};

/// A storing archive over such a file.
template <class Context, class ArchiveOfKind = VObj::CArchive>
class CHashStream {
public:
    VObj::CArchive& Archive() noexcept { return archive; }
    /// The hash of all that was stored; nothing may be stored afterwards.
    auto GetHash() {
        archive.Close();
        return file.GetHash();
    }

private:
    CHashFileCalculator<Context> file;
    ArchiveOfKind archive{file, VObj::CArchive::EDirection::Storing};
};

}  // namespace VeskTools
