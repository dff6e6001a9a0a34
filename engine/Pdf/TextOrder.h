#pragma once

#include "Brisca/PageText.h"

#include <array>
#include <vector>

namespace PdfService {

/// Puts the words of a page into the order in which its file writes them, which is mostly the one in which they are
/// read: tables row by row, columns one after the other. `begins` tells where the file's texts begin, one after the
/// other; places are shares of the page's width and height. Returns for each letter to which of the texts it belongs.
VObj::CArray<std::size_t> OrderWords(const std::vector<std::array<float, 2>>& begins,
                                     VObj::CArray<Brisca::CPageText::CLetter>& letters);

/// Puts signs into such a text, each beside the word that stands closest on its line. They take the place of the
/// letters that they cover.
void AddSigns(VObj::CArray<Brisca::CPageText::CLetter> signs, VObj::CArray<Brisca::CPageText::CLetter>& letters);

}  // namespace PdfService
