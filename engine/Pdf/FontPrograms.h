#pragma once

#include <qpdf/QPDFObjectHandle.hh>

#include <cstdint>
#include <map>
#include <string>

namespace PdfService {

/// What the program that draws a font's letters calls those of each code; nothing for kinds of programs without names.
/// One in compact form is only asked for names of its own, not for those that every reader knows.
std::map<int64_t, std::string> ReadNamesInProgram(QPDFObjectHandle font);

}  // namespace PdfService
