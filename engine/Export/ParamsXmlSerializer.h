/*
 * Reads and writes export parameters as XML; Load answers null on a VObj exception, while Save
 * lets it through.
 */
#pragma once

#include <Export/IParamsXmlSerializer.h>

namespace Export {

class CParamsXmlSerializer final : public IParamsXmlSerializer {
public:
    VObj::CPtr<VObj::IObject> Load(VObj::CUnicodeStringView path) override;
    void Save(VObj::CUnicodeStringView path, VObj::IObject& params) override;
};

}  // namespace Export
