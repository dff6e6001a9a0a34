#pragma once

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/BaseFile.h>

namespace Kavari {

/// Whether a file's content is at fault, and not the way to it. Content of a newer version is not damaged.
bool IsDamage(const VObj::CException& exception);

/// Reads something whose version was told, and not refused, by what it belongs to. So content that seems to be of a
/// newer one is damaged: it raises ERR_BAD_ARCHIVE with the name.
template <class Read>
decltype(auto) ReadOfKnownVersion(VObj::CUnicodeStringView name, Read&& read) {
    try {
        return std::forward<Read>(read)();
    } catch (const VObj::CCheckException& exception) {
        if (exception.Is(VObj::ERR_BAD_ARCHIVE_VERSION)) {
            VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, name);
        }
        throw;
    }
}

/// Reads something that may be damaged: that is a warning, and answers false. Whatever else is in the way is raised.
template <class Read>
bool ReadUnlessDamaged(Read&& read) {
    try {
        std::forward<Read>(read)();
        return true;
    } catch (const VObj::CException& exception) {
        if (!IsDamage(exception)) {
            throw;
        }
        VObj::Warning(exception);
        return false;
    }
}

/// Has a damaged file renamed to the first name that is free: its own with ".damaged", ".damaged2" and so on behind it.
template <class Rename>
void KeepAsDamaged(const VObj::CUnicodeString& path, Rename&& rename) {
    const VObj::CUnicodeString name = path + u".damaged";
    VObj::CUnicodeString free = name;
    for (int i = 2; !rename(free); ++i) {
        free = name + VObj::UnicodeStr(i);
    }
}
/// Makes a copy of the file that is called so, for whoever replaces it. Answers the copy's path.
VObj::CUnicodeString KeepCopyAsDamaged(VObj::CBaseFile& file);

}  // namespace Kavari
