#pragma once

#include "Document/Image/PageProcessingData.h"
#include "Document/Read/PageForParams.h"

#include <Kavari/IProcessingCallback.h>

namespace Kavari {

/// The data of a page, which must be held, with its picture. That stays the page's, where others find it.
VObj::CPtr<IPageProcessingData> OpenPagePicture(CBatchPage& page);

/// What a page's session can tell of the page as a whole. A host that stops a question gets an answer that is worth
/// nothing.
class CPageQuestions {
public:
    /// The sessions outlive this. The callback may be null.
    CPageQuestions(VObj::CPtr<IPageProcessingData> pageData, CPageSessionHolder& sessions,
                   const VObj::CPtr<IProcessingCallback>& callback);

    bool IsPageEmpty() const;
    TTextGraphicsType DetectTextGraphicsType() const;
    /// What no shadow covers.
    VObj::CPtr<Image::IRegion> DetectShadowRegion() const;

private:
    const VObj::CPtr<IPageProcessingData> data;
    const CTechnologyParamsCreator params;
    const VObj::CPtr<CDocumentProcessingSession> session;
    const VObj::CPtr<DocumentProcessing::IProcessingCallback> listener;
};

}  // namespace Kavari
