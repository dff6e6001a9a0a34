#pragma once

#include "Document/Read/DocumentProcessingCallback.h"
#include "Library/ProcessingStepScope.h"
#include "Options/Translators/TechnologyParamsCreator.h"

namespace Kavari {

class CPageSessionHolder;
class IPageProcessingData;

/// Finds out of a page's picture what edits have to know. Each question is a stage of the callback. The answers use the
/// document's options.
class CPictureAnalysis {
public:
    using ETurn = DocumentProcessing::ETurn;
    using CDoublePageSplit = DocumentProcessing::CDoublePageSplit;

    /// The callback may be null, and so may the sessions: the picture is then prepared for these questions alone.
    CPictureAnalysis(IPageProcessingData& page, VObj::CPtr<IProcessingCallback> hostCallback,
                     CPageSessionHolder* sessions = nullptr);

    /// The turn that sets the page upright; nothing when it can't be told.
    VObj::COptional<ETurn> DetectOrientation();
    /// Nothing for a single page.
    VObj::COptional<CDoublePageSplit> DetectDoublePage(VObj::COptional<ETurn> turn);
    /// The places of both pages, the one that is read first before the other; none for a single page.
    VObj::CArray<VObj::CRect> SplitDoublePage(VObj::COptional<ETurn> turn);
    /// Whether it is light on dark.
    bool IsInverted();
    /// The one within the interval that the picture seems to have; nothing when it can't be told.
    VObj::COptional<int32_t> DetectResolution(VObj::CInterval resolutions);
    VObj::CArray<VObj::CRect> FindBusinessCards();

    /// Whether the host has stopped one of the answers. It is worth nothing then.
    bool IsCancelled() const noexcept { return isCancelled; }

private:
    const VObj::CPtr<IProcessingCallback> callback;
    const CAnalysisTechnologyParams params;
    const VObj::CPtr<DocumentProcessing::IProcessingSession> session;
    bool isCancelled = false;

    template <class Question>
    auto Ask(Question&& question) {
        const CProcessingStepScope step(callback);
        const auto listener = VObj::Make<CDocumentProcessingCallback>(callback);
        auto answer = question(listener.Get());
        isCancelled = isCancelled || !listener->OnProgress(-1);
        return answer;
    }
};

}  // namespace Kavari
