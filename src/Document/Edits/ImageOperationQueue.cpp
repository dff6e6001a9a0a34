/*
 * Runs a list of operations so that each takes the pictures left by the one before. The first
 * works on the page itself; the later ones go through RunOnAll, which gives each picture
 * processing data of its own and gathers what is made of it. Each operation is one equally
 * weighted step of a shared queue callback. An empty result at any point ends the whole run with
 * an empty result.
 */
#include "Document/Edits/ImageOperationQueue.h"

#include "Document/Image/PageProcessingData.h"
#include "Library/ProcessingQueueCallback.h"
#include "Library/StepCallback.h"

#include <iterator>

namespace Kavari {

namespace {

VObj::CArray<CPreparedImageInfo> RunOn(IPageProcessingData& page, const CImageOperationEntry& entry,
                                       const VObj::CPtr<CStepCallback>& callback) {
    return RunImageOperation(page, entry.operation, entry.parameters, callback.Get());
}

VObj::CArray<CPreparedImageInfo> RunOnAll(IPageProcessingData& page, VObj::CArray<CPreparedImageInfo> images,
                                          const CImageOperationEntry& entry,
                                          const VObj::CPtr<IProcessingCallback>& callback) {
    VObj::CArray<CPreparedImageInfo> results;
    for (std::size_t i = 0; i < images.size(); ++i) {
        // The entry is emptied here, so that the array no longer holds this picture while later
        // ones are worked on.
        const CPreparedImageInfo image = std::exchange(images[i], {});
        const auto data = CreateDataBasedProcessingDataCopy(page, image);
        // With three pictures the bounds are 0, 33, 66 and 100: where one ends the next begins,
        // and the last reaches exactly 100.
        const auto percent = [&](std::size_t done) { return static_cast<int32_t>(100 * done / images.size()); };
        auto made = RunOn(*data, entry, VObj::Make<CStepCallback>(callback, percent(i), percent(i + 1)));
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
    // An empty list would give no pictures, which callers take for a cancelled run.
    VObj::Verify(!entries.empty());
    constexpr uint32_t equalWeight = 10;
    const auto queue = VObj::Make<CProcessingQueueCallback>(callback);
    const CProcessingQueueCallbackScope run(queue, VObj::CArray<uint32_t>(entries.size(), equalWeight));
    VObj::CArray<CPreparedImageInfo> images;
    for (const CImageOperationEntry& entry : entries) {
        const CProcessingStepScope stage(queue);
        // The address tells the first entry apart even when a later one has the same contents.
        images = &entry == &entries.front() ? RunOn(page, entry, VObj::Make<CStepCallback>(queue, 0, 100))
                                            : RunOnAll(page, std::move(images), entry, queue);
        if (images.empty()) {
            return {};
        }
    }
    return images;
}

}  // namespace Kavari
