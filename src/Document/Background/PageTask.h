#pragma once

#include "Document/Background/PageProcessingTaskContext.h"
#include "Document/Image/PageProcessingData.h"
#include "Document/Image/PreparedImageInfo.h"
#include "Document/Page/BatchPage.h"

#include <Kavari/GenericTask.h>

namespace Kavari {

/// A task that works on one page, with what it has taken along of it. Whoever has the page puts the results into it.
class CPageTask : public CGenericTask {
public:
    /// The page must be held. For a worker process it must have its picture on the disk, where it is put now if need
    /// be.
    void SetPage(CBatchPage& page, bool goesToWorker, CPageDataTypes takenItems = {});
    int64_t GetNeededMemory() const final { return neededMemory; }

protected:
    // While the task runs

    CPageProcessingTaskContext& GetContext() const { return *context; }
    const VObj::CPtr<CDataBasedProcessingData>& GetPage() const noexcept { return data; }

    /// The phase says whether the page comes from no file that others may have open.
    bool Prepare(VObj::CPtr<VObj::IObject> taskContext) final;
    void Work(IGenericTaskCallback& callback) final;
    virtual void WorkOnPage(IGenericTaskCallback& callback) = 0;

    /// A large picture goes back through the disk.
    void SendPicture(CPreparedImageInfo& picture, VObj::CUnicodeStringView name) const;
    /// To be called in the process that has the page, before a picture that came back is used.
    void ReceivePicture(CPreparedImageInfo& picture) const;

    /// What has been taken along of the page, and the state.
    void SerializePage(VObj::CArchive& archive);

private:
    CPageId pageId;
    CStoredPageId storedPageId;
    CImageLoadData image;
    /// Let go of when the work begins.
    CBufferedPageItems items;
    VObj::CUnicodeString temporaryFolder;
    int32_t storageMode = 0;
    bool isForWorker = false;
    int64_t neededMemory = 0;

    VObj::CPtr<CPageProcessingTaskContext> context;
    VObj::CPtr<CDataBasedProcessingData> data;
};

/// Objects of a page in stored form, in a fixed order; those that are missing as empty ones.
void SerializePageItems(VObj::CArchive& archive, CBufferedPageItems& items);

}  // namespace Kavari
