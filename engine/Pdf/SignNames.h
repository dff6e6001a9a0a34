#pragma once

#include <string>

namespace PdfService {

/// In UTF-16, first byte first, a sign whose name the page reader doesn't know: it takes it for the letter that has the
/// same code in other fonts, as "h" for an angle bracket. Empty for other names.
std::string ReadMistakenSign(const std::string& name);
/// One that it may only leave out.
std::string ReadNumberedSign(const std::string& name);

}  // namespace PdfService
