#include "Recognition/BlockReader.h"
#include "Recognition/Texts/Scripts.h"

#include <DocumentProcessing/ILanguageServices.h>
#include <TextLayout/Letters.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <functional>

/// Of several languages, an engine takes the first that is sure of a word, and German is sure of "informacäo". So a
/// page is read in the one whose dictionary has the words of a few lines, and only texts that it doesn't know in the
/// others.
namespace Recognition {

namespace {

using Kavari::CRecognitionLanguage;

/// Those without are never taken for others, and may stand on any page.
bool HasAccents(const CRecognitionLanguage& language) {
    return std::ranges::any_of(language.alphabet, [](char16_t letter) { return letter >= u'\u00C0'; });
}

/// Whether there are several to choose from. Dictionaries of scripts without blanks have next to no words.
bool IsInDoubt(const Recognizer::CRecognizerParams& params) {
    return std::ranges::count_if(params.languages, HasAccents) > 1 &&
           std::ranges::all_of(
               VObj::CreateObject<DocumentProcessing::ILanguageServices>(u"DocumentProcessing.LanguageServices")
                   ->GetTextGraphicsTypes(params),
               HasLettersApart);
}

struct CKnownLetters {
    int32_t all = 0;
    int32_t known = 0;
};

/// Only of long words: the others are in the dictionaries of most languages.
CKnownLetters CountKnownLetters(const TextLayout::CRecognizedText& text) {
    constexpr int32_t longWord = 4;
    CKnownLetters count;
    for (const TextLayout::CRecognizedWord& word : text.words) {
        const int32_t length = word.end - word.begin;
        if (length >= longWord &&
            std::none_of(text.text.begin() + word.begin, text.text.begin() + word.end, TextLayout::IsDigit)) {
            count.all += length;
            count.known += std::ranges::binary_search(text.knownWords, word.begin) ? length : 0;
        }
    }
    return count;
}

/// Which language with accents knows most of what stands there.
struct CTellingPlace {
    VObj::CRect rect;
    const CRecognitionLanguage* language = nullptr;
    int32_t known = 0;
    int32_t knownWithoutAccents = 0;

    void Add(const CRecognitionLanguage& other, const CKnownLetters& count) {
        if (!HasAccents(other)) {
            knownWithoutAccents = std::max(knownWithoutAccents, count.known);
        } else if (count.known > known && count.known * 3 > count.all) {  // programs and names say nothing
            known = count.known;
            language = &other;
        }
    }
    bool IsPlain() const { return knownWithoutAccents > known; }
};

/// Its own dictionary has a third even of texts that are full of names, another one a fifth.
bool IsInOtherLanguage(const TextLayout::CRecognizedText& text) {
    constexpr int32_t enoughToTell = 30;
    const CKnownLetters count = CountKnownLetters(text);
    return count.all >= enoughToTell && count.known * 3 < count.all;
}

}  // namespace

/// Where the largest texts with these parameters begin, as their first lines are full.
VObj::CArray<VObj::CRect> CBlockReader::ChooseTellingLines(uint32_t paramsId, const CStraightPage& straight) const {
    constexpr std::size_t enoughToTell = 3;
    VObj::CArray<VObj::CRect> places;
    for (const CJob& job : jobs) {
        const int32_t line = job.isCell ? straight.resolution / 60 : 0;  // around it
        if (job.paramsId == paramsId && !job.text) {
            std::ranges::transform(
                job.block->region->GetRects(), std::back_inserter(places),
                [&](const VObj::CRect& rect) { return Widened(GetPlace(job, straight, rect), -line, -line); });
        }
    }
    std::ranges::stable_sort(places, std::ranges::greater(), Area);
    places.resize(std::min(places.size(), enoughToTell));
    for (VObj::CRect& place : places) {
        place.bottom = std::min(place.bottom, place.top + straight.resolution / 4);
    }
    return places;
}

/// That of all texts with the job's parameters; nothing where parts of the page are in different ones.
VObj::COptional<CRecognitionLanguage> CBlockReader::FindLanguage(const CJob& job) const {
    const CStraightPage& straight = page.GetStraight(job.block->recognizerParams);
    VObj::CArray<CTellingPlace> places;
    for (const VObj::CRect& rect : ChooseTellingLines(job.paramsId, straight)) {
        places.push_back({rect});
    }
    for (const CRecognitionLanguage& language : job.block->recognizerParams.languages) {
        const uint32_t alone = page.GetRecognizer().ChangeLanguages(job.paramsId, {language});
        bool isSure = HasAccents(language);
        for (CTellingPlace& place : places) {
            const auto text =
                page.GetRecognizer().Read({GetPixels(straight.pix.normalized.get()), straight.resolution, job.script},
                                          {place.rect}, alone, false, [this](int32_t) { return report.GoOn(); });
            const CKnownLetters count = text ? CountKnownLetters(*text) : CKnownLetters();
            place.Add(language, count);
            isSure = isSure && count.known * 3 >= count.all * 2;
        }
        if (isSure) {
            break;
        }
    }
    std::erase_if(places, [](const CTellingPlace& place) { return place.language == nullptr; });
    if (!std::ranges::all_of(places, &CTellingPlace::IsPlain)) {
        std::erase_if(places, std::mem_fn(&CTellingPlace::IsPlain));
    }
    const bool isOne = !places.empty() && std::ranges::all_of(places, [&](const CTellingPlace& place) {
        return place.language == places.front().language;
    });
    return isOne ? VObj::COptional<CRecognitionLanguage>(*places.front().language) : std::nullopt;
}

void CBlockReader::ChooseLanguages() {
    struct CIds {
        uint32_t own;
        VObj::COptional<uint32_t> others;
    };
    VObj::CMap<uint32_t, CIds> chosen;
    for (const CJob& job : jobs) {
        if (job.text || chosen.contains(job.paramsId) || !IsInDoubt(job.block->recognizerParams)) {
            continue;
        }
        const VObj::COptional<CRecognitionLanguage> own = FindLanguage(job);
        if (!own) {
            chosen.emplace(job.paramsId, CIds{job.paramsId, {}});
            continue;
        }
        VObj::CArray<CRecognitionLanguage> languages = job.block->recognizerParams.languages;
        const auto isOther = [&](const CRecognitionLanguage& each) { return HasAccents(each) && each != *own; };
        std::ranges::stable_partition(languages, isOther);
        const uint32_t others = page.GetRecognizer().ChangeLanguages(job.paramsId, languages);
        std::erase_if(languages, isOther);
        chosen.emplace(job.paramsId, CIds{page.GetRecognizer().ChangeLanguages(job.paramsId, languages), others});
    }
    for (CJob& job : jobs) {
        if (const auto found = chosen.find(job.paramsId); found != chosen.end()) {
            job.paramsId = found->second.own;
            job.othersId = found->second.others;
        }
    }
}

VObj::COptional<TextLayout::CRecognizedText> CBlockReader::Read(const CJob& job, const Ocr::CPreparedPixels& pixels,
                                                                const VObj::CArray<VObj::CRect>& lines,
                                                                const Ocr::CProgress& progress) const {
    const auto read = [&](uint32_t id) { return page.GetRecognizer().Read(pixels, lines, id, job.isCell, progress); };
    VObj::COptional<TextLayout::CRecognizedText> text = read(job.paramsId);
    if (!text || !job.othersId || !IsInOtherLanguage(*text)) {
        return text;
    }
    VObj::COptional<TextLayout::CRecognizedText> other = read(*job.othersId);
    return other && CountKnownLetters(*other).known <= CountKnownLetters(*text).known ? text : other;
}

}  // namespace Recognition
