#pragma once

#include <DocumentProcessing/IProcessingCallback.h>

#include <algorithm>

namespace Recognition {

/// Leads one call's progress to its callback: never back, never beyond the end, and no more once that said stop.
class CReport {
public:
    /// The callback may be null.
    explicit CReport(DocumentProcessing::IProcessingCallback* callerCallback) : callback(callerCallback) {}

    /// Tells how much of the present stage is done, or only asks; answers whether to go on.
    bool GoOn(int32_t percent = -1) {
        if (callback != nullptr && !isStopped) {
            const int32_t whole = percent < 0 ? last : begin + (end - begin) * std::min(percent, 100) / 100;
            isStopped = !callback->OnProgress(whole > last ? whole : -1);
            last = std::max(last, whole);
        }
        return !isStopped;
    }
    /// From here on, progress is that of a stage which ends at this share of the whole.
    void BeginStage(int32_t stageEnd) {
        begin = end;
        end = stageEnd;
    }
    void Tip(DocumentProcessing::ETip tip, DocumentProcessing::IBlock* block = nullptr,
             VObj::CUnicodeStringView text = {}) {
        if (callback != nullptr && !isStopped) {
            isStopped = !callback->OnTip(tip, text, block);
        }
    }
    void Show(const VObj::CArray<VObj::CRect>& rects) {
        if (callback != nullptr && !isStopped) {
            isStopped = !callback->OnRects(0, rects);
        }
    }
    bool IsStopped() const { return isStopped; }

private:
    DocumentProcessing::IProcessingCallback* const callback;
    int32_t begin = 0;
    int32_t end = 0;
    int32_t last = -1;
    bool isStopped = false;
};

}  // namespace Recognition
