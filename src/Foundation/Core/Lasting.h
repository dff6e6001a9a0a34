#pragma once

#include <cstddef>
#include <new>

namespace Kavari {

/// A static object that is never destroyed and takes no memory that would be left behind when the module unloads. For
/// values that are empty, or hold no memory of their own.
template <class T>
class TLasting {
public:
    TLasting() { ::new (memory) T(); }

    const T& operator*() const noexcept { return *std::launder(reinterpret_cast<const T*>(memory)); }

private:
    alignas(T) std::byte memory[sizeof(T)];
};

}  // namespace Kavari
