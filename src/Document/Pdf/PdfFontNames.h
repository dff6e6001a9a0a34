#pragma once

#include <Kavari/PageIds.h>

#include <VObj/Archive/Archive.h>

#include <map>
#include <set>

namespace Kavari {

/// The fonts of the PDF files that a document's pages come from: a table of its header, changed under its lock.
class CPdfFontNamesHolder {
public:
    VObj::CArray<VObj::CUnicodeString> GetNames() const;
    void AddPageFontNames(CPageId page, const VObj::CArray<VObj::CUnicodeString>& fonts);
    void RemovePages(const std::set<CPageId>& pages);
    /// Pages have got other ids.
    void ChangeIds(const std::map<CPageId, CPageId>& newIds);

    /// The names, each with the ids of the pages that use it.
    void Serialize(VObj::CArchive& archive) { archive.Serialize(names); }

private:
    VObj::CMap<VObj::CUnicodeString, VObj::CArray<CPageId>> names;
};

}  // namespace Kavari
