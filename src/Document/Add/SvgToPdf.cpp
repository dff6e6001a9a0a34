#include "Document/Add/SvgToPdf.h"

#include <PdfService/IPdfServices.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Kavari {

bool IsSvgFile(VObj::CUnicodeStringView path) {
    constexpr VObj::CUnicodeStringView extension = u".svg";
    const auto isSame = [](char16_t a, char16_t b) { return (a >= u'A' && a <= u'Z' ? a - u'A' + u'a' : a) == b; };
    return std::ranges::equal(VObj::FileSystem::GetExt(path), extension, isSame);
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
