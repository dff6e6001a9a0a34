#pragma once

#include "FontSupport/FontFaces.h"

#include <TextLayout/Paragraph.h>

namespace OcrExport {

/// Sets letters in their own font where it is allowed or office programs have it; otherwise in the one of theirs that
/// is most like it, about as large as they were. Programs would take any for a name that they don't know.
void UseOfficeFont(TextLayout::CCharParams& letters, const Fonts::CFontNames& allowed);

}  // namespace OcrExport
