#include <VObj/Modules/ModuleMain.h>

/// Writers of all formats that recognised pages become.
VOBJ_MODULE();
