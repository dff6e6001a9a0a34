#pragma once

#include "Document/Records/BatchPageAttributes.h"

#include <Kavari/IDocumentPageDataSetter.h>

namespace Kavari {

/// Fills a page's record with what an older program knew of the page. Its errors and warnings are added to those that
/// the page has. A change of the picture that can't be made out is left out, with a warning.
void TakeOldAttributes(CBatchPageAttributes& record, const COldPageAttributes& old);

}  // namespace Kavari
