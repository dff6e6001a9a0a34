#pragma once

#include <cstddef>
#include <functional>
#include <string>

/// Drawings that become PDF files. False for what is none, or damaged.
namespace PdfReader {

/// Takes the next bytes of a file; false ends the work.
using CWriter = std::function<bool(const void* bytes, std::size_t count)>;

bool ConvertSvg(int descriptor, const CWriter& write);
/// All pages of the file.
bool ConvertXps(const std::string& path, const CWriter& write);

}  // namespace PdfReader
