#pragma once

namespace Kavari {

/// As the library tells it of itself in what it writes.
constexpr const char16_t* LibraryVersion = u"1.0.0.0";

}  // namespace Kavari
