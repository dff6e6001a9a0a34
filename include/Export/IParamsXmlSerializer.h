#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

namespace Export {

/// "Export.ParamsXmlSerializer": the parameters of an export as a file, for tests of exporters.
class IParamsXmlSerializer : public virtual VObj::IObject {
public:
    /// New parameters of the class that the file names. Null without a file that can be read and holds some.
    virtual VObj::CPtr<VObj::IObject> Load(VObj::CUnicodeStringView path) = 0;
    /// Writes no passwords. An object of another kind is an internal error.
    virtual void Save(VObj::CUnicodeStringView path, VObj::IObject& params) = 0;
};

}  // namespace Export
