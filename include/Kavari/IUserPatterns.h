#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace Kavari {

/// Character patterns that the recogniser was trained with, one file for each. The record holds them
/// all, and loading it replaces them. Names are compared without regard to case and to blanks around
/// them; one that cannot be that of a file, or could lead out of the folder, raises
/// `EFileCause::PathNotFound`. An object made by name, "Kavari.UserPatterns", has a folder of its own for as
/// long as it lives.
class IUserPatterns : public virtual VObj::IObject {
public:
    virtual int32_t GetCount() const = 0;
    virtual VObj::CUnicodeString GetName(int32_t index) const = 0;
    /// -1 when there is none.
    virtual int32_t Find(VObj::CUnicodeStringView name) const = 0;
    /// The file of a pattern, whether or not it exists.
    virtual VObj::CUnicodeString GetFilePath(VObj::CUnicodeStringView name) const = 0;
    /// Lists the files anew: nothing is listed before the first call.
    virtual void Refresh() = 0;

    // An unknown name is an internal error, and so is a new one that is empty or taken.

    /// Adds an untrained pattern.
    virtual void Add(VObj::CUnicodeStringView name) = 0;
    virtual void Rename(VObj::CUnicodeStringView name, VObj::CUnicodeStringView newName) = 0;
    virtual void Delete(VObj::CUnicodeStringView name) = 0;
    virtual void RemoveAll() = 0;

    /// Lets the recogniser's object change the pattern; true when it did, and the file is written anew.
    virtual bool LoadPattern(VObj::IObject& trainer, VObj::CUnicodeStringView name) = 0;
};

}  // namespace Kavari
