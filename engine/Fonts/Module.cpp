#include <VObj/Modules/ModuleMain.h>

/// Font files: which one has a font, what its letters look like, and the part of it that a document needs. All that
/// needs the font libraries.
VOBJ_MODULE();
