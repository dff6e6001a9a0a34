#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

/// The texts that a task is started with, by their keys.
namespace Kw {

/// "Kw.TaskOptions", a new and empty object each time.
class ITaskOptions : public virtual VObj::IObject {
public:
    /// Takes one "key=value" from each line of the text, in place of all that the object held.
    virtual void SetText(VObj::CUnicodeStringView text) = 0;
    /// In the order of the lines; a key that is given twice stands where it stood first.
    virtual VObj::CArray<VObj::CUnicodeString> GetKeys() const = 0;
    /// The last value given for the key; empty for an unknown one.
    virtual VObj::CUnicodeString GetValue(VObj::CUnicodeStringView key) const = 0;
};

/// "Kw.TaskOptionsHost", which a host that runs tasks registers.
class ITaskOptionsHost : public virtual VObj::IObject {
public:
    /// The options of the task that this process runs, or null.
    virtual VObj::CPtr<ITaskOptions> GetTaskOptions() = 0;
};

}  // namespace Kw
