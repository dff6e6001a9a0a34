#include <VObj/Modules/ModuleMain.h>

/// Words of texts: all that needs ICU, which is shared with the host; nothing here ends it.
VOBJ_MODULE();
