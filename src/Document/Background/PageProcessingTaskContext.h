#pragma once

#include "Document/Read/PageSessionHolder.h"

#include <Kavari/IDocumentDebugOptions.h>
#include <TextLayout/IDocumentGlobalData.h>

namespace Kavari {

class CBatch;

/// "Kavari.PageProcessingTaskContext": what the tasks of an operation share. Each worker process gets a copy, with a
/// recogniser of its own that knows the words that were registered for the document.
class CPageProcessingTaskContext final : public VObj::IObject {
public:
    /// An empty one, to be loaded.
    CPageProcessingTaskContext() = default;
    /// Uses the options and the recogniser of the document. Its data are copied when they are needed.
    CPageProcessingTaskContext(CBatch& document, bool needsDocumentData);
    ~CPageProcessingTaskContext() override;

    CPageSessionHolder& GetSessions();
    const VObj::CPtr<IDocumentOptions>& GetOptions() const noexcept { return options; }
    const VObj::CPtr<const IDocumentDebugOptions>& GetDebugOptions() const noexcept { return debugOptions; }
    /// The styles for new texts; null when nobody needs them.
    const VObj::CPtr<TextLayout::IDocumentGlobalData>& GetDocumentData() const noexcept { return documentData; }

    /// The options and the debug options, objects; the registered words by id; whether there are document's data, which
    /// follow in their own form.
    void Serialize(VObj::CArchive& archive) override;

private:
    VObj::CPtr<IDocumentOptions> options;
    VObj::CPtr<const IDocumentDebugOptions> debugOptions;
    VObj::CPtr<TextLayout::IDocumentGlobalData> documentData;
    /// Null in another process until it is needed.
    VObj::CPtr<CPageSessionHolder> sessions;
    const bool isOfDocument = false;
};

}  // namespace Kavari
