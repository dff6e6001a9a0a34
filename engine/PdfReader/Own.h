#pragma once

#include <memory>

namespace PdfReader {

/// What a library in C has made, with the function that lets go of it.
template <class T, class Release>
auto Own(T* made, Release release) {
    return std::unique_ptr<T, Release>(made, release);
}

}  // namespace PdfReader
