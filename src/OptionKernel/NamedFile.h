#pragma once

#include <Kavari/IDocumentOptionsSupport.h>
#include <Kavari/NamedArchive.h>

/// Trees of named values in XML and JSON files. The format must not be binary.
namespace Kavari {

/// How long a file that somebody else holds is tried again, in milliseconds.
constexpr int32_t OptionFileTimeout = 1000;

VObj::CBytes ReadSharedFile(VObj::CUnicodeStringView path);

/// Reads a file, in UTF-8 unless it says otherwise.
CNamedValue ReadNamedFile(VObj::CUnicodeStringView path, TOptionsFileFormat format, VObj::CUnicodeStringView rootName);
/// Writes in UTF-8, with a byte-order mark.
void WriteNamedFile(VObj::CBaseFile& file, const CNamedValue& root, TOptionsFileFormat format);

}  // namespace Kavari
