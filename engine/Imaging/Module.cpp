#include "Imaging/Pix.h"

#include <VObj/Modules/ModuleMain.h>

/// Pictures: files, conversions, edits, and the documents that keep them. All that needs the image library.
VOBJ_MODULE(.initialise = Image::PrepareImageLibrary);
