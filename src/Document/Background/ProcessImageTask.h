#pragma once

#include "Document/Background/PageTask.h"

#include <Kavari/IImageOperationData.h>

namespace Kavari {

/// "Kavari.ProcessImageTask": one edit of the picture of a page.
class CProcessImageTask final : public CPageTask {
public:
    /// The parameters are null for an edit without any.
    void SetOperation(TImageOperation operation, std::unique_ptr<IImageOperationData> parameters);

    /// What became of the picture: one that is empty when nothing has changed, or several. None after a cancel.
    VObj::CArray<CPreparedImageInfo> TakeResults();
    const VObj::CArray<CProcessingMessage>& GetMessages() const noexcept { return messages; }

    /// Version 0, the page, the results, the edit with its parameters, the messages.
    void Serialize(VObj::CArchive& archive) override;

protected:
    void WorkOnPage(IGenericTaskCallback& callback) override;

private:
    TImageOperation imageOperation{};
    std::unique_ptr<IImageOperationData> operationData;
    VObj::CArray<CPreparedImageInfo> results;
    VObj::CArray<CProcessingMessage> messages;
};

}  // namespace Kavari
