#pragma once

#include "OcrExport/Page/PageModel.h"

#include <map>

namespace OcrExport {

enum class ENumbering { Bullets, Numbers, SmallLetters, CapitalLetters };

/// An item of a list, whose marker formats write by themselves.
struct CListItem {
    ENumbering numbering = ENumbering::Bullets;
    /// From 0.
    int32_t level = 0;
    int32_t number = 1;
    /// Of the list in the document, from 1: the numbers of a list follow each other.
    int32_t list = 1;
    bool isFirst = true;
    /// What stands around the number, or the bullet itself.
    VObj::CUnicodeString before;
    VObj::CUnicodeString after;
    /// How much of the paragraph it is, with the blank behind it.
    int32_t markerLength = 0;
    /// Whether that is in bold letters, whatever the text behind it looks like.
    bool isBold = false;

    VObj::CUnicodeString MakeMarker() const;
};

/// Reads the paragraphs of a document in their order.
class CListReader {
public:
    /// Nothing for a paragraph that is no item.
    VObj::COptional<CListItem> Next(const CParagraph& paragraph);
    /// The first item of each list so far, which says how it is numbered.
    const VObj::CArray<CListItem>& GetLists() const noexcept { return lists; }

private:
    /// The last item of each list that may go on, by its level and marks.
    std::map<std::tuple<int32_t, ENumbering, VObj::CUnicodeString, VObj::CUnicodeString>, CListItem> open;
    VObj::CArray<CListItem> lists;
};

/// Takes as many characters off the beginning.
void RemoveBeginning(VObj::CArray<CRun>& runs, int32_t length);

}  // namespace OcrExport
