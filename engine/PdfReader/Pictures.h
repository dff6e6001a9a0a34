#pragma once

#include "Protocol.h"

#include <string>
#include <vector>

/// Files whose pages are pictures: DjVu and HD Photo, for which there are libraries in C.
namespace PdfReader {

/// None for a file that is neither, or damaged.
std::vector<CPictureSize> MeasurePictures(const std::string& path);
/// A binary PBM or PPM file; nothing for a damaged page.
std::string ShowPicture(const std::string& path, int32_t page);

std::vector<CPictureSize> MeasureDjVu(const std::string& path);
std::string ShowDjVu(const std::string& path, int32_t page);
std::vector<CPictureSize> MeasureHdPhoto(const std::string& path);
std::string ShowHdPhoto(const std::string& path);

/// A white picture as such a file, whose rows begin behind `head` bytes. Nothing for one that is too large.
std::string MakePnm(const CPictureSize& size, bool isBlackAndWhite, std::size_t& head);

}  // namespace PdfReader
