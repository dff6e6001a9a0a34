/*
 * Runs picture analysis on a page and collects the turn it finds; an empty answer is kept too, so
 * places match pages.
 */
#include "Document/Image/Operations/OrientationProcessor.h"

#include "Document/Image/Operations/PictureAnalysis.h"
#include "Document/Image/PageProcessingData.h"
#include "Document/Page/BatchPage.h"

namespace Kavari {

void COrientationProcessor::ProcessPage() {
    const auto data = VObj::Make<CPageBasedProcessingData>(GetPage());
    results.push_back(CPictureAnalysis(*data, VObj::CPtr<IProcessingCallback>(&GetCallback())).DetectOrientation());
}

}  // namespace Kavari
