#include "Document/Background/BackgroundProcessInitTask.h"
#include "Document/Background/BackgroundProcessesManager.h"
#include "Document/Background/CheckIsPageEmptyTask.h"
#include "Document/Background/DocumentOperationWaiter.h"
#include "Document/Background/PageProcessingTaskContext.h"
#include "Document/Background/ProcessImageTask.h"
#include "Document/Background/ProcessRectAsExtraData.h"
#include "Document/Background/RecognizeAnalyzeTask.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<CBackgroundProcessesManager>(u"Kavari.BackgroundProcessesManager"),
    VObj::Creatable<CDocumentOperationWaiter>(u"Kavari.DocumentOperationWaiter"),
    VObj::Creatable<CBackgroundProcessInitTask>(u"Kavari.BackgroundProcessInitTask"),
    VObj::Creatable<CPageProcessingTaskContext>(u"Kavari.PageProcessingTaskContext"),
    VObj::Creatable<CProcessRectAsExtraData>(u"Kavari.ProcessRectAsExtraData"),
    VObj::Creatable<CRecognizeAnalyzeTask>(u"Kavari.RecognizeAnalyzeTask"),
    VObj::Creatable<CProcessImageTask>(u"Kavari.ProcessImageTask"),
    VObj::Creatable<CCheckIsPageEmptyTask>(u"Kavari.CheckIsPageEmptyTask"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
