#pragma once

#include <Kavari/NamedArchive.h>

namespace Kavari {

/// Trees nested deeper than this are neither written nor read, which walks them by recursion.
constexpr std::size_t DeepestTree = 1000;

/// Builds the tree from what a parser finds, from the first character of the text to the last.
class CTreeBuilder {
public:
    explicit CTreeBuilder(VObj::CUnicodeStringView nameOfArchive) : archiveName(nameOfArchive) {}
    CTreeBuilder(const CTreeBuilder&) = delete;
    CTreeBuilder& operator=(const CTreeBuilder&) = delete;

    /// Opens a new value inside the open one.
    CNamedValue& Begin(VObj::CUnicodeStringView name);
    CNamedValue& Current() { return *open.back(); }
    void End() { open.pop_back(); }
    CNamedValue TakeRoot();

    /// Raises ERR_BAD_ARCHIVE unless the condition holds.
    void Check(bool condition) const {
        if (!condition) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, archiveName);
        }
    }

private:
    VObj::CUnicodeString archiveName;
    /// Holds the root alone.
    CNamedValue document;
    VObj::CArray<CNamedValue*> open{&document};
};

}  // namespace Kavari
