#pragma once

#include <VObj/Archive/Archive.h>

#include <functional>

namespace Tests {

/// Loads valid bytes with every single byte changed in several ways, and cut short at every length.
/// A loader may accept what it gets or refuse it as damaged; it must not crash, hang, take memory
/// that the bytes cannot account for, or find fault with the program. Bytes from `testedSize` on stay whole: a large
/// record that is tested on its own may stand there.
void ExpectSurvivesDamage(const VObj::CBytes& stored, const std::function<void(VObj::CArchive&)>& load,
                          std::size_t testedSize = SIZE_MAX);

template <class T>
VObj::CBytes Stored(const T& value) {
    VObj::CMemoryFile file(u"stored");
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
    archive.Store(value);
    archive.Close();
    return file.Detach();
}

/// The same for a class or record of its own, given one with something in it. Every stored class has
/// a test with this line. What was accepted must also be fit to be stored again.
template <class T>
void ExpectSurvivesDamage(const T& sample, std::size_t testedSize = SIZE_MAX) {
    const auto load = [](VObj::CArchive& archive) {
        T loaded;
        archive.Serialize(loaded);
        Stored(loaded);
    };
    ExpectSurvivesDamage(Stored(sample), load, testedSize);
}

}  // namespace Tests
