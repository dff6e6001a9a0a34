#pragma once

#include <VObj/Files/BaseFile.h>

/// Whole text files. Code pages are given by their numbers, 0 for the system's own.
namespace Ravik {

/// The file's text. A byte-order mark tells the encoding and is no part of the text; without one it
/// is the code page asked for. Characters 0 become blanks. Nothing when the bytes do not fit the
/// encoding.
std::optional<VObj::CUnicodeString> ReadTextFile(VObj::CBaseFile& file, uint32_t codePage = 0);
std::optional<VObj::CUnicodeString> DecodeText(std::string_view bytes, uint32_t codePage = 0);

/// Writes the text at the file's position; at the start of the file a Unicode text gets its
/// byte-order mark. A code page that cannot hold the text is an internal error.
void WriteTextFile(VObj::CBaseFile& file, VObj::CUnicodeStringView text, uint32_t codePage);

/// Makes the destination's content that of the source.
void CopyFileContent(VObj::CBaseFile& source, VObj::CBaseFile& destination);

}  // namespace Ravik
