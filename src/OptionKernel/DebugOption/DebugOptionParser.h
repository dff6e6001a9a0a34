#pragma once

#include <Kavari/KeyValue.h>

namespace Kavari {

/// Applies pairs to a tree of option objects and lists them. A key reads Kavari.Name.Part.Part; a
/// part is a name, which groups of names in brackets may follow: Name[a,b]. Holds no state between
/// calls; the tree must outlive it.
class CDebugOptionParser {
public:
    CDebugOptionParser(IDebugOptionObject& treeRoot, VObj::CUnicodeStringView configurableName)
        : root(treeRoot), name(configurableName) {}

    /// Answers the pairs that nothing in the tree took, without those that are for others.
    CKeyValues ApplyKeyValues(const CKeyValues& pairs) const;
    /// False when the pair is for this tree and nothing took it.
    bool ProcessKeyValue(const CKeyValue& pair) const;
    CKeyValues GetChangedKeyValues() const;

private:
    IDebugOptionObject& root;
    VObj::CUnicodeString name;
};

}  // namespace Kavari
