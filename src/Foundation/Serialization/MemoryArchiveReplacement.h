#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// An archive within another: a block with its length in front, which a reader consumes as a whole,
/// whatever it makes of the content.
///
///     CMemoryArchiveReplacement block(archive);
///     block.Archive().Serialize(name, size);
///     block.Close();
class CMemoryArchiveReplacement {
public:
    /// Works in the direction of the outer archive, which stays untouched by others until the end.
    /// On loading the block is read here.
    explicit CMemoryArchiveReplacement(VObj::CArchive& outerArchive);

    VObj::CArchive& Archive() noexcept { return inner; }
    /// On storing, writes the block to the outer archive; without it nothing is written.
    void Close();

private:
    VObj::CArchive& outer;
    VObj::CMemoryFile file;
    VObj::CArchive inner;
};

}  // namespace Kavari
