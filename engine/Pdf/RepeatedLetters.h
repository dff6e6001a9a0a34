#pragma once

#include "PdfReader/Protocol.h"

#include <VObj/Base/Values.h>

namespace PdfService {

/// Some programs set a text twice in one place, or nearly, to make it bold or give it a shadow. It is read once.
void RemoveRepeatedLetters(VObj::CArray<PdfReader::CLetter>& letters);

}  // namespace PdfService
