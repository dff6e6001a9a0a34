#pragma once

#include <Kavari/OptionalEnumSet.h>
#include <Kavari/Options.h>

/// Options of which each field and each switch may be left unspecified.
namespace Kavari {

/// The base of their interfaces. A getter answers nothing for an unspecified field, and a setter that
/// is given nothing leaves the field unspecified.
template <VObj::CountedEnum T>
class INullableOptionsBase : public virtual VObj::IObject {
public:
    KAVARI_OPTION(COptionalEnumSet<T>, Attributes);

    /// Leaves everything unspecified.
    virtual void Clear() = 0;
    virtual bool IsEmpty() const = 0;
    /// Whether every field is specified, and every switch that may be.
    virtual bool IsComplete() const = 0;
};

/// What a block or a layout sets for itself. All else comes from the options of its document, which
/// have the interface `Options`. A change is announced by the owner and can be undone; each operation
/// is one step.
template <class Options, VObj::CountedEnum T>
class INullablePrototypedOptionsBase : public INullableOptionsBase<T> {
public:
    /// The same object, seen as complete options: setting a field there specifies it, and reading one
    /// that is unspecified is an internal error.
    virtual Options* GetNotNullable() = 0;
    /// Specifies every field, and every switch that a block may set, as they are in the source.
    virtual void SetFrom(const Options& source) = 0;
    /// The same for whatever is unspecified yet.
    virtual void SetFromPrototype(const Options& prototype) = 0;
};

}  // namespace Kavari
