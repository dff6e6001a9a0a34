#pragma once

#include <VObj/Files/FileSystem.h>

namespace Kavari {

/// Whether there is a link, a pipe or the like, which copies of documents leave out, with a warning: a link would bring
/// in what lies elsewhere.
bool IsForeign(VObj::CUnicodeStringView path);
/// Copies a folder with all it holds but for such entries. The copies take the rights of the folder that they lie in;
/// an existing target keeps its own.
void CopyFolder(VObj::CUnicodeStringView from, VObj::CUnicodeStringView to);
/// The same for one entry.
void CopyEntry(VObj::CUnicodeStringView from, const VObj::FileSystem::CEntry& entry, VObj::CUnicodeStringView to);

}  // namespace Kavari
