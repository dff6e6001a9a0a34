#pragma once

#include "Document/Pages/PageArrays.h"

#include <Kavari/IProcessingCallback.h>

namespace Kavari {

class CBatch;

/// The ids of the languages in which the PDF files hold texts for these pages, the most frequent one first. Each file
/// is opened once; what can't be opened adds nothing. Nothing once the callback, which may be null, has stopped it.
VObj::CArray<uint16_t> FindSourceLanguages(CBatch& document, const CBatchPagesArray& pages,
                                           const VObj::CPtr<IProcessingCallback>& callback);

}  // namespace Kavari
