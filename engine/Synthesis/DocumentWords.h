#pragma once

#include <VObj/Base/Text.h>

#include <set>

namespace Synthesis {

/// The words of a document tell which hyphens at the ends of lines belong to a word, and which only broke it.
class CDocumentWords {
public:
    /// All lines of a paragraph. What a line's end has broken is no word yet.
    void Add(VObj::CUnicodeStringView text);

    /// Whether the document has a word whose halves stand at both sides of a hyphen between two lines.
    bool HasJoined(VObj::CUnicodeStringView before, VObj::CUnicodeStringView after) const;

    /// Whether the hyphen between two lines goes when the lines end elsewhere.
    bool IsOnlyAtLineEnd(VObj::CUnicodeStringView before, VObj::CUnicodeStringView after) const;

private:
    std::set<VObj::CUnicodeString, std::less<>> words;
    int32_t lineEnds = 0;
    /// At the ends of lines.
    int32_t hyphens = 0;

    static std::pair<VObj::CUnicodeString, VObj::CUnicodeString> FindHalves(VObj::CUnicodeStringView before,
                                                                            VObj::CUnicodeStringView after);
    bool HasWordAcross(VObj::CUnicodeStringView first, VObj::CUnicodeStringView second) const;
};

}  // namespace Synthesis
