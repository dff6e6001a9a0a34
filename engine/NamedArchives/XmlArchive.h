#pragma once

#include <Kavari/NamedArchive.h>

namespace Kavari {

class CXmlArchive final : public IArchive {
public:
    VObj::CUnicodeString Write(const CNamedValue& root) override;
    CNamedValue Read(VObj::CUnicodeStringView text, VObj::CUnicodeStringView rootName,
                     VObj::CUnicodeStringView archiveName) override;
};

}  // namespace Kavari
