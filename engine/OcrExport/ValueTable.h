#pragma once

#include <VObj/Base/EnumSet.h>
#include <VObj/Errors/Exceptions.h>

namespace OcrExport {

/// The entry for a value in a table that has one for each, in their order. Stored options may hold any number; one that
/// is no value is an internal error.
template <class Entry, VObj::CountedEnum T>
constexpr const Entry& GetEntry(const Entry (&table)[VObj::EnumInfo<T>::Count], T value) {
    const auto index = static_cast<std::size_t>(value);
    VObj::Verify(index < std::size(table));
    return table[index];
}

}  // namespace OcrExport
