#pragma once

#include "Protocol.h"

#include <string>
#include <vector>

namespace PdfReader {

/// The languages of a text in UTF-8; at most three, since more are guesses.
std::vector<CLanguage> FindLanguages(const std::string& text);

}  // namespace PdfReader
