#pragma once

#include <Kw/TaskOptions.h>

#include <VObj/Base/Values.h>

namespace Kw {

class CTaskOptionsImpl final : public ITaskOptions {
public:
    void SetText(VObj::CUnicodeStringView text) override;
    VObj::CArray<VObj::CUnicodeString> GetKeys() const override;
    VObj::CUnicodeString GetValue(VObj::CUnicodeStringView key) const override;

private:
    struct COption {
        VObj::CUnicodeString key;
        VObj::CUnicodeString value;
    };
    VObj::CArray<COption> options;
};

}  // namespace Kw
