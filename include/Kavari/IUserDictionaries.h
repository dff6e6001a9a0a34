#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace Kavari {

/// The user's dictionaries of a document, one file for each in a folder of its own. The record holds
/// them all, and loading it replaces them. Names are those of files: one that cannot be such, or could lead
/// out of the folder, raises `EFileCause::PathNotFound`.
class IUserDictionaries : public virtual VObj::IObject {
public:
    // Both answer the name given to the dictionary: the requested one, or where that is taken the same
    // with "#1", "#2" and so on.

    /// Compiles a text file with a word on each line.
    virtual VObj::CUnicodeString CreateDictionary(VObj::CUnicodeStringView requestedName,
                                                  VObj::CUnicodeStringView wordListPath, uint16_t languageId) = 0;
    /// Copies a compiled dictionary.
    virtual VObj::CUnicodeString ImportDictionary(VObj::CUnicodeStringView requestedName,
                                                  VObj::CUnicodeStringView dictionaryPath) = 0;

    virtual VObj::CArray<VObj::CUnicodeString> GetDictionaryNames() const = 0;
    /// An unknown name is an internal error.
    virtual VObj::CUnicodeString GetDictionaryPath(VObj::CUnicodeStringView name) const = 0;
    virtual bool HasDictionaries() const = 0;
    virtual void RemoveAll() = 0;
};

}  // namespace Kavari
