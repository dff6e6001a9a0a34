#pragma once

#include <Brisca/IPdfDocumentsCache.h>

#include <VObj/Base/Values.h>

namespace Brisca {

/// No file stays open: what is kept of one is small, and complete.
class CPdfDocumentsCache final : public IPdfDocumentsCache {
public:
    VObj::CPtr<AuxInfo::IDocumentAuxData> GetDocumentAuxData(VObj::CUnicodeStringView path,
                                                             VObj::CUnicodeStringView password) override;
    bool IsEmpty() const override { return files.empty(); }
    void Clear() override { files.clear(); }
    void OnPageDone() override {}
    void ReleaseFile(VObj::CUnicodeStringView path) override;

private:
    struct CKnownFile {
        VObj::CTime changeTime;
        VObj::CPtr<AuxInfo::IDocumentAuxData> auxData;
    };
    VObj::CMap<VObj::CUnicodeString, CKnownFile> files;
};

}  // namespace Brisca
