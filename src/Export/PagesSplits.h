#pragma once

#include <Kavari/IExportPagesSplit.h>

/// How the library itself divides pages into files; IExportPagesSplit.h has the names.
namespace Kavari {

/// "Kavari.SingleFileSplit"
class CSingleFileSplit final : public IExportPagesSplit {
public:
    CPagesSplit Split(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path) override;
};

/// "Kavari.FilePerPageSplit". A debug option adds some of the following pages to each file.
class CFilePerPageSplit final : public IExportPagesSplit {
public:
    CPagesSplit Split(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path) override;
};

/// "Kavari.FileOnBlankPageSplit". A page that was never recognised can't be told from a blank one: it is in no file,
/// and a warning names it.
class CFileOnBlankPageSplit final : public IExportPagesSplit {
public:
    CPagesSplit Split(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path) override;
};

/// "Kavari.WithImageFileNamesSplit". A page that comes from no file has one of its own, and a warning names it.
class CWithImageFileNamesSplit final : public IExportPagesSplit {
public:
    CPagesSplit Split(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path) override;
};

}  // namespace Kavari
