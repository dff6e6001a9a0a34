#pragma once

#include "Protocol.h"

#include <functional>
#include <string>
#include <vector>

/// Formats for which there are libraries in C.
namespace PdfReader {

using CWriter = std::function<bool(const void* bytes, std::size_t count)>;

/// All pages of an XPS file as a PDF file. False for what is none, or damaged.
bool ConvertXps(const std::string& path, const CWriter& write);

// DjVu and HD Photo. A file that is neither, or damaged, has no pages.

std::vector<CPictureSize> MeasurePictures(const std::string& path);
/// A binary PBM or PPM file; nothing for a damaged page.
std::string ShowPicture(const std::string& path, int32_t page);

std::vector<CPictureSize> MeasureHdPhoto(const std::string& path);
std::string ShowHdPhoto(const std::string& path);

/// The head of a PNM file with that many rows of bytes behind it.
std::string MakePnm(const CPictureSize& size, bool isBlackAndWhite, std::size_t& head);

}  // namespace PdfReader
