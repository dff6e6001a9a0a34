#include "Synthesis/DocumentColors.h"

#include "Synthesis/WordLooks.h"
#include "Text/Colors.h"
#include "Text/LineLooks.h"

#include <algorithm>
#include <array>

namespace Synthesis {

using Kavari::BlackColor;
using Kavari::CBlockColor;
using Kavari::NoColor;
using Kavari::WhiteColor;
using TextLayout::CWordColors;
using TextLayout::GetTint;

namespace {

int32_t GetMost(CBlockColor color) {
    return std::max({color.Red(), color.Green(), color.Blue()});
}

/// A colour whose channels are those of others, worked on one by one.
template <class Function, class... Colors>
CBlockColor Combine(Function&& function, Colors... colors) {
    const auto channel = [&](int32_t level) { return static_cast<uint8_t>(std::clamp(level, 0, 255)); };
    return CBlockColor::FromChannels(channel(function(colors.Red()...)), channel(function(colors.Green()...)),
                                     channel(function(colors.Blue()...)));
}

/// What a colour would be if the ink were black and the paper white.
CBlockColor Correct(CBlockColor color, const CPageLight& light) {
    return Combine(
        [](int32_t level, int32_t black, int32_t white) { return (level - black) * 255 / std::max(white - black, 1); },
        color, light.ink, light.paper);
}

/// The light of a place where the paper looks otherwise.
CPageLight MoveTo(CBlockColor paper, CPageLight light) {
    const auto scale = [](int32_t black, int32_t white, int32_t own) { return black * own / std::max(white, 1); };
    light.ink = Combine(scale, light.ink, light.paper, paper);
    light.paper = paper;
    return light;
}

/// What black ink looks like in strokes that are as thick as these.
CBlockColor FindInk(const CPageLight& light, double stroke) {
    constexpr double thick = 5;
    if (stroke == 0) {
        return light.ink;
    }
    const double thinness = (thick - stroke) / std::max(thick - light.usualStroke, 0.5);
    const auto share = static_cast<int32_t>(100 * std::clamp(thinness, 0.0, 1.5));
    return Combine([=](int32_t ink, int32_t full) { return full + (ink - full) * share / 100; }, light.ink,
                   light.thickInk);
}

/// White letters take some of the colour that is around them: they have no other one, and no more of it.
bool IsWhiteOn(CBlockColor ground, CBlockColor ink) {
    constexpr int32_t darkest = 150;
    const std::array inks{ink.Red(), ink.Green(), ink.Blue()};
    const std::array grounds{ground.Red(), ground.Green(), ground.Blue()};
    const auto most = std::ranges::max_element(inks) - inks.begin();
    const auto least = std::ranges::min_element(inks) - inks.begin();
    return ink.Luminance() >= darkest && GetTint(ink) <= GetTint(ground) &&
           2 * (grounds[static_cast<std::size_t>(most)] - grounds[static_cast<std::size_t>(least)]) >= GetTint(ground);
}

/// Yellow paper and stains are warm, and so is the light of lamps: only a marker is as yellow as that.
bool IsColoredGround(CBlockColor ground, bool isPaperWhite) {
    const bool isWarm = ground.Red() >= ground.Green() && ground.Green() >= ground.Blue();
    return GetTint(ground) >= (isPaperWhite ? 12 : !ground.IsLight() ? 30 : isWarm ? 120 : 70);
}

/// Nobody sees a tint in what is nearly black. Scans give one to black ink, too, but where that is even, none as strong
/// as that of dark blue or green letters.
bool IsColoredInk(CBlockColor ink, CBlockColor seen, bool isInkEven) {
    const int32_t least = isInkEven ? 22 : 45;
    return std::min(GetTint(ink), GetTint(seen)) >= least && GetMost(ink) >= (isInkEven ? 50 : 70);
}

/// Single letters and signs are measured badly on scans. The ground of a box to be ticked is its own, and a bullet
/// fills the place where one would be seen.
bool IsMeasuredWell(VObj::CUnicodeStringView word, bool isDrawn) {
    constexpr VObj::CUnicodeStringView signs = u"\u2610\u2611\u2612\u25EF\u25C9\u2022\u25CF\u25AA\u25A0";
    return isDrawn ? word.find_first_not_of(signs) != word.npos
                   : word.size() > 1 && !std::ranges::all_of(word, TextLayout::IsMark);
}

struct CColoredWord {
    int32_t begin = 0;
    int32_t end = 0;
    CWordColors colors;
};

/// Light letters would be lost without their ground.
void RemoveGround(CWordColors& colors) {
    const bool isLost = colors.ground != NoColor && colors.ink != NoColor && colors.ink.IsLight();
    colors = {isLost ? NoColor : colors.ink, NoColor};
}

/// Thin strokes look paler on a scan: what is nearly of the colour that most letters of a paragraph have is of it.
void JoinShades(VObj::CArray<CColoredWord>& words) {
    constexpr int32_t shade = 48;
    const auto inkOf = [](const CColoredWord& word) { return word.colors.ink; };
    if (std::ranges::adjacent_find(words, std::ranges::not_equal_to(), inkOf) == words.end()) {
        return;
    }
    const auto countLetters = [&](const CColoredWord& word) {
        int32_t count = 0;
        for (const CColoredWord& other : words) {
            count += inkOf(word) != NoColor && inkOf(other) == inkOf(word) ? other.end - other.begin : 0;
        }
        return count;
    };
    const CBlockColor usual = inkOf(*std::ranges::max_element(words, {}, countLetters));
    for (CColoredWord& word : words) {
        if (usual != NoColor && inkOf(word) != NoColor && TextLayout::GetDistance(inkOf(word), usual) <= shade) {
            word.colors.ink = usual;
        }
    }
}

/// On paper.
bool IsGray(const CWordColors& colors) {
    return colors.ink != NoColor && colors.ground == NoColor && GetTint(colors.ink) == 0;
}

/// A few words within a black text were not meant to be grey: they are pale where the scan is.
void DropLoneGrays(VObj::CArray<CColoredWord>& words) {
    const auto isGray = [](const CColoredWord& word) { return IsGray(word.colors); };
    int32_t grayCount = 0;
    int32_t blackCount = 0;
    for (const CColoredWord& word : words) {
        (isGray(word) ? grayCount : blackCount) +=
            word.colors.ink == NoColor || isGray(word) ? word.end - word.begin : 0;
    }
    for (CColoredWord& word : words) {
        if (isGray(word) && 12 * grayCount < blackCount) {
            word.colors.ink = NoColor;
        }
    }
}

/// Scans spread the colour of letters over the paper between them. Where these are close, that looks like a ground.
bool IsSpreadInk(const CWordColors& colors) {
    constexpr int32_t nearly = 24;  // they keep less of colours than of light
    const auto sum = [](CBlockColor color) { return 3 * 255 - color.Red() - color.Green() - color.Blue(); };
    if (colors.ink == NoColor || colors.ground == NoColor || 2 * sum(colors.ground) > sum(colors.ink)) {
        return false;
    }
    const auto dilute = [&](int32_t level) { return 255 - (255 - level) * sum(colors.ground) / sum(colors.ink); };
    return TextLayout::GetDistance(Combine(dilute, colors.ink), colors.ground) <= nearly;
}

/// What stands between two words looks as both do.
TextLayout::TRuns<CWordColors> Spread(const VObj::CArray<CColoredWord>& words, int32_t length) {
    TextLayout::TRuns<CWordColors> runs;
    CWordColors before = words.empty() ? CWordColors() : words.front().colors;
    const auto getShared = [](CBlockColor one, CBlockColor other) { return one == other ? one : NoColor; };
    for (const CColoredWord& word : words) {
        runs.Append(word.begin - runs.GetLength(),
                    {getShared(before.ink, word.colors.ink), getShared(before.ground, word.colors.ground)});
        runs.Append(word.end - word.begin, word.colors);
        before = word.colors;
    }
    runs.Append(length - runs.GetLength(), before);
    return runs;
}

/// Whether words are black or clearly grey, with hardly any between: ink that fades has all shades. Answers the share
/// of letters between, or 1.
double FindShareBetween(const VObj::CArray<CSeenWord>& words, const CPageLight& light) {
    constexpr int32_t lightestBlack = 32;
    constexpr int32_t darkestGray = 56;
    constexpr int32_t mostTint = 24;
    double all = 0;
    double between = 0;
    double gray = 0;
    for (const CSeenWord& word : words) {
        if (!word.colors.ground.IsLight()) {
            continue;
        }
        CPageLight own = light;
        own.ink = FindInk(light, word.stroke);
        const int32_t level = Correct(word.colors.ink, own).Luminance();
        const bool isColored = GetTint(word.colors.ink) > mostTint;
        all += word.letterCount;
        between += !isColored && level >= lightestBlack && level < darkestGray ? word.letterCount : 0;
        gray += !isColored && level >= darkestGray ? word.letterCount : 0;
    }
    return 5 * between < gray ? between / all : 1;
}

}  // namespace

CPageLight FindLight(const VObj::CArray<CSeenWord>& words) {
    constexpr int32_t lightestInk = 127;
    TextLayout::CColorCounts papers;
    TextLayout::CColorCounts inks;
    VObj::CArray<double> strokes;
    int64_t elsewhere = 0;
    for (const auto& [colors, count, stroke] : words) {
        if (colors.ground.IsLight()) {
            papers.Add(colors.ground, count);
            inks.Add(colors.ink, count);
            strokes.insert(strokes.end(), static_cast<std::size_t>(count), stroke);
        } else {
            elsewhere += count;
        }
    }
    if (elsewhere > 4 * papers.GetCount()) {
        return {BlackColor, BlackColor};
    }
    if (papers.GetCount() == 0) {
        return {};
    }
    // A text that is all blue has no black ink.
    const CBlockColor ink = inks.Get(30);
    constexpr int32_t nearly = 25;
    const bool isInkEven = TextLayout::GetDistance(inks.Get(70), ink) <= nearly;
    int64_t between = 0;
    for (const auto& [colors, count, stroke] : words) {
        const int32_t paler = colors.ink.Luminance() - ink.Luminance();
        between += colors.ground.IsLight() && paler > 16 && paler < 40 ? count : 0;
    }
    const CBlockColor usual = papers.Get(80);  // on a poster it may be printed
    CPageLight light;
    light.paper = IsColoredGround(usual, false) ? CBlockColor::FromGray(static_cast<uint8_t>(GetMost(usual))) : usual;
    if (GetTint(ink) < 64 && GetMost(ink) <= lightestInk) {
        light.ink = ink;
        const CBlockColor darkest = inks.Get(1);  // coloured letters may be the only thick ones
        light.thickInk =
            CBlockColor::FromGray(static_cast<uint8_t>(std::min({darkest.Red(), darkest.Green(), darkest.Blue()})));
        light.usualStroke = TextLayout::MedianOf(std::move(strokes));
    }
    const double share = FindShareBetween(words, light);
    light.isInkEven = isInkEven || share < 0.1;
    light.tellsDarkGray = (isInkEven && between * 50 < inks.GetCount()) || share < 0.1;
    return light;
}

TextLayout::TRuns<CWordColors> CDocumentColors::Find(const TextLayout::CParagraph& paragraph, const CPageFacts& page,
                                                     bool isDrawn, bool mayBeGray) {
    constexpr CColorDetection usual{.textColor = true,
                                    .backgroundColor = true,
                                    .grayTextColor = true,
                                    .wordBackgroundColor = true,
                                    .correctDynamicRange = true};
    // Scans are pale in places, but what a file draws in grey was meant so, also where its page has no other colour.
    constexpr int32_t grayPicture = 1;
    constexpr int32_t colorPicture = 2;
    const auto own = params.colors.find(isDrawn && page.colorType == grayPicture ? colorPicture : page.colorType);
    CColorDetection wanted = own != params.colors.end() ? own->second : usual;
    wanted.correctDynamicRange &= !isDrawn;
    wanted.grayTextColor &= mayBeGray;
    CPageLight light = page.light;
    if (isDrawn) {
        const bool isPageDark = light.paper == BlackColor;  // its letters are as light as the file has them
        light = {.paper = isPageDark ? WhiteColor : light.paper, .isInkEven = true, .tellsDarkGray = true};
    }
    VObj::CArray<CColoredWord> words;
    bool isMeasured = false;
    ForEachWord(paragraph, [&](const auto& owner, const TextLayout::CRecognizedWord& word, int32_t begin, int32_t end) {
        const CWordColors& seen = word.look.colors;
        isMeasured |= seen != CWordColors();
        const auto text = VObj::CUnicodeStringView(paragraph.text)
                              .substr(static_cast<std::size_t>(begin), static_cast<std::size_t>(end - begin));
        if (IsMeasuredWell(text, isDrawn) && (!isDrawn || seen != CWordColors())) {
            CPageLight own = light;
            own.ink = FindInk(light, isDrawn ? 0 : TextLayout::GetStroke(owner, word));
            const CWordColors clean = seen != CWordColors() ? Clean(seen, own, wanted, isDrawn) : seen;
            if (isDrawn && IsGray(clean) && std::ranges::all_of(text, TextLayout::IsMark)) {
                return;  // dashes and quotation marks may be too thin to look black
            }
            words.push_back({begin, end, {Share(clean.ink, isDrawn ? 2 : 24), Share(clean.ground, isDrawn ? 2 : 48)}});
        }
    });
    if (!isMeasured) {
        return {};
    }
    if (!isDrawn) {
        JoinShades(words);
        DropLoneGrays(words);
    }
    const auto groundOf = [](const CColoredWord& word) { return word.colors.ground; };
    const auto haveOneGround = [&] {
        return std::ranges::adjacent_find(words, std::ranges::not_equal_to(), groundOf) == words.end();
    };
    if (!isDrawn && !haveOneGround()) {
        for (CColoredWord& word : words) {
            word.colors.ground = IsSpreadInk(word.colors) ? NoColor : word.colors.ground;
        }
    }
    if (haveOneGround() ? !wanted.backgroundColor : !wanted.wordBackgroundColor) {
        std::ranges::for_each(words, RemoveGround, &CColoredWord::colors);
    }
    return Spread(words, paragraph.GetLength());
}

CWordColors CDocumentColors::Clean(const CWordColors& seen, const CPageLight& light, const CColorDetection& wanted,
                                   bool isDrawn) {
    constexpr int32_t lightestGround = 230;
    const bool isPaperWhite = light.paper == WhiteColor;
    // Old print is pale in places.
    const int32_t leastGray = light.tellsDarkGray ? 48 : light.isInkEven ? 77 : isPaperWhite ? 100 : 130;
    CWordColors clean;
    if (light.paper == BlackColor) {
        return clean;
    }
    const CBlockColor ground = Correct(seen.ground, light);
    const bool isInverted = seen.ink.Luminance() > seen.ground.Luminance();
    if (IsColoredGround(ground, isPaperWhite)) {
        // Letters may be paler than black, and large areas as dark as these.
        clean.ground = wanted.correctDynamicRange ? Correct(seen.ground, {light.paper, BlackColor}) : seen.ground;
    } else if (wanted.grayBackgroundColor && ground.Luminance() < lightestGround) {
        clean.ground = CBlockColor::FromGray(ground.Luminance());
    } else if (isInverted && isDrawn) {
        clean.ground = seen.ground;
    } else if (isInverted && !ground.IsLight()) {
        clean.ground = ground.Luminance() >= leastGray ? CBlockColor::FromGray(ground.Luminance()) : BlackColor;
    }
    if (!wanted.textColor || (isInverted && clean.ground == NoColor)) {
        return {NoColor, isInverted ? NoColor : clean.ground};  // black letters would be lost on dark ground
    }
    const CBlockColor ink = Correct(seen.ink, clean.ground == NoColor ? MoveTo(seen.ground, light) : light);
    if (isInverted && !isDrawn && clean.ground != NoColor && IsWhiteOn(clean.ground, ink)) {
        clean.ink = WhiteColor;
    } else if (IsColoredInk(ink, seen.ink, light.isInkEven)) {
        clean.ink = wanted.correctDynamicRange ? ink : seen.ink;
    } else if (isInverted) {
        clean.ink = WhiteColor;
    } else if (wanted.grayTextColor && clean.ground == NoColor && ink.Luminance() >= leastGray) {
        clean.ink = CBlockColor::FromGray(ink.Luminance());
    }
    return clean;
}

CBlockColor CDocumentColors::Share(CBlockColor color, int32_t tolerance) {
    if (color == NoColor || color == BlackColor || color == WhiteColor) {
        return color;
    }
    const auto same = std::ranges::find_if(
        known, [&](CBlockColor other) { return TextLayout::GetDistance(other, color) <= tolerance; });
    return same != known.end() ? *same : known.emplace_back(color);
}

}  // namespace Synthesis
