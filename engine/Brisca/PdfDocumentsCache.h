#pragma once

#include <Brisca/IPdfDocumentsCache.h>

#include <VObj/Base/Values.h>

namespace Brisca {

/// Keeps the file that was asked for last, open and with its page reader, a process of 17 MB: most often the next page
/// comes from it, too.
class CPdfDocumentsCache final : public IPdfDocumentsCache {
public:
    VObj::CPtr<AuxInfo::IDocumentAuxData> GetDocumentAuxData(VObj::CUnicodeStringView path,
                                                             VObj::CUnicodeStringView password) override;
    bool IsEmpty() const override { return !last.auxData; }
    void Clear() override { last = {}; }
    void OnPageDone() override {}
    void ReleaseFile(VObj::CUnicodeStringView path) override;

private:
    struct CKnownFile {
        VObj::CUnicodeString path;
        VObj::CTime changeTime;
        VObj::CPtr<AuxInfo::IDocumentAuxData> auxData;
    };
    CKnownFile last;
};

}  // namespace Brisca
