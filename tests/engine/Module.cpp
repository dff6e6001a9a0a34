#include <VObj/Modules/ModuleMain.h>

/// The classes that tests store are those of a module.
VOBJ_MODULE();
