#pragma once

#include "Imaging/PixView.h"

/// What the image module does with pixels everywhere.
namespace Image {

/// Of 1, 8 or 32 bits, without a palette; never changed.
using CSharedPix = std::shared_ptr<PIX>;

/// Takes over what a function made. It answers null when memory is short; that is raised.
CPix Checked(PIX* made);

/// Raises ERR_IMAGE_TOO_LARGE for an image that would take 2 GB or more in colours.
void CheckSize(int64_t width, int64_t height, VObj::CUnicodeStringView name);
/// New pixels, all zero: white, or black when grey or coloured.
CPix CreatePix(EColorType type, VObj::CSize size);

/// The same pixels, to be changed.
CPix Copy(const PIX* pix);
/// A row of colours from three bytes for each pixel, red first, and back.
void PackColors(const uint8_t* bytes, int32_t width, uint32_t* words);
void UnpackColors(const uint32_t* words, int32_t width, uint8_t* bytes);

EColorType GetType(const PIX* pix);
VObj::CSize GetSize(const PIX* pix);
/// Makes any decoded picture one of the three types. Transparent pixels lie on white.
CPix Simplify(CPix decoded);
/// Black and white by a level that follows the ground from place to place.
CPix Convert(const PIX* pix, EColorType type);
CPix Binarize(const PIX* pix, int32_t threshold);

/// To be called once, before the first picture.
void PrepareImageLibrary();

}  // namespace Image
