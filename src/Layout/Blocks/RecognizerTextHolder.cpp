/*
 * Converts a block's recognised text between stored form and live object. Get builds the object
 * once and keeps it; Serialize passes on the stored form alone, and loading drops the live object.
 */
#include "Layout/Blocks/RecognizerTextHolder.h"

namespace Kavari {

Ocr::IRecognizerText* CRecognizerTextHolder::Get() const {
    if (!live && stored->HasObject()) {
        live = VObj::As<Ocr::IRecognizerText>(stored->CreateObject());
        if (!live) {
            GenerateCheck(VObj::ERR_BAD_ARCHIVE, stored->GetClassName());
        }
    }
    return live.Get();
}

void CRecognizerTextHolder::Serialize(VObj::CArchive& archive) {
    VObj::CPtr<const CBufferedObject> text = stored;
    archive.Serialize(text);
    // A null read from the archive is refused here, which keeps `stored` from ever becoming null.
    archive.Check(static_cast<bool>(text));
    if (archive.IsLoading()) {
        *this = CRecognizerTextHolder(std::move(text));
    }
}

}  // namespace Kavari
