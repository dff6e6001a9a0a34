#pragma once

#include "Text/Elements.h"

namespace TextLayout {

/// Reads or writes a place by its distance from another one: as a small value 2v, or -2v - 1 for a negative v.
void SerializeStep(VObj::CArchive& archive, int32_t& value, int32_t from);

/// Whether its parts fit together and all places lie on a page.
bool IsSound(const CRecognizedText& text);

/// Reads or writes all elements of a page, in one of the forms of texts. What a page says of itself must fit together,
/// or ERR_BAD_ARCHIVE is raised.
void SerializeElements(VObj::CArchive& archive, CElements& elements, int32_t form);

}  // namespace TextLayout
