#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// Whether a letter may have an accent above it. Names keep theirs in texts of all languages, as in "Zo\u00EB".
bool MayHaveAccent(char16_t read);

/// The letter with the accent that stands above it; the same one if there is none, or none that is certain. An engine
/// may take an "\u00FC" for an "i". Accents that are rare, or look like dots, are found in names only.
char16_t AddAccent(char16_t read, PIX* letter, bool isInName);

}  // namespace Recognition
