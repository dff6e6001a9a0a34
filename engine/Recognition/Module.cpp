#include <VObj/Modules/ModuleMain.h>

/// The module that stands on Tesseract, Leptonica and ZXing: it finds what is on the picture of a page and reads it. It
/// is opened when one of its classes is first made and stays until the process ends, so nothing that it keeps between
/// calls belongs to another module.
VOBJ_MODULE();
