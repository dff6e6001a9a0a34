#include <VObj/Modules/ModuleMain.h>

VOBJ_MODULE();
