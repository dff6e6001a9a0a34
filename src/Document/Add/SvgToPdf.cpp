#include "Document/Add/SvgToPdf.h"

#include <PdfService/IPdfServices.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

bool IsSvgFile(VObj::CUnicodeStringView path) {
    return VObj::EqualsNoCase(VObj::FileSystem::GetExt(path), u".svg");
}

VObj::CUnicodeString ConvertSvgToPdf(VObj::CUnicodeStringView path) {
    const auto services = VObj::CreateObject<PdfService::IPdfServices>(u"PdfService.IPdfServices");
    const VObj::CPtr<PdfService::IPdfDocument> drawing = services->LoadSvg(path);
    VObj::CUnicodeString target = VObj::TempFile::NewInDir(VObj::FileSystem::GetVirtualRootDir(), {}, u"pdf");
    VObj::CRollback removing([&] { VObj::TempFile::Delete(target); });
    VObj::CFile file(target, VObj::EOpen::Create);
    services->Save(*drawing, file);
    file.Close();
    removing.Commit();
    return target;
}

}  // namespace Kavari
