#pragma once

#include <Kavari/IProcessingCallback.h>

/// What the PDF file says that a page comes from. The page must be held; the callback may be null and hears what is
/// wrong with the file.
namespace Kavari {

class CBatchPage;

/// Whether the file has a text for the page that can be used. The page remembers what was found out.
bool HasTextLayer(CBatchPage& page, const VObj::CPtr<IProcessingCallback>& callback);
/// Whether that text is as good as a recognised one.
bool IsTextLayerTrusted(CBatchPage& page);
/// Whether a field of the file is signed; nobody checks by whom. False for a file that can't be opened.
bool HasSignedPdfFile(CBatchPage& page, const VObj::CPtr<IProcessingCallback>& callback);

}  // namespace Kavari
