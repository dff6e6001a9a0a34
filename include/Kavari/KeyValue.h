#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

/// Settings as pairs of texts, such as ("Kavari.Options.TextDocumentOptions.AlternativesQuality",
/// "70"). A key is the prefix "Kavari", the name of what is configured and the way to a field,
/// separated by points; values of a set may follow a field's name in brackets.
namespace Kavari {

struct CKeyValue {
    VObj::CUnicodeString key;
    VObj::CUnicodeString value;
    friend bool operator==(const CKeyValue&, const CKeyValue&) = default;
};
using CKeyValues = VObj::CArray<CKeyValue>;

/// What hosts configure by pairs: the document options ("Options") and the engine options ("Library").
/// Derived from virtually, so that `CKeyValueConfigurable` can implement it beside other interfaces.
class IKeyValueConfigurable : public virtual VObj::IObject {
public:
    // Each answers the pairs that it did not recognise, in their order. Pairs for others are passed
    // over. What a setter raises reaches the caller; the pairs before it stay applied.

    /// Takes the text of a task's options, a line "key=value" for each.
    virtual CKeyValues ApplyTaskOptionsText(VObj::CUnicodeStringView text) = 0;
    virtual CKeyValues ApplyKeyValues(const CKeyValues& pairs) = 0;
    /// Takes the pairs that the host's task options hold.
    virtual CKeyValues ApplyHostKeyValues() = 0;

    /// The settings that differ from their defaults, in a form that can be applied elsewhere.
    virtual CKeyValues GetChangedKeyValues() = 0;
};

enum class TDebugOptionMode { Set, Describe, ListChanges };

/// One part of a key, as in Name[a,b][c].
struct CDebugOptionPathEntry {
    VObj::CUnicodeString name;
    VObj::CArray<VObj::CArray<VObj::CUnicodeString>> groups;
};

/// One pass over a tree of option objects.
struct CDebugOptionRequest {
    TDebugOptionMode mode = TDebugOptionMode::Set;
    /// The text to apply and the parts of its key below the root, with `Set` only.
    VObj::CUnicodeString value;
    VObj::CArray<CDebugOptionPathEntry> path;
    /// With `ListChanges`: lists also what has its default.
    bool isWhole = false;
};

struct CDebugOptionOutput {
    /// The parts of the key of the object that is being processed.
    VObj::CArray<VObj::CUnicodeString> keyPrefix;
    /// With `Describe` each value is the field's type, with `ListChanges` the field's text.
    CKeyValues pairs;
    /// With `Describe` the names of every enumeration that a field uses, by the name of its type.
    VObj::CMap<VObj::CUnicodeString, VObj::CArray<VObj::CUnicodeString>> types;
};

/// An option object's face toward such passes.
class IDebugOptionObject {
public:
    virtual ~IDebugOptionObject() = default;
    /// `depth` is the index of the path entry that names one of this object's fields or children.
    /// Answers whether the request was handled.
    virtual bool Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output) = 0;
};

}  // namespace Kavari
