#pragma once

#include "Document/Read/PageSessionHolder.h"

#include <Kavari/IProcessingCallback.h>

namespace Kavari {

class CBatchPage;

/// Shows the engine the checkmarks of a page, which must be held, that are detected automatically. What it has learnt
/// stays with these blocks. The callback may be null.
void LearnPageCheckmarks(CBatchPage& page, CPageSessionHolder& sessions,
                         const VObj::CPtr<IProcessingCallback>& callback);

}  // namespace Kavari
