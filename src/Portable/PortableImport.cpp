#include "Portable/PortableImport.h"

#include "Document/Batch/BatchLock.h"
#include "Document/Pages/BatchPages.h"
#include "Foundation/ForeignCalls.h"
#include "Portable/PortableDocumentData.h"

#include <Kavari/IDocumentOptions.h>
#include <VObj/Archive/StoredObjects.h>

namespace Kavari {

using Part = TPortablePagePartKind;

CPortableImport::CPortableImport(CBatch& targetDocument, const CPortableDocument& portableDocument,
                                 IPortableDocumentPartsProvider* partsProvider)
    : document(targetDocument),
      source(portableDocument),
      provider(partsProvider),
      documentAuxData(source.documentAuxData),
      sourceFiles(source.sourceImages.size()) {}

void CPortableImport::CheckIndexes() const {
    const auto isIndex = [](int32_t index, const auto& list) { return index >= -1 && index < std::ssize(list); };
    for (const CPortableDocumentPage& page : source.pages) {
        if (!isIndex(page.documentAuxDataIndex, documentAuxData) || !isIndex(page.sourceImageIndex, sourceFiles)) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, u"<CPortableDocumentPage>");
        }
    }
}

/// The document's data and options come last: until then nothing has changed that isn't easily taken back.
void CPortableImport::Run() {
    CheckIndexes();
    const auto ocrData = OpenPart<CPortableDocumentOcrData>(source.ocrData);
    const auto options =
        source.options ? OpenPart<IDocumentOptions>(source.options, u"Kavari.DocumentOptions") : nullptr;
    VObj::CRollback removing([this] { document.Pages().DeletePages(document.Pages().GetAllPages()); });
    CPortablePageAdder adder(document, nullptr, true);
    for (int32_t index = 0; index < std::ssize(source.pages); ++index) {
        AddPage(adder, index);
    }
    adder.Flush();
    MakeStoredIdsUnique(document);
    {
        CEntireDocumentData& data = document.EntireDocumentData();
        const CEntireDocumentDataLock lock(data, true, CEntireDocumentDataParts::All());
        ocrData->ApplyTo(data);
        if (ocrData->NeedsPages()) {
            data.SynthesisData().UpdateGlobalDataPages();
        }
    }
    if (options) {
        VObj::CopyObject(*options, document.GetOptions());
    }
    removing.Commit();
    VObj::WarnAndContinue([this] { LookIntoPdfFiles(document, document.Pages().GetPages()); });
}

CPortablePart CPortableImport::Complete(CPortablePart part, int32_t pageIndex, Part kind) const {
    if (part || provider == nullptr) {
        return part;
    }
    return CallForeign([&] { return provider->GetPortablePart(pageIndex, kind); });
}

void CPortableImport::AddPage(CPortablePageAdder& adder, int32_t index) {
    CPortableDocumentPage parts = source.pages[static_cast<std::size_t>(index)];
    parts.attributes = Complete(parts.attributes, index, Part::Attributes);
    parts.imageDocument = Complete(parts.imageDocument, index, Part::ImageDocument);
    parts.ocrData = Complete(parts.ocrData, index, Part::OcrData);
    parts.pageAuxData = Complete(parts.pageAuxData, index, Part::PageAuxData);
    parts.propertySet = Complete(parts.propertySet, index, Part::PropertySet);

    CPortablePart auxData;
    if (parts.documentAuxDataIndex >= 0) {
        CPortablePart& known = documentAuxData[static_cast<std::size_t>(parts.documentAuxDataIndex)];
        known = Complete(known, index, Part::DocumentAuxData);
        auxData = known;
    }
    CPortableSourceFile* file = nullptr;
    if (parts.sourceImageIndex >= 0) {
        const auto place = static_cast<std::size_t>(parts.sourceImageIndex);
        if (!sourceFiles[place]) {
            sourceFiles[place] =
                std::make_unique<CPortableSourceFile>(Complete(source.sourceImages[place], index, Part::SourceImage));
        }
        file = sourceFiles[place].get();
    }
    adder.Add(parts, auxData, file);
}

}  // namespace Kavari
