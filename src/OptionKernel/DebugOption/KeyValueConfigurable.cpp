#include "OptionKernel/DebugOption/KeyValueConfigurable.h"

#include <Kw/TaskOptions.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

CKeyValues CKeyValueConfigurable::ApplyTaskOptionsText(VObj::CUnicodeStringView text) {
    const auto options = VObj::CreateObject<Kw::ITaskOptions>(u"Kw.TaskOptions");
    options->SetText(text);
    return ApplyTaskOptions(*options);
}

CKeyValues CKeyValueConfigurable::ApplyHostKeyValues() {
    constexpr VObj::CUnicodeStringView hostClass = u"Kw.TaskOptionsHost";
    if (!VObj::IsRegisteredClassName(hostClass)) {
        return {};
    }
    const VObj::CPtr<Kw::ITaskOptions> options = VObj::CreateObject<Kw::ITaskOptionsHost>(hostClass)->GetTaskOptions();
    return options ? ApplyTaskOptions(*options) : CKeyValues();
}

CKeyValues CKeyValueConfigurable::ApplyTaskOptions(const Kw::ITaskOptions& options) {
    CKeyValues pairs;
    for (VObj::CUnicodeString& key : options.GetKeys()) {
        VObj::CUnicodeString value = options.GetValue(key);
        pairs.push_back({std::move(key), std::move(value)});
    }
    return ApplyKeyValues(pairs);
}

}  // namespace Kavari
