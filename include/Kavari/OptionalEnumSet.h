#pragma once

#include <VObj/Base/EnumSet.h>
#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace Kavari {

/// Switches of which each is on, off or left unspecified.
template <VObj::CountedEnum T>
struct COptionalEnumSet {
    using Set = VObj::CEnumSet<T>;

    /// The switches that are on. What it holds beyond `specified` means nothing, but is kept and compared.
    Set values;
    Set specified;

    constexpr VObj::COptional<bool> Get(T member) const {
        return specified.Has(member) ? VObj::COptional<bool>(values.Has(member)) : std::nullopt;
    }
    constexpr COptionalEnumSet& Specify(T member, bool isOn) {
        specified.Add(member);
        values.Set(member, isOn);
        return *this;
    }
    constexpr COptionalEnumSet& Unspecify(T member) {
        specified.Remove(member);
        return *this;
    }
    /// The given switches with those that are specified here in their place.
    constexpr Set MergedInto(const Set& others) const { return (others - specified) | (values & specified); }

    /// Version 0, the specified switches, those that are on.
    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(specified, values);
    }
    friend constexpr bool operator==(const COptionalEnumSet&, const COptionalEnumSet&) = default;
};

}  // namespace Kavari
