#pragma once

#include "Recognition/Texts/TickBoxes.h"

namespace Recognition {

/// The thin circles before the answers of a form, of which one is to be ticked. Those that are have a disc inside.
VObj::CArray<CTickBox> FindTickCircles(PIX* ink, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution);

/// Those of a whole page, also the ones without a text behind them, as in the rows of a table: where there are some
/// that begin answers, the others are as large.
VObj::CArray<CTickBox> FindTickCirclesOfPage(PIX* page, int32_t resolution);

/// Puts them in the place of what the engine has taken them for.
void TellTickCircles(const VObj::CArray<CTickBox>& circles, TextLayout::CRecognizedText& text);

}  // namespace Recognition
