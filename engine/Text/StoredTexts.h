#pragma once

#include "Text/Elements.h"

namespace TextLayout {

/// Whether its parts fit together and all places lie on a page.
bool IsSound(const CRecognizedText& text);

/// Reads or writes all elements of a page. What a page says of itself must fit together, or ERR_BAD_ARCHIVE is raised.
void SerializeElements(VObj::CArchive& archive, CElements& elements);

}  // namespace TextLayout
