#pragma once

#include <qpdf/QPDFObjectHandle.hh>

#include <map>
#include <string>

/// Ways through a PDF file that end whatever leads where. The PDF library itself follows bookmarks that lead in a ring
/// until all memory is full, branches that meet again as often as there are ways to them, and a long chain of objects
/// until the stack is full; a few bytes are enough for each.
namespace PdfService {

/// Throws when the catalogue leads to more pages than anybody can have, or to one through more nodes. A page that
/// stands there twice is two, and one more object in memory.
void CheckPageTree(QPDFObjectHandle catalogue);

/// What the file gives names of its own, by these names: "/EmbeddedFiles", say, or "/Dests".
std::map<std::string, QPDFObjectHandle> ReadNames(QPDFObjectHandle catalogue, const std::string& kind);

/// To be called before objects are copied into another file. Throws when they are nested too deep for that.
void CheckNesting(const QPDFObjectHandle& copied);

}  // namespace PdfService
