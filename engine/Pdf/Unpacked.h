#pragma once

#include <qpdf/QPDFObjectHandle.hh>

#include <VObj/Files/MemoryFile.h>

namespace PdfService {

/// Appends what a stream unpacks to; 3 MB of a file can hold 3 GB. False when it is damaged or longer than the limit,
/// and for forms of pictures, which only the page reader knows.
bool Unpack(QPDFObjectHandle stream, std::size_t limit, VObj::CBytes& bytes);
/// Whether that is where the bytes go.
bool HasLimit(const Pipeline& target);

}  // namespace PdfService
