#include "OptionKernel/NamedFile.h"

#include "Foundation/Core/TextFiles.h"
#include "Foundation/Tools/BusyFiles.h"

#include <VObj/Files/MemoryFile.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

static constexpr uint32_t Utf8 = 65001;

static VObj::CPtr<IArchive> CreateNamedArchive(TOptionsFileFormat format) {
    VObj::Verify(format == TOptionsFileFormat::Xml || format == TOptionsFileFormat::Json);
    return VObj::CreateObject<IArchive>(format == TOptionsFileFormat::Xml ? u"Kavari.XmlArchive"
                                                                          : u"Kavari.JsonArchive");
}

VObj::CBytes ReadSharedFile(VObj::CUnicodeStringView path) {
    VeskTools::CBusyFileAccessSettings settings(OptionFileTimeout);
    VObj::CFile file;
    VeskTools::OpenBusyFile(settings, file, path, VObj::EOpen::Read);
    return file.ReadToEnd<VObj::CBytes>();
}

CNamedValue ReadNamedFile(VObj::CUnicodeStringView path, TOptionsFileFormat format, VObj::CUnicodeStringView rootName) {
    VObj::CMemoryFile file(ReadSharedFile(path));
    const auto text = Ravik::ReadTextFile(file, Utf8);
    if (!text) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, path);
    }
    return CreateNamedArchive(format)->Read(*text, rootName, path);
}

void WriteNamedFile(VObj::CBaseFile& file, const CNamedValue& root, TOptionsFileFormat format) {
    Ravik::WriteTextFile(file, CreateNamedArchive(format)->Write(root), Utf8);
}

}  // namespace Kavari
