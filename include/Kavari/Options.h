#pragma once

#include <VObj/Base/EnumSet.h>
#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

/// What all option objects have in common.
namespace Kavari {

/// How a field's value travels through its getter and setter: texts by reference, all else by value.
template <class T>
using TOptionValue = std::conditional_t<std::is_trivially_copyable_v<T>, T, const T&>;

/// Declares a field of an options interface: `GetName` and `SetName`. A setter that is given the
/// current value does nothing; any other change is announced to the listeners before and after.
#define KAVARI_OPTION(Type, Name)                             \
    virtual Kavari::TOptionValue<Type> Get##Name() const = 0; \
    virtual void Set##Name(Kavari::TOptionValue<Type> value) = 0

/// The base of every options interface, over the enumeration of its switches.
template <VObj::CountedEnum T>
class IOptionsBase : public virtual VObj::IObject {
public:
    KAVARI_OPTION(VObj::CEnumSet<T>, Attributes);
    /// Takes every field from the host's default document options.
    virtual void ResetToDefaults() = 0;
};

/// Gives every field the value that is built into the library, whatever the host's defaults are.
class IInternalOptionsReset {
public:
    virtual ~IInternalOptionsReset() = default;
    virtual void Reset() = 0;
};

}  // namespace Kavari
