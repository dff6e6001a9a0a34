#pragma once

#include <VObj/Archive/Archive.h>

/// The numbers that tell pages apart, each of a type of its own so that none is taken for another.
/// Neither is the page number that users see: that one is an int32_t from 1 up.
namespace Kavari {

template <class Kind>
struct TPageKey {
    uint32_t value = 0;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(value); }
    friend auto operator<=>(const TPageKey&, const TPageKey&) = default;
};

/// Given to a page when it is created, and never to another page of the document. The collection is
/// ordered by it; the page's folder and its locks are named after it.
using CPageId = TPageKey<struct CPageIdKind>;

/// By which document-wide data find a page. A new page has the same number here as in its page id; pages
/// that were taken over from elsewhere may not.
using CStoredPageId = TPageKey<struct CStoredPageIdKind>;

}  // namespace Kavari
