#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// What a page, a block, an extracted object or a source document is known by for good. A new
/// identifier stands for none, as does the all-zero GUID.
class CGuidBasedIdentifier {
public:
    CGuidBasedIdentifier() = default;
    explicit CGuidBasedIdentifier(const VObj::CGuid& value) : guid(value) {}
    static CGuidBasedIdentifier Create() { return CGuidBasedIdentifier(VObj::CGuid::Create()); }

    bool IsNull() const noexcept { return guid.IsNull(); }
    const VObj::CGuid& Guid() const noexcept { return guid; }

    /// Version 0, the GUID.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(guid);
    }

    friend auto operator<=>(const CGuidBasedIdentifier&, const CGuidBasedIdentifier&) = default;

private:
    VObj::CGuid guid;
};

using CUniquePageId = CGuidBasedIdentifier;

}  // namespace Kavari
