#pragma once

#include "OcrExport/Page/PageModel.h"

namespace OcrExport {

/// A table at the end of a page, as long as the next page may go on with it.
class COpenTable {
public:
    /// Whether a table can be written when the picture of its page is gone.
    static bool CanWait(const CBlock& table);

    COpenTable(const CPage& ownPage, CBlock ownTable);

    /// Takes the rows of a block at the start of the next page, if that is a table which goes on with this one. Answers
    /// how many of its first rows repeat those of this one and aren't taken; nothing for any other block.
    VObj::COptional<int32_t> TakeRows(const CPage& nextPage, const CBlock& block);

    /// That of the first rows, without its picture and blocks.
    const CPage& GetPage() const noexcept { return page; }
    const CBlock& Get() const noexcept { return table; }

private:
    CPage page;
    CBlock table;

    int32_t CountRepeatedRows(const CBlock& other) const;
    bool HasSameColumns(const CBlock& other) const;
    void AddRows(CBlock other, int32_t firstRow);
};

}  // namespace OcrExport
