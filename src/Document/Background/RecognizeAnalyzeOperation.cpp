#include "Document/Background/RecognizeAnalyzeOperation.h"

#include "Document/Background/PagePictures.h"
#include "Document/Background/RecognizeAnalyzeTask.h"

namespace Kavari {

using Flag = TDocumentOperationFlag;
using Result = TPageResultFlag;

CBatchRecognizeAnalyzeOperation::CBatchRecognizeAnalyzeOperation(
    CBatch& processedDocument, CBatchOperations& ownOperations, CPageReadRequest pageRequest,
    VObj::CPtr<IImageOperationDataProvider> preprocessingParameters)
    : CBatchOperation(processedDocument, ownOperations, EDocumentData::Needed),
      request(std::move(pageRequest)),
      preprocessing(std::move(preprocessingParameters)) {}

void CBatchRecognizeAnalyzeOperation::OnStart() {
    fingerprint = MakeRecognitionFingerprint(VObj::CPtr<IDocumentOptions>(&GetDocument().GetOptions()));
}

bool CBatchRecognizeAnalyzeOperation::NeedsProcessing(CBatchPage& page) {
    if (request.mode != TPageReadMode::Recognize || request.analyzesAnew || request.recognizesAnew ||
        page.GetAttributes().recognitionEvent.event.IsEmpty() ||
        !IsPageRecognitionCurrent(fingerprint, page.GetAttributes(), GetDocument().GetLocks().GetSessionId())) {
        return true;
    }
    if (page.IsDocumentSynthesisRequired()) {
        SetFlag(Flag::SynthesisRequired);
    }
    return false;
}

VObj::CPtr<IGenericTask> CBatchRecognizeAnalyzeOperation::CreatePageTask(CBatchPage& page) {
    CPreprocessImageOperationData parameters;
    if (preprocessing) {
        preprocessing->FillParameters(page, parameters);
    }
    auto task = VObj::Make<CRecognizeAnalyzeTask>();
    task->PrepareFromPage(page, request, std::move(parameters), UsesWorkers());
    return task;
}

void CBatchRecognizeAnalyzeOperation::ApplyTaskResult(IGenericTask& task, CBatchPage& page, CPagesMessages& messages) {
    auto& done = dynamic_cast<CRecognizeAnalyzeTask&>(task);
    CBatchPageMessages& said = messages[page.GetId()];
    for (const CProcessingMessage& message : done.GetMessages()) {
        said.messages.push_back({message});
    }
    VObj::CArray<CRecognizeAnalyzePageResult> results = done.TakeResults();
    if (results.empty()) {
        SetFlag(Flag::PagesSkipped);
        return;
    }
    CBatchPagesArray created;
    if (results.size() > 1) {
        VObj::CArray<CPreparedImageInfo> pictures;
        std::transform(results.begin() + 1, results.end(), std::back_inserter(pictures),
                       [](const CRecognizeAnalyzePageResult& result) { return result.image; });
        created = CreatePagesFromPreparedImages(GetDocument(), page, pictures);
    }
    ApplyPageResult(results.front(), page, !created.empty(), said);
    for (std::size_t i = 0; i < created.size(); ++i) {
        AddCreatedPage(*created[i]);
        results[i + 1].flags.Remove(Result::ImageReplaced);
        ApplyPageResult(results[i + 1], *created[i], false, messages[created[i]->GetId()]);
    }
}

/// What goes wrong with one page doesn't keep the others from their results.
void CBatchRecognizeAnalyzeOperation::ApplyPageResult(CRecognizeAnalyzePageResult& result, CBatchPage& page,
                                                      bool wasSplit, CBatchPageMessages& messages) {
    try {
        PutIntoPage(result, page, wasSplit);
    } catch (const std::exception& exception) {
        messages.messages.push_back({MakeErrorText(exception)});
        SetFlag(Flag::PagesSkipped);
        SetFlag(Flag::NothingChanged, false);
        return;
    }
    constexpr int32_t straightness = 0;
    const bool isUnchanged = result.flags == VObj::CEnumSet<Result>{Result::Unchanged};
    messages.isUnchanged = isUnchanged;
    if (!isUnchanged) {
        SetFlag(Flag::NothingChanged, false);
        if (page.NeedsDeskewNotice() &&
            std::ranges::find(result.tips, straightness, &CDocumentProcessingTip::kind) == result.tips.end()) {
            constexpr int32_t notStraightened = 9;
            CProcessingMessage notice;
            notice.text = MSG_KV_IMAGE_HASNT_DESKEWED.UnicodeStr();
            notice.kind = EMessageKind::Warning;
            messages.messages.push_back({notice, notStraightened});
        }
    }
    if (!isUnchanged && !result.flags.Has(Result::DataReplaced)) {
        SetFlag(Flag::PagesSkipped);  // its picture was prepared, but could not be read
    }
    if (page.IsDocumentSynthesisRequired() && (isUnchanged || result.flags.Has(Result::Recognized))) {
        SetFlag(Flag::SynthesisRequired);
    }
    for (const VObj::CUnicodeString& text : result.texts) {
        constexpr int32_t said = 1;
        CProcessingMessage warning;
        warning.text = text;
        warning.kind = EMessageKind::Warning;
        messages.messages.push_back({warning, said});
    }
    messages.tips = std::move(result.tips);
}

void CBatchRecognizeAnalyzeOperation::PutIntoPage(CRecognizeAnalyzePageResult& result, CBatchPage& page,
                                                  bool wasSplit) {
    CUndoStackGroup group(page);
    CBatchPageBulkUpdate update(page);
    if (result.flags.Has(Result::ImageReplaced) || result.image.imageDocument->IsEmpty()) {
        ApplyPreparedImage(page, result.image, wasSplit);
    }
    if (result.flags.Has(Result::DataReplaced)) {
        page.SetBufferedData(result.items);
    }
    // Single blocks that need not be read again say nothing of the others.
    if (result.flags.Has(Result::DataReplaced) || (result.flags.Has(Result::Unchanged) && request.blockIds.empty())) {
        page.ApplyRecognitionResult(result.recognition, !result.flags.Has(Result::DataReplaced));
    }
    update.Close();
    group.Close();
}

}  // namespace Kavari
