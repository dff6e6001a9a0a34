#pragma once

#include "Text/Elements.h"

namespace TextLayout {

/// The text as it was before it was synthesised: with its letters, and with what somebody has formatted. Fonts that the
/// page's file names stay, too.
CTextElement WithoutFormatting(const CTextElement& text);

}  // namespace TextLayout
