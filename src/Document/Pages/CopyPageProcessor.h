#pragma once

#include "Document/Pages/BatchPageProcessor.h"
#include "Document/Records/BatchPageAttributes.h"

namespace Kavari {

/// Copies the data of pages into another document. The pages themselves are made there when all have been copied, from
/// the records that are collected here. The first page that cannot be copied ends the work.
class CCopyPageProcessor final : public CBatchPageProcessor {
public:
    CCopyPageProcessor(CBatch& sourceDocument, CBatch& targetDocument) noexcept
        : CBatchPageProcessor(sourceDocument), target(targetDocument) {}

    /// In the order in which the pages were copied.
    const VObj::CArray<CBatchPageAttributes>& GetRecords() const noexcept { return records; }

protected:
    bool KeepsOldWarnings() const override { return true; }
    void ProcessPage() override;

private:
    CBatch& target;
    VObj::CArray<CBatchPageAttributes> records;
};

}  // namespace Kavari
