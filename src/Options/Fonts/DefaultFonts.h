#pragma once

#include <Kavari/OptionEnums.h>

#include <span>

/// The font families that the predefined filters `Arabic` to `Default` stand for. Any other filter is an internal
/// error. The names live as long as the module.
namespace Kavari {

std::span<const VObj::CUnicodeStringView> GetPredefinedFontNames(TPredefinedFontFilter filter);
inline std::span<const VObj::CUnicodeStringView> GetDefaultFontNames() {
    return GetPredefinedFontNames(TPredefinedFontFilter::Default);
}

}  // namespace Kavari
