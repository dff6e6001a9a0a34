/// The file "delStyles.dat":
///
///     version    0
///     names      their count as int32, and each

#include "Document/DocumentSynthesis/DeletedStylesStorage.h"

#include <VObj/Files/ReplacedFile.h>

namespace Kavari {

using VObj::CArchive;

void CDeletedStylesStorage::Load(VObj::CUnicodeStringView path) {
    VObj::CFile file(path, VObj::EOpen::Read, VObj::EBelongs::ToFolder);
    CArchive archive(file, CArchive::EDirection::Loading);
    archive.SerializeVersion(0);
    const auto stored = archive.Load<VObj::CArray<VObj::CUnicodeString>>();
    names.insert(stored.begin(), stored.end());
}

void CDeletedStylesStorage::Save(VObj::CUnicodeStringView path) {
    VObj::CReplacedFile file(path, VObj::EBelongs::ToFolder);
    CArchive archive(file.Content(), CArchive::EDirection::Storing);
    archive.SerializeVersion(0);
    archive.Store(VObj::CArray<VObj::CUnicodeString>(names.begin(), names.end()));
    archive.Close();
    file.Commit();
    isStored = true;
}

}  // namespace Kavari
