/*
 * Holds what page tasks have in common: options, recogniser sessions and, if wanted, a copy of the
 * document's data. In the document's process it borrows the sessions of the document; a loaded
 * copy makes its own on first use. Serialize carries the registered words across, so that both
 * know the same ones.
 */
#include "Document/Background/PageProcessingTaskContext.h"

#include "Document/Batch/Batch.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

/// Without the lock on the data: whoever has it may keep it for long, and leaves the old file or the new one.
VObj::CPtr<TextLayout::IDocumentGlobalData> CopyDocumentData(CBatch& document) {
    CBatchDocumentData& data = document.EntireDocumentData().SynthesisData();
    data.Refresh();
    return VObj::As<TextLayout::IDocumentGlobalData>(VObj::DuplicateObject(*data.GetGlobalData()));
}

}  // namespace

CPageProcessingTaskContext::CPageProcessingTaskContext(CBatch& document, bool needsDocumentData)
    : options(&document.GetOptions()),
      debugOptions(&document.GetDocumentDebugOptions()),
      documentData(needsDocumentData ? CopyDocumentData(document) : nullptr),
      sessions(&document.GetPageSessionHolder()),
      isOfDocument(true) {}

CPageProcessingTaskContext::~CPageProcessingTaskContext() {
    // The document's own sessions are left alone, since they outlive this context and others may
    // use them.
    if (sessions && !isOfDocument) {
        sessions->ClearPdfDocumentsCache();
    }
}

CPageSessionHolder& CPageProcessingTaskContext::GetSessions() {
    if (!sessions) {
        // Made from the options, which therefore must have been set or loaded before.
        sessions = VObj::Make<CPageSessionHolder>(GetRecognizerSessionParams(*options));
    }
    return *sessions;
}

void CPageProcessingTaskContext::Serialize(VObj::CArchive& archive) {
    VObj::Verify(archive.IsLoading() || (options && debugOptions));
    archive.Serialize(options, debugOptions);
    archive.Check(options && debugOptions);
    CRecognizerDictionaries words;
    if (archive.IsStoring() && sessions) {
        words = sessions->GetRecognizerSessionHolder().GetDictionaryData();
    }
    bool hasDocumentData = static_cast<bool>(documentData);
    archive.Serialize(words, hasDocumentData);
    if (archive.IsLoading()) {
        // Loading is for a context made by the default constructor; one that borrows the
        // document's sessions is refused.
        VObj::Verify(!isOfDocument);
        // Sessions from an earlier loading were made with other options. Without words, new ones
        // wait until GetSessions is called.
        sessions = nullptr;
        if (!words.empty()) {
            GetSessions().GetRecognizerSessionHolder().ImportDictionaryData(words);
        }
        documentData =
            hasDocumentData ? VObj::CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData") : nullptr;
    }
    // The flag was stored ahead of the data, so that the reader knows whether to create an object
    // to load them into.
    if (hasDocumentData) {
        documentData->Serialize(archive);
    }
}

}  // namespace Kavari
