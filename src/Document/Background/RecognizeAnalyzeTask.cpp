#include "Document/Background/RecognizeAnalyzeTask.h"

#include "Document/Background/TaskCallbacks.h"
#include "Document/Edits/ImagePreprocessor.h"
#include "Document/Read/LayoutProcessor.h"
#include "Document/Read/RecognitionStatus.h"
#include "Document/Records/ImageModifications.h"
#include "Foundation/Serialization/ArchiveTools.h"
#include "Layout/LayoutSupport.h"

#include <Kavari/IOcrOptions.h>
#include <TextLayout/ITextStorage.h>

namespace Kavari {

using Type = TDocumentPageDataType;
using VObj::Verify;

namespace {

using CBlockIds = CPageReadRequest::CBlockIds;

void SerializeRequest(VObj::CArchive& archive, CPageReadRequest& request) {
    VObj::CArray<CGuidBasedIdentifier> ids(request.blockIds.begin(), request.blockIds.end());
    archive.Serialize(request.mode, request.analyzesAnew, request.recognizesAnew, ids, request.excludedArea);
    request.blockIds = CBlockIds(ids.begin(), ids.end());
}

/// The same page with new data.
VObj::CPtr<IPageProcessingData> MakeReadPage(IPageProcessingData& page, CPageItemObjects items) {
    return VObj::Make<CDataBasedProcessingData>(CDataBasedProcessingData::CValues{
        .options = VObj::CPtr<IDocumentOptions>(&page.GetDocumentOptions()),
        .debugOptions = VObj::CPtr<const IDocumentDebugOptions>(&page.GetDocumentDebugOptions()),
        .pageId = page.GetPageId(),
        .storedPageId = page.GetStoredPageId(),
        .image = page.GetImageLoadData(),
        .items = std::move(items),
        .processingValue = page.GetProcessingValue()});
}

CBlockIds FindBlockIds(IPageProcessingData& page, const CBlockPredicate& isWanted = {}) {
    CBlockIds ids;
    if (const auto layout = page.GetItem<ILayout>(Type::Layout)) {
        IContainerBlock& root = layout->GetRootContainer();
        for (const IBlock* const block : root.FindBlocks(GetAllBlockTypesAndSearchFlags(), isWanted)) {
            ids.insert(block->GetId());
        }
    }
    return ids;
}

/// Whether there are texts, and whether some are missing. After an analysis only those count that were read before.
CPageRecognitionResult DescribeRecognition(IPageProcessingData& page, bool isRecognition) {
    const auto layout = page.GetItem<ILayout>(Type::Layout);
    const auto texts = page.GetItem<TextLayout::ITextStorage>(Type::TextStorage);
    Verify(static_cast<bool>(layout));
    CPageRecognitionResult result{.blockTypes = GetLayoutBlockTypes(*layout)};
    const CBlockSearchMask readable = GetTextAndBarcodeSearchMask().Add(TBlockSearchFlags::AutoAnalysis);
    const VObj::CArray<IBlock*> blocks = layout->GetRootContainer().FindBlocks(
        readable, [](const IBlock& block) { return !block.GetRegion().IsEmpty(); });
    for (const IBlock* const block : blocks) {
        const bool hasText = texts && texts->FindElement(block->GetId().Guid()) != nullptr;
        result.isRecognized |= hasText && (isRecognition || block->IsRecognized());
        result.resultFlag |= !hasText;
    }
    result.isRecognized = blocks.empty() ? isRecognition : result.isRecognized;
    return result;
}

VObj::CPtr<Image::ICoordinatesConverter> GetWayFromSource(IPageProcessingData& page) {
    return page.GetImageLoadData().GetImageDocument(page.GetDocumentOptions())->GetCoordinatesConverter();
}

}  // namespace

void CRecognizeAnalyzePageResult::Serialize(VObj::CArchive& archive) {
    archive.Serialize(image, flags);
    SerializePageItems(archive, items);
    archive.Serialize(recognition.blockTypes, recognition.isRecognized, recognition.resultFlag);
    for (CPageHash* const hash : {&recognition.firstValue, &recognition.secondValue}) {
        for (auto& byte : *hash) {
            archive.Serialize(byte);
        }
    }
    archive.Serialize(tips, texts);
}

void CRecognizeAnalyzeTask::PrepareFromPage(CBatchPage& page, CPageReadRequest pageRequest,
                                            CPreprocessImageOperationData parameters, bool goesToWorker) {
    const bool isRecognition = pageRequest.mode == TPageReadMode::Recognize;
    SetPage(page, goesToWorker,
            pageRequest.analyzesAnew
                ? CPageDataTypes()
                : CDPLayoutProcessor::GetTakenItems(pageRequest, isRecognition, page.HasSignificantBlocks(), false));
    request = std::move(pageRequest);
    preprocessing = std::move(parameters);
}

VObj::CArray<CRecognizeAnalyzePageResult> CRecognizeAnalyzeTask::TakeResults() {
    Verify(state == TGenericTaskState::Done);
    for (CRecognizeAnalyzePageResult& result : results) {
        ReceivePicture(result.image);
    }
    return std::exchange(results, {});
}

void CRecognizeAnalyzeTask::Serialize(VObj::CArchive& archive) {
    SerializePage(archive);
    SerializeRequest(archive, request);
    preprocessing.Serialize(archive);
    archive.Serialize(results);
    SerializeErrorTexts(archive, messages);
}

/// When one part fails, those that are left keep their pictures.
void CRecognizeAnalyzeTask::WorkOnPage(IGenericTaskCallback& callback) {
    const CRecognizeAnalyseTaskMessageHandler collecting(messages);
    CProgress progress(callback);
    VObj::CArray<CPart> parts;
    VObj::WarnAndContinue([&] {
        parts = PreparePicture(progress);
        if (callback.IsCancelled()) {
            return;
        }
        const auto stages = parts.size() * (request.mode == TPageReadMode::Recognize ? 2 : 1);
        progress.SetStageCount(static_cast<int32_t>(stages));
        for (CPart& part : parts) {
            if (callback.IsCancelled()) {
                return;
            }
            ReadPart(part, progress);
        }
    });
    for (CPart& part : parts) {
        if (!part.result.flags.IsEmpty() && !callback.IsCancelled()) {
            if (part.result.flags.Has(TPageResultFlag::ImageReplaced)) {
                SendPicture(part.result.image, u"Recognize");
            }
            results.push_back(std::move(part.result));
        }
    }
}

/// Blocks that the page has must still fit the picture.
VObj::CArray<CRecognizeAnalyzeTask::CPart> CRecognizeAnalyzeTask::PreparePicture(IGenericTaskCallback& callback) {
    const CData page = GetPage();
    const auto host = VObj::Make<CGenericToProcessingCallback>(callback);
    const bool keepsBlocks = !request.blockIds.empty() || (!request.analyzesAnew && page->HasSignificantBlocks());
    CImageEditor editor(*page, host.Get());
    CImageResults pictures = PreprocessImage(editor, preprocessing, keepsBlocks);
    messages.insert(messages.end(), host->GetMessages().begin(), host->GetMessages().end());

    VObj::CArray<CPart> parts;
    const CBatchPageImageModifications& before = page->GetAttributes().picture.history;
    const auto isSame = [&](const CPreparedImageInfo& picture) {
        return !CBatchPageImageModificationsExpert::HasNewActiveModifications(before, picture.facts.history);
    };
    if (pictures.size() == 1 && isSame(pictures.front())) {
        pictures.front().imageDocument = VObj::Make<CImageDocument>();
        parts.emplace_back(page).result.image = std::move(pictures.front());
        return parts;
    }
    for (CPreparedImageInfo& picture : pictures) {
        const bool fits =
            pictures.size() == 1 && CBatchPageImageModificationsExpert::FitSameLayout(before, picture.facts.history);
        CPageItemObjects kept;
        if (fits) {
            LayoutDataTypes.ForEach([&](Type type) { kept[type] = page->FindItem(type); });
        }
        const auto part = VObj::Make<CDataBasedProcessingData>(
            CDataBasedProcessingData::CValues{.options = GetContext().GetOptions(),
                                              .debugOptions = GetContext().GetDebugOptions(),
                                              .pageId = page->GetPageId(),
                                              .storedPageId = page->GetStoredPageId(),
                                              .image = CImageLoadData(page->GetImageLoadData(), picture),
                                              .items = std::move(kept),
                                              .processingValue = {}});
        CRecognizeAnalyzePageResult& result = parts.emplace_back(part).result;
        result.image = std::move(picture);
        result.flags.Add(TPageResultFlag::ImageReplaced);
    }
    return parts;
}

void CRecognizeAnalyzeTask::ReadPart(CPart& part, CProgress& progress) {
    CDPLayoutProcessorCallbackTranslator::CConverters converters;
    const bool isNewPicture = part.result.flags.Has(TPageResultFlag::ImageReplaced);
    if (isNewPicture) {
        GetContext().GetSessions().ReleasePageSession(part.data->GetPageId());
        converters.read = GetWayFromSource(*part.data);
        if (GetPage()->GetImageLoadData().HasImageWithoutSource()) {
            converters.shown = GetWayFromSource(*GetPage());
        }
    }
    CDPLayoutProcessorCallbackTranslator callback(progress, std::move(converters));
    const CData read = Read(part.data, callback, progress);
    CRecognizeAnalyzePageResult& result = part.result;
    if (read == part.data) {
        result.flags.Add(TPageResultFlag::Unchanged);
        result.recognition.isRecognized = request.mode == TPageReadMode::Recognize;
    } else {
        DescribeResult(result, *read);
        result.tips = callback.GetTips();
        result.texts = callback.GetTexts();
    }
    const CRecognitionFingerprint fingerprint = MakeRecognitionFingerprint(GetContext().GetOptions());
    result.recognition.firstValue = fingerprint.ocrOptions;
    result.recognition.secondValue = fingerprint.synthesisOptions;
    const auto ocrOptions = part.data->GetDocumentOptions().GetOcrOptions();
    if (callback.HasUserPatternChanged() && ocrOptions->GetPatternMode() == TUserPatternMode::ReadWithTraining) {
        ocrOptions->SetPatternMode(TUserPatternMode::ReadWithUserPattern);
    }
}

/// Answers the same object when there was nothing to do.
CRecognizeAnalyzeTask::CData CRecognizeAnalyzeTask::Read(const CData& page,
                                                         CDPLayoutProcessorCallbackTranslator& callback,
                                                         CProgress& progress) {
    CData current = page;
    CPageReadRequest meant = request;
    const CBlockIds known = FindBlockIds(*page);
    CBlockIds readBlocks;
    progress.NextStage();
    CDPLayoutProcessor analysis(current, GetContext().GetSessions(), request, GetContext().GetDocumentData());
    if (analysis.PrepareAnalysis()) {
        analysis.Analyze(callback);
        current = MakeReadPage(*page, analysis.TakeResults());
        const auto isNew = [&](const IBlock& block) { return !known.contains(block.GetId()); };
        readBlocks = FindBlockIds(*current, [&](const IBlock& block) {  // barcodes have their texts already
            return isNew(block) && block.IsRecognized() && !block.IsOutOfDate();
        });
        if (!request.blockIds.empty()) {  // what was found in a marked area is meant, too
            meant.blockIds.merge(FindBlockIds(*current, isNew));
        }
    }
    if (request.mode == TPageReadMode::Recognize && !analysis.IsCancelled()) {
        progress.NextStage();
        CDPLayoutProcessor recognition(current, GetContext().GetSessions(), meant, GetContext().GetDocumentData());
        if (recognition.PrepareRecognition(std::move(readBlocks))) {
            recognition.Recognize(callback);
            current = MakeReadPage(*page, recognition.TakeResults());
        }
    }
    return current;
}

void CRecognizeAnalyzeTask::DescribeResult(CRecognizeAnalyzePageResult& result, IPageProcessingData& page) const {
    const bool isRecognition = request.mode == TPageReadMode::Recognize;
    result.flags.Add(TPageResultFlag::DataReplaced).Set(TPageResultFlag::Recognized, isRecognition);
    result.recognition = DescribeRecognition(page, isRecognition);
    // Blocks that were not meant may have changed since they were read.
    result.recognition.resultFlag |= !isRecognition || !request.blockIds.empty();
    LayoutDataTypes.ForEach(
        [&](Type type) { result.items[type] = VObj::Make<CBufferedObject>(page.FindItem(type).Get()); });
}

}  // namespace Kavari
