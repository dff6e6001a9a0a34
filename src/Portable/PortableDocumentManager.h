#pragma once

#include <Kavari/IPortableDocumentManager.h>

namespace Kavari {

/// See IPortableDocumentManager.h. It keeps nothing between calls.
class CPortableDocumentManager final : public IPortableDocumentManager {
public:
    CPortableDocument CreatePortablePages(IDocument& document, TPortableImageMode imageMode, CPortableDataFlags flags,
                                          VObj::COptional<int32_t> budget) override;
    void CreatePortablePage(IDocumentPage& page, VObj::CArchive& archive, CPortableDataFlags flags) override;
    CSinglePortablePage CreatePortablePageParts(IDocumentPage& page, TPortableImageMode imageMode,
                                                CPortableDataFlags flags) override;
    CPortablePart CreatePortableDocumentOcrData(IDocument& document) override;
    CPortablePart CreatePortableDocumentOptions(IDocument& document) override;
    CExportPageParts CreateExportPageParts(IDocumentPage& page, TPortableImageMode imageMode) override;

    void ImportDocument(IDocument& document, const CPortableDocument& source,
                        IPortableDocumentPartsProvider* provider) override;
    void ApplyPortablePageData(IDocumentPage& page, const CPortableDocumentPage& parts,
                               const CPortablePart& documentAuxData) override;
    VObj::CPtr<IDocumentPage> InsertPortablePage(IDocument& document, const CPortableDocumentPage& page,
                                                 const CPortablePageSources& sources, int32_t insertIndex) override;
    VObj::CPtr<IDocumentPage> InsertStoredPortablePage(IDocument& document, VObj::CArchive& archive,
                                                       int32_t insertIndex) override;
};

}  // namespace Kavari
