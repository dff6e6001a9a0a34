#pragma once

#include "Document/Background/PageTask.h"

#include <Kavari/IImageOperationData.h>
#include <Kavari/PageReadRequest.h>

namespace Kavari {

class CDPLayoutProcessorCallbackTranslator;
class CGenericTaskCallbackPercentagesAdjuster;

/// What became of the picture and the data of a page.
///
///     Unchanged       there was nothing to do
///     Recognized      texts were looked for
///     DataReplaced    there are new data
///     ImageReplaced   there is another picture
VOBJ_ENUM(TPageResultFlag, 4, Unchanged, Recognized, DataReplaced, ImageReplaced);

/// One page, or one of several that a page was split into.
struct CRecognizeAnalyzePageResult {
    /// Its picture is empty unless it was replaced.
    CPreparedImageInfo image;
    VObj::CEnumSet<TPageResultFlag> flags;
    /// New data, all of the page's layout.
    CBufferedPageItems items;
    CPageRecognitionResult recognition;
    VObj::CArray<CDocumentProcessingTip> tips;
    VObj::CArray<VObj::CUnicodeString> texts;

    /// The fields in their order.
    void Serialize(VObj::CArchive& archive);
};

/// "Kavari.RecognizeAnalyzeTask": prepares the picture of a page, if that was never done, finds its blocks and reads
/// them.
class CRecognizeAnalyzeTask final : public CPageTask {
public:
    /// The parameters are for the preparation of the picture.
    void PrepareFromPage(CBatchPage& page, CPageReadRequest pageRequest, CPreprocessImageOperationData parameters,
                         bool goesToWorker);

    /// None for a page that could not be prepared. To be called once, when the task is done.
    VObj::CArray<CRecognizeAnalyzePageResult> TakeResults();
    /// What went wrong.
    const VObj::CArray<CProcessingMessage>& GetMessages() const noexcept { return messages; }

    /// The page, the request, the parameters, the results and the messages.
    void Serialize(VObj::CArchive& archive) override;

protected:
    void WorkOnPage(IGenericTaskCallback& callback) override;

private:
    using CProgress = CGenericTaskCallbackPercentagesAdjuster;
    using CData = VObj::CPtr<IPageProcessingData>;

    /// A picture that was made of the page's.
    struct CPart {
        explicit CPart(CData partData) : data(std::move(partData)) {}

        CData data;
        CRecognizeAnalyzePageResult result;
    };

    CPageReadRequest request;
    CPreprocessImageOperationData preprocessing;
    VObj::CArray<CRecognizeAnalyzePageResult> results;
    VObj::CArray<CProcessingMessage> messages;

    VObj::CArray<CPart> PreparePicture(IGenericTaskCallback& callback);
    void ReadPart(CPart& part, CProgress& progress);
    CData Read(const CData& page, CDPLayoutProcessorCallbackTranslator& callback, CProgress& progress);
    void DescribeResult(CRecognizeAnalyzePageResult& result, IPageProcessingData& page) const;
};

}  // namespace Kavari
