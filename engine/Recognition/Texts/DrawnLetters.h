#pragma once

#include "Recognition/Page/Pix.h"

#include <TextLayout/RecognizedText.h>

#include <array>
#include <functional>
#include <span>

/// How the letters and signs of a page look, to be compared with each other.
namespace Recognition {

/// Where a place of a text lies on the page that it was read from.
using CToPage = std::function<VObj::CRect(const VObj::CRect&)>;

/// A letter as it stands in its line, drawn at one size: so its height above the line is a part of its look.
constexpr int32_t LookWidth = 24;
constexpr int32_t LookHeight = 30;
struct CLook {
    std::array<uint8_t, std::size_t{LookWidth}* LookHeight> pixels = {};
    /// The sum of their squares.
    int32_t weight = 0;
};

/// 0 for two that are the same, 1 for those that have nothing in common.
float GetDistance(const CLook& one, const CLook& other);

/// One unit of a text, which stays where it is.
struct CDrawnLetter {
    TextLayout::CRecognizedText* text = nullptr;
    std::size_t position = 0;
    CLook look = {};

    char16_t& Get() const { return text->text[position]; }
};

/// Those that are wanted, without what touches others or is too small to tell.
VObj::CArray<CDrawnLetter> DrawLetters(
    std::span<TextLayout::CRecognizedText* const> texts, PIX* gray, const CToPage& toPage,
    const std::function<bool(const TextLayout::CRecognizedText& text, std::size_t position)>& isWanted);

}  // namespace Recognition
