#include "Document/Edits/ImageOperationQueue.h"

#include "Document/Image/PageProcessingData.h"
#include "Library/ProcessingQueueCallback.h"

#include <iterator>

namespace Kavari {

namespace {

/// Shows the work on one of several pictures as its share of the open stage. The work may have any number of stages,
/// also one in another.
class CShareCallback final : public IProcessingCallback {
public:
    CShareCallback(VObj::CPtr<IProcessingCallback> stageCallback, std::size_t index, std::size_t count)
        : stage(std::move(stageCallback)), begin(Percent(index, count)), end(Percent(index + 1, count)) {}

    void ProcessMessages() override { stage->ProcessMessages(); }
    bool IsCancelled() override { return stage->IsCancelled(); }
    void SetProgress(int32_t percent) override {
        reached = std::max(reached, begin + (end - begin) * percent / 100);
        stage->SetProgress(reached);
    }
    void ReportMessage(const CProcessingMessage& message) override { stage->ReportMessage(message); }
    void BeginStage() override {}
    void EndStage() override {}

private:
    const VObj::CPtr<IProcessingCallback> stage;
    const int32_t begin;
    const int32_t end;
    int32_t reached = 0;

    static int32_t Percent(std::size_t index, std::size_t count) { return static_cast<int32_t>(100 * index / count); }
};

VObj::CArray<CPreparedImageInfo> RunOn(IPageProcessingData& page, const CImageOperationEntry& entry,
                                       const VObj::CPtr<CShareCallback>& callback) {
    return RunImageOperation(page, entry.operation, entry.parameters, callback.Get());
}

VObj::CArray<CPreparedImageInfo> RunOnAll(IPageProcessingData& page, VObj::CArray<CPreparedImageInfo> images,
                                          const CImageOperationEntry& entry,
                                          const VObj::CPtr<IProcessingCallback>& callback) {
    VObj::CArray<CPreparedImageInfo> results;
    for (std::size_t i = 0; i < images.size(); ++i) {
        const CPreparedImageInfo image = std::exchange(images[i], {});
        const auto data = CreateDataBasedProcessingDataCopy(page, image);
        auto made = RunOn(*data, entry, VObj::Make<CShareCallback>(callback, i, images.size()));
        if (made.empty()) {
            return {};
        }
        results.insert(results.end(), std::make_move_iterator(made.begin()), std::make_move_iterator(made.end()));
        callback->ProcessMessages();
    }
    return results;
}

}  // namespace

VObj::CArray<CPreparedImageInfo> RunImageOperations(IPageProcessingData& page,
                                                    const VObj::CArray<CImageOperationEntry>& entries,
                                                    const VObj::CPtr<IProcessingCallback>& callback) {
    VObj::Verify(!entries.empty());
    constexpr uint32_t equalWeight = 10;
    const auto queue = VObj::Make<CProcessingQueueCallback>(callback);
    const CProcessingQueueCallbackScope run(queue, VObj::CArray<uint32_t>(entries.size(), equalWeight));
    VObj::CArray<CPreparedImageInfo> images;
    for (const CImageOperationEntry& entry : entries) {
        const CProcessingStepScope stage(queue);
        images = &entry == &entries.front() ? RunOn(page, entry, VObj::Make<CShareCallback>(queue, 0, 1))
                                            : RunOnAll(page, std::move(images), entry, queue);
        if (images.empty()) {
            return {};
        }
    }
    return images;
}

}  // namespace Kavari
