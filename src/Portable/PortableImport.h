#pragma once

#include "Portable/PortablePageAdder.h"

namespace Kavari {

/// Fills a document that has no pages from a portable one. When anything fails, it has none afterwards either, and its
/// options are as they were.
class CPortableImport {
public:
    /// The provider may be null. All must outlive this.
    CPortableImport(CBatch& targetDocument, const CPortableDocument& portableDocument,
                    IPortableDocumentPartsProvider* partsProvider);

    void Run();

private:
    CBatch& document;
    const CPortableDocument& source;
    IPortableDocumentPartsProvider* const provider;
    /// Of the files that pages come from. What the provider has given is kept.
    VObj::CArray<CPortablePart> documentAuxData;
    VObj::CArray<std::unique_ptr<CPortableSourceFile>> sourceFiles;

    void CheckIndexes() const;
    void AddPage(CPortablePageAdder& adder, int32_t index);
    /// Asks the provider for a part that isn't there.
    CPortablePart Complete(CPortablePart part, int32_t pageIndex, TPortablePagePartKind kind) const;
};

}  // namespace Kavari
