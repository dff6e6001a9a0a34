#pragma once

#include "Imaging/Pix.h"

/// Light and shade, made even. All give null when nothing would change. Black-and-white images have neither.
namespace Image {

/// As if light fell evenly. White ground means that the paper becomes white; otherwise it keeps its colour.
CPix EqualizeBrightness(const PIX* pix, bool hasWhiteBackground);
/// The paper white without its grain, the letters dark.
CPix WhitenBackground(const PIX* pix);
/// Pale letters become dark, the paper stays.
CPix EnhanceLocalContrast(const PIX* pix);
/// Dark parts become lighter, glaring ones a little darker.
CPix CorrectShadowsHighlights(const PIX* pix);
/// The dark bands that a scanner leaves where the paper doesn't lie flat: along the edges and in the fold of a book.
CPix RemoveScannerShadow(const PIX* pix);
/// Where they are: whole columns and rows.
VObj::CArray<VObj::CRect> FindShadowStrips(const PIX* pix);

}  // namespace Image
