#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// Writes the files of a folder, and of the folders below it, whose names fit the mask, or reads such
/// files into the folder, where they replace others of their names. Without files there need be no
/// folder. Before the first one is made, all paths are checked: one that leads out of the folder or
/// through a link raises ERR_BAD_ARCHIVE.
void SerializeFolder(VObj::CUnicodeStringView folder, VObj::CArchive& archive, VObj::CUnicodeStringView mask);

}  // namespace Kavari
