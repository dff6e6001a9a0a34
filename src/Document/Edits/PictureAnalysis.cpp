/*
 * Puts questions about a page's picture to an engine session and turns the answers into plain
 * values. The constructor makes the parameters and obtains the session, which all questions then
 * share. Each question goes through Ask, which opens a step, hands the engine a listener and notes
 * a cancellation. That flag is never reset, so one stopped question marks the object for good, and
 * callers have to look at IsCancelled before they use an answer.
 */
#include "Document/Edits/PictureAnalysis.h"

#include "Document/Image/PageProcessingData.h"
#include "Document/Read/PageSessionHolder.h"

#include <Ocr/IRecognizerSession.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

namespace {

using CListener = DocumentProcessing::IProcessingCallback;

CAnalysisTechnologyParams MakeAnalysisParams(const IPageProcessingData& page) {
    return CTechnologyParamsCreator(VObj::CPtr<IDocumentOptions>(&page.GetDocumentOptions()),
                                    VObj::CPtr<const IDocumentDebugOptions>(&page.GetDocumentDebugOptions()))
        .CreateAnalysisParams({});
}

VObj::CPtr<DocumentProcessing::IProcessingSession> OpenSession(IPageProcessingData& page,
                                                               CPageSessionHolder* sessions) {
    if (sessions != nullptr) {
        // Uses the session of the holder's page session instead of creating another.
        return VObj::CPtr<DocumentProcessing::IProcessingSession>(&sessions->GetPageSession(page)->GetSession());
    }
    const auto picture = page.GetImageLoadData().GetImageDocument(page.GetDocumentOptions());
    return VObj::CreateObject<DocumentProcessing::IDocumentProcessing>(u"DocumentProcessing.DocumentProcessing")
        ->CreateProcessingSession(picture->GetImageDocument(), 0, nullptr,
                                  VObj::CreateObject<Ocr::IRecognizerSession>(u"RecognizerSession"));
}

}  // namespace

CPictureAnalysis::CPictureAnalysis(IPageProcessingData& page, VObj::CPtr<IProcessingCallback> hostCallback,
                                   CPageSessionHolder* sessions)
    : callback(std::move(hostCallback)), params(MakeAnalysisParams(page)), session(OpenSession(page, sessions)) {}

VObj::COptional<CPictureAnalysis::ETurn> CPictureAnalysis::DetectOrientation() {
    return Ask([this](CListener* listener) {
        return session->DetectOrientation(params.extractions, params.orientation, params.recognizer, listener);
    });
}

VObj::COptional<CPictureAnalysis::CDoublePageSplit> CPictureAnalysis::DetectDoublePage(VObj::COptional<ETurn> turn) {
    return Ask([&](CListener* listener) {
        return session->DetectDoublePageSplit(params.extractions, params.doublePageSplit, turn, listener);
    });
}

// Takes up to three questions: whether there is a double page, where its halves are, and whether
// they come in reading order.
VObj::CArray<VObj::CRect> CPictureAnalysis::SplitDoublePage(VObj::COptional<ETurn> turn) {
    const auto split = DetectDoublePage(turn);
    // After a cancellation the split is worth nothing, so the further questions are not asked.
    if (!split || isCancelled) {
        return {};
    }
    auto pages = Ask([&](CListener* listener) { return session->SplitDoublePageImage(*split, listener); });
    const bool isInOrder = Ask([&](CListener* listener) {
        return session->IsSplitOrderCorrect(turn, params.extractions, split->direction, listener);
    });
    // Halves A and B become B and A when the engine finds their order wrong. A cancellation in the
    // last two questions doesn't empty the result; only IsCancelled tells of it.
    if (!isInOrder) {
        std::swap(pages[0], pages[1]);
    }
    return {pages.begin(), pages.end()};
}

bool CPictureAnalysis::IsInverted() {
    // Only an answer of exactly 1 counts as inverted.
    return Ask([this](CListener* listener) { return session->EvaluateImage(params.extractions, listener); }) == 1;
}

VObj::COptional<int32_t> CPictureAnalysis::DetectResolution(VObj::CInterval resolutions) {
    // A copy, because the parameters are shared by all questions and the interval is meant for
    // this one alone.
    Lorvane::CPageServices services = params.pageServices;
    services.resolutions = resolutions;
    const int32_t found = Ask(
        [&](CListener* listener) { return session->EvaluateImageOperation(params.extractions, services, listener); });
    // An answer of 300 is passed on; 0 or a negative one becomes nothing.
    return found > 0 ? VObj::COptional<int32_t>(found) : std::nullopt;
}

VObj::CArray<VObj::CRect> CPictureAnalysis::FindBusinessCards() {
    // An empty list can mean that there are no cards or that the search was stopped.
    return Ask([this](CListener* listener) { return session->FindBusinessCards(params.extractions, listener); });
}

}  // namespace Kavari
