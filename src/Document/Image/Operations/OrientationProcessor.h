#pragma once

#include "Document/Processor/BatchPageProcessor.h"

#include <DocumentProcessing/Blocks.h>

namespace Kavari {

/// Finds out how pages have to be turned to stand upright, and leaves them as they are.
class COrientationProcessor final : public CBatchPageProcessor {
public:
    using CBatchPageProcessor::CBatchPageProcessor;

    /// In the order of the pages; nothing for a page where it can't be told.
    const VObj::CArray<VObj::COptional<DocumentProcessing::ETurn>>& GetResults() const noexcept { return results; }

protected:
    void ProcessPage() override;

private:
    VObj::CArray<VObj::COptional<DocumentProcessing::ETurn>> results;
};

}  // namespace Kavari
