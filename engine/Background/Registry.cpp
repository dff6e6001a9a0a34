#include "Background/Executor.h"
#include "Background/OtherLibraryInitTask.h"
#include "Background/Worker.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

static constinit const VObj::CClassEntry classes[] = {
    VObj::Creatable<CBackgroundExecutor>(u"Kavari.BackgroundExecutor"),
    VObj::Creatable<CWorker>(u"Kavari.BackgroundWorker"),
    VObj::Creatable<COtherLibraryInitTask>(u"Kavari.OtherLibraryInitTask", VObj::EStoredData::Refused),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
