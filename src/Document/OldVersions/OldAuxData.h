#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari {

class CBatch;

/// Older versions kept what PDF files say of their texts once for the whole document, in its folder "auxData". Gives
/// each page its own, and deletes the folder. What fails is a warning: the folder stays then, and is looked at again
/// when the document is next opened.
void ConvertOldAuxData(CBatch& document) noexcept;

/// "Kavari.BatchPageOldAuxDataSerializationInfo": tells which page of its file a part is about.
class CBatchPageOldAuxDataSerializationInfo final : public virtual VObj::IObject {
public:
    int32_t pageNumber = -1;

    void Serialize(VObj::CArchive& archive) override { archive.Serialize(pageNumber); }
};

}  // namespace Kavari
