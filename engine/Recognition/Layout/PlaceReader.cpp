#include "Recognition/Layout/PlaceReader.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/RecognizerSession.h"
#include "Recognition/Texts/LetterNetworks.h"
#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/Scripts.h"
#include "Recognition/Texts/ShiftedMarks.h"

#include <DocumentProcessing/ILanguageServices.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Recognition {

TextLayout::CRecognizedText CPlaceReader::ReadPixels(PIX* pixels, const VObj::CArray<VObj::CRect>& lines) const {
    if (report.IsStopped()) {  // nobody will see what is found
        return {};
    }
    return page.GetRecognizer()
        .Read({GetPixels(pixels), straight.resolution, page.GetScriptFor(params)}, lines, paramsId, false,
              [this](int32_t) { return report.GoOn(); })
        .value_or(TextLayout::CRecognizedText());
}

TextLayout::CRecognizedText CPlaceReader::Read(const VObj::CArray<VObj::CRect>& lines) const {
    return ReadPixels(straight.pix.normalized.get(), lines);
}

bool CPlaceReader::HasSureWord(const VObj::CArray<VObj::CRect>& lines) const {
    constexpr int32_t fewestLetters = 3;
    constexpr std::size_t few = 4;
    // The first lines of a long text nearly always have one, and reading all of them takes as long as the page.
    VObj::CArray<VObj::CRect> first = lines;
    first.resize(lines.size() > 2 * few ? few : lines.size());
    for (VObj::CRect& line : first) {
        line.bottom = std::min(line.bottom, line.top + straight.resolution / 2);
    }
    if (first != lines && HasSureWord(first)) {
        return true;
    }
    return std::ranges::any_of(GetSureWords(Read(lines)), [](int32_t length) { return length >= fewestLetters; });
}

int32_t CPlaceReader::CountSureLetters(const VObj::CRect& line) const {
    const TextLayout::CRecognizedText text = Read({line});
    int32_t count = 0;
    int32_t confidence = 0;
    for (std::size_t i = 0; i < text.chars.size(); ++i) {
        if (IsLetterOrDigit(text.text[i]) || text.text[i] == u'$') {  // as other currencies have
            ++count;
            confidence += text.chars[i].confidence;
        }
    }
    return confidence >= 80 * count ? count : 0;
}

bool CPlaceReader::AreNumbers(const VObj::CArray<VObj::CRect>& places) const {
    const VObj::CUnicodeString text = Read(places).text;
    const auto digitCount = std::ranges::count_if(text, [](char16_t unit) { return unit >= u'0' && unit <= u'9'; });
    const auto blankCount = std::ranges::count_if(text, [](char16_t unit) { return unit == u'\n' || unit == u' '; });
    return digitCount > 0 && digitCount * 2 > std::ssize(text) - blankCount;
}

TextLayout::CRecognizedText CPlaceReader::ReadTurned(const VObj::CRect& place, int32_t quarters) const {
    const CPix part = Cut(straight.pix.normalized.get(), place);
    if (part == nullptr) {
        return {};
    }
    const CPix upright = Checked(pixRotateOrth(part.get(), quarters));
    return ReadPixels(upright.get(), {BoundsOf(upright.get())});
}

bool CPlaceReader::IsNoLetter(const VObj::CRect& sign) const {
    constexpr int32_t sure = 92;
    constexpr int32_t palest = 192;
    const CPix part = Cut(straight.pix.normalized.get(), sign);
    if (part == nullptr || !HasNetworksForSigns()) {
        return false;
    }
    const CPix pale = Checked(pixConvertTo1(part.get(), palest));
    return !FindInked(pale.get(), BoundsOf(pale.get())).IsEmpty() &&
           MeasurePicture(DrawAlone(BoundsOf(part.get()), 0, part.get(), pale.get()).get()) >= sure;
}

double CPlaceReader::MeasureReading(const VObj::CRect& place, int32_t quarters) const {
    return GetConfidence(ReadTurned(place, quarters));
}

bool CPlaceReader::IsReadDownwards(const VObj::CRect& place) const {
    if (Height(place) < 3 * Width(place) || std::ranges::none_of(GetScripts(), HasSquareLetters)) {
        return false;
    }
    Recognizer::CRecognizerParams downwards = params;
    downwards.variables.emplace(RunsDownwards);
    const auto text = page.GetRecognizer().Read(
        {GetPixels(straight.pix.normalized.get()), straight.resolution, page.GetScriptFor(params)}, {place},
        page.GetRecognizer().GetParamsId(downwards), false, [this](int32_t) { return report.GoOn(); });
    return text && GetConfidence(*text) >= LegibleConfidence;
}

int32_t CPlaceReader::FindQuarters(const VObj::CRect& place) const {
    return MeasureReading(place, 0) >= LegibleConfidence ? 0 : FindQuartersOfLying(place);
}

int32_t CPlaceReader::FindQuartersOfLying(const VObj::CRect& place) const {
    const TextLayout::CRecognizedText once = ReadTurned(place, 1);
    const TextLayout::CRecognizedText thrice = ReadTurned(place, 3);
    const bool isLegible = std::max(GetConfidence(once), GetConfidence(thrice)) >= LegibleConfidence;
    return !isLegible ? 0 : RateUpright(once) > RateUpright(thrice) ? 1 : 3;
}

VObj::CArray<int32_t> CPlaceReader::GetScripts() const {
    return VObj::CreateObject<DocumentProcessing::ILanguageServices>(u"DocumentProcessing.LanguageServices")
        ->GetTextGraphicsTypes(params);
}

bool CPlaceReader::CanSeeWords() const {
    return std::ranges::all_of(GetScripts(), HasLettersApart);
}

bool CPlaceReader::MayRunToLeft() const {
    return std::ranges::any_of(GetScripts(), RunsToLeft);
}

}  // namespace Recognition
