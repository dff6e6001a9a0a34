#pragma once

#include <VObj/Base/Text.h>

namespace Kavari {

/// Users share documents, so the document's folder decides who may read and write what is in it, not the settings of
/// whoever made a file. To be called for each new file and folder, right after it was made; what replaces a file has
/// its rights already.
void TakeRightsOfFolder(VObj::CUnicodeStringView newPath);

/// Copies a folder with all it holds. The copies take the rights of the folder that they lie in; an existing target
/// keeps its own.
void CopyFolder(VObj::CUnicodeStringView from, VObj::CUnicodeStringView to);

}  // namespace Kavari
