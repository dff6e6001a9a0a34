#include "Recognition/RecognizerSession.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/Arrows.h"
#include "Recognition/Texts/CoveredPage.h"
#include "Recognition/Texts/DashedNumbers.h"
#include "Recognition/Texts/Fractions.h"
#include "Recognition/Texts/LetterNetworks.h"
#include "Recognition/Texts/LostLines.h"
#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/Scripts.h"
#include "Recognition/Texts/SmallPictures.h"
#include "Recognition/Texts/UnknownWords.h"
#include "Recognition/Texts/UnsureLines.h"
#include "Recognition/Texts/UnsureWords.h"
#include "Text/LineLooks.h"

#include <DocumentProcessing/ILanguageServices.h>
#include <Ocr/ILanguageModels.h>
#include <TextLayout/Letters.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/File.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <numeric>
#include <ranges>
#include <thread>

namespace Recognition {

namespace {

using Recognizer::TRecognizerFlag;
using Recognizer::TRecognizerTextType;

VObj::CPtr<Ocr::ILanguageModels> GetModels() {
    return VObj::CreateObject<Ocr::ILanguageModels>(u"Ocr.LanguageModels");
}

/// Chinese or Japanese where the languages are of that script and Latin ones; -1 for all others.
int32_t FindScriptBesideLatin(const VObj::CArray<int32_t>& scripts) {
    using enum Kavari::TTextGraphicsType;
    const auto isLatin = [](int32_t script) { return script == static_cast<int32_t>(Latin); };
    const auto found = std::ranges::find_if_not(scripts, isLatin);
    const bool isOne =
        found != scripts.end() && std::ranges::any_of(scripts, isLatin) &&
        std::ranges::all_of(scripts, [&](int32_t script) { return script == *found || isLatin(script); });
    const bool knowsLatin =
        isOne && (*found == static_cast<int32_t>(Chinese) || *found == static_cast<int32_t>(Japanese));
    return knowsLatin ? *found : -1;
}

/// Whether hardly any letter is of another script.
bool IsLatin(const TextLayout::CRecognizedText& text) {
    const auto latin =
        std::ranges::count_if(text.text, [](char16_t unit) { return (unit | 0x20) >= u'a' && (unit | 0x20) <= u'z'; });
    return latin > 10 * std::ranges::count_if(text.text, TextLayout::IsSquareLetter);
}

char32_t GetFirstCode(VObj::CUnicodeStringView text) {
    const bool isPair = text.size() > 1 && (text[0] & 0xFC00) == 0xD800 && (text[1] & 0xFC00) == 0xDC00;
    return isPair ? char32_t{0x10000} + ((text[0] & 0x3FFU) << 10) + (text[1] & 0x3FFU) : text[0];
}

/// The scripts by the names that the model of orientations has for them.
int32_t GetScriptNumber(std::string_view name) {
    using enum Kavari::TTextGraphicsType;
    constexpr std::pair<std::string_view, Kavari::TTextGraphicsType> scripts[] = {
        {"Latin", Latin},       {"Cyrillic", Cyrillic}, {"Greek", Greek},   {"Armenian", Armenian},
        {"Japanese", Japanese}, {"Han", Chinese},       {"Hangul", Korean}, {"Korean", Korean},
        {"Thai", Thai},         {"Hebrew", Hebrew},     {"Arabic", Arabic}, {"Georgian", Georgian},
        {"Myanmar", Burmese},   {"Bengali", Bangla},
    };
    const auto* const found =
        std::ranges::find(scripts, name, &std::pair<std::string_view, Kavari::TTextGraphicsType>::first);
    return found != std::end(scripts) ? static_cast<int32_t>(found->second) : -1;
}

/// In which order languages are tried. The engine takes the first that is sure of a word, and one without accents is
/// sure of "fur" where "für" stands.
VObj::CArray<std::size_t> GetOrder(const VObj::CArray<Kavari::CRecognitionLanguage>& languages,
                                   const VObj::CArray<int32_t>& scripts) {
    const auto hasAccents = [&](std::size_t language) {  // a long s is none
        return std::ranges::any_of(languages[language].alphabet,
                                   [](char16_t letter) { return letter >= u'\u00C0' && letter < u'\u017F'; });
    };
    VObj::CArray<std::size_t> order(languages.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    const auto plain = std::ranges::find_if(order, [&](std::size_t language) {
        return scripts[language] == static_cast<int32_t>(Kavari::TTextGraphicsType::Latin) && !hasAccents(language);
    });
    std::stable_partition(plain, order.end(), hasAccents);
    return order;
}

/// Whether letter stands below letter, and how many quarters set other lines upright.
std::pair<bool, int32_t> GetDirection(const tesseract::PageIterator& place) {
    tesseract::Orientation top{};
    tesseract::WritingDirection writing{};
    tesseract::TextlineOrder order{};
    float skew = 0;
    place.Orientation(&top, &writing, &order, &skew);
    const bool runsDownwards = writing == tesseract::WRITING_DIRECTION_TOP_TO_BOTTOM;
    const int32_t quarters = top == tesseract::ORIENTATION_PAGE_LEFT    ? 1
                             : top == tesseract::ORIENTATION_PAGE_RIGHT ? 3
                                                                        : 0;
    return {runsDownwards, runsDownwards ? 0 : quarters};
}

VObj::CRect GetBlockRect(const tesseract::PageIterator& place) {
    VObj::CRect rect;
    place.BoundingBox(tesseract::RIL_BLOCK, &rect.left, &rect.top, &rect.right, &rect.bottom);
    return rect;
}

/// The only word on a grey picture, and how sure the engine is of it, in percent.
std::pair<VObj::CUnicodeString, int32_t> ReadWord(PIX* pixels, const CEngineSetup& setup, tesseract::PageSegMode mode) {
    const CEngineLease engine(setup);
    engine->SetPage({GetPixels(pixels), 300, -1}, BoundsOf(pixels), mode);
    const std::unique_ptr<tesseract::ResultIterator> place = engine->Read({});
    const std::unique_ptr<char[]> text(place != nullptr ? place->GetUTF8Text(tesseract::RIL_WORD) : nullptr);
    return {text != nullptr ? VObj::FromUtf8(text.get()) : VObj::CUnicodeString(), engine->GetConfidence()};
}

/// What stands small above a line or below it; empty when the network that has learned such marks isn't sure. Pieces of
/// letters look like others sooner than like figures.
VObj::CUnicodeString ReadMark(PIX* pixels) {
    constexpr int32_t sure = 65;
    constexpr int32_t sureOfNumber = 40;
    const auto [text, confidence] = ReadWord(pixels, {{}, {"marks"}, {}, {}}, tesseract::PSM_RAW_LINE);
    const bool isNumber = !text.empty() && TextLayout::IsDigit(text[0]);
    return confidence >= (isNumber ? sureOfNumber : sure) ? text : VObj::CUnicodeString();
}

/// A large letter; empty when the engine isn't sure.
VObj::CUnicodeString ReadInitial(PIX* letter, const CEngineSetup& setup) {
    constexpr int32_t sure = 80;
    constexpr int32_t height = 40;
    constexpr int32_t border = 20;
    const float scale = static_cast<float>(height) / static_cast<float>(pixGetHeight(letter));
    const CPix small = Checked(pixScale(letter, scale, scale));
    const CPix pixels = Checked(pixAddBorderGeneral(small.get(), border, border, border, border, 255));
    const auto [text, confidence] = ReadWord(pixels.get(), setup, tesseract::PSM_SINGLE_CHAR);
    return confidence >= sure ? text : VObj::CUnicodeString();
}

/// Whether a box has the letter of an answer inside, or a figure, and no tick.
bool HoldsLetter(const CTickBox& box, PIX* page, const CEngineSetup& setup) {
    constexpr VObj::CUnicodeStringView ticks = u"017KVXY";
    if (!box.isTicked || Height(box.inside) * 5 < Height(box.rect) * 2) {
        return false;
    }
    VObj::CUnicodeString text;
    for (int32_t margin = 1; text.empty() && margin <= 3; ++margin) {  // the engine may see nothing at one size
        text = ReadInitial(Cut(page, Widened(box.inside, margin, margin)).get(), setup);
    }
    return text.size() == 1 && ((text[0] >= u'A' && text[0] <= u'Z') || TextLayout::IsDigit(text[0])) &&
           ticks.find(text[0]) == ticks.npos;
}

/// Whether what stands in a box is as high as the letter in the box beside it, and on its line: the "V" before an "F"
/// is no tick.
bool IsBesideLetter(const CTickBox& box, const VObj::CArray<CTickBox>& lettered) {
    return box.isTicked && std::ranges::any_of(lettered, [&](const CTickBox& other) {
               const int32_t uneven = Height(other.inside) / 8 + 1;
               const int32_t room = std::max(other.rect.left - box.rect.right, box.rect.left - other.rect.right);
               return room < Width(other.rect) && std::abs(box.inside.top - other.inside.top) <= uneven &&
                      std::abs(box.inside.bottom - other.inside.bottom) <= uneven;
           });
}

/// Whether a short line stands as low as the letters beside it, unlike a dash, and below none.
bool IsToWriteOn(const VObj::CRect& line, const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    bool isBesideLetter = false;
    for (const VObj::CRect& letter : shapes) {
        const int32_t height = Height(letter);
        const int32_t depth = line.top - letter.bottom;
        const int32_t room = std::max(line.left - letter.right, letter.left - line.right);
        if (height < LeastLetterHeight(resolution) || depth < -height / 4 || depth > height / 2) {
            continue;
        }
        if (room < 0) {
            return false;
        }
        isBesideLetter = isBesideLetter || room < 2 * height;
    }
    return isBesideLetter;
}

/// The lines to write on. Some are made of underscores that don't touch.
VObj::CArray<VObj::CRect> FindBlanks(const VObj::CArray<VObj::CRect>& shapes, int32_t resolution) {
    const int32_t longestDash = resolution / 4;  // it is as long as its letters are large: 18 points
    const int32_t shortest = resolution / 6;
    VObj::CArray<VObj::CRect> strokes;
    std::ranges::copy_if(shapes, std::back_inserter(strokes), [=](const VObj::CRect& shape) {
        return Width(shape) > 3 * Height(shape) && Height(shape) <= resolution / 30;
    });
    std::ranges::sort(strokes, {}, &VObj::CRect::left);
    VObj::CArray<VObj::CRect> blanks;
    VObj::CArray<VObj::CRect> rows;
    for (const VObj::CRect& stroke : strokes) {
        if (Width(stroke) > std::max(longestDash, 20 * Height(stroke))) {
            blanks.push_back(stroke);
            continue;
        }
        const auto row = std::ranges::find_if(rows, [&](const VObj::CRect& other) {
            return std::abs(other.top - stroke.top) <= 1 && 2 * (stroke.left - other.right) < Width(stroke);
        });
        if (row != rows.end()) {
            *row = Joined(*row, stroke);
        } else {
            rows.push_back(stroke);
        }
    }
    std::ranges::copy_if(rows, std::back_inserter(blanks), [&](const VObj::CRect& row) {
        return Width(row) > std::max(shortest, 10 * Height(row)) && IsToWriteOn(row, shapes, resolution);
    });
    return blanks;
}

/// Triangles that only begin lines are bullets. When some stand within lines, too, all are signs of the text.
void AddTriangles(VObj::CArray<CReadLetter> triangles, VObj::CArray<CSeenBullet>& bullets,
                  VObj::CArray<CReadLetter>& arrows) {
    const auto isOver = [](const CSeenBullet& bullet, const CReadLetter& triangle) {
        return !Common(bullet.rect, triangle.found.rect).IsEmpty();
    };
    const auto isBullet = [&](const CReadLetter& triangle) {
        return std::ranges::any_of(bullets, [&](const CSeenBullet& bullet) { return isOver(bullet, triangle); });
    };
    if (std::ranges::all_of(triangles, isBullet)) {
        return;
    }
    std::erase_if(bullets, [&](const CSeenBullet& bullet) {
        return std::ranges::any_of(triangles, [&](const CReadLetter& triangle) { return isOver(bullet, triangle); });
    });
    std::ranges::move(triangles, std::back_inserter(arrows));
}

/// The frames of boxes are thin, and often pale. The scale tells how much larger the page is than it was.
CSigns FindSigns(PIX* page, PIX* ink, int32_t resolution, int32_t scale, const CRecognizerSession::CReading& reading) {
    constexpr int32_t pale = 192;
    VObj::CArray<CTickBox> boxes;
    VObj::CArray<CTickBox> frames;
    const CPix all = reading.hasSquareLetters ? CPix() : Checked(pixConvertTo1(page, pale));
    if (!reading.hasSquareLetters) {
        boxes = FindTickBoxes(all.get(), FindShapes(all.get()), resolution * scale);
        std::ranges::sort(boxes, {}, [](const CTickBox& box) { return box.rect.left; });
        const auto lettered = std::ranges::stable_partition(
            boxes, [&](const CTickBox& box) { return !HoldsLetter(box, page, reading.setup); });
        frames.assign(lettered.begin(), lettered.end());
        boxes.erase(lettered.begin(), lettered.end());
        const auto beside =
            std::ranges::stable_partition(boxes, [&](const CTickBox& box) { return !IsBesideLetter(box, frames); });
        frames.insert(frames.end(), beside.begin(), beside.end());
        boxes.erase(beside.begin(), beside.end());
    }
    VObj::CArray<VObj::CRect> shapes = FindShapes(ink);
    VObj::CArray<VObj::CRect> blanks = FindBlanks(shapes, resolution);
    VObj::CArray<CShiftedMark> marks;
    if (reading.HasPlainLetters() && HasNetworksForSigns()) {
        marks = FindFractions(page, resolution, ReadMark);
        std::erase_if(shapes, [&](const VObj::CRect& shape) {
            return std::ranges::any_of(marks,
                                       [&](const CShiftedMark& fraction) { return fraction.rect.IncludesRect(shape); });
        });
        std::ranges::move(FindShiftedMarks(page, all.get(), shapes, resolution, ReadMark), std::back_inserter(marks));
    }
    VObj::CArray<CInitial> initials;
    VObj::CArray<CSeenBullet> bullets;
    VObj::CArray<VObj::CRect> pictures;
    VObj::CArray<CReadLetter> arrows;
    if (reading.HasPlainLetters()) {
        initials =
            FindInitials(page, shapes, resolution, [&](PIX* letter) { return ReadInitial(letter, reading.setup); });
        bullets = FindBullets(ink, shapes, resolution);
        std::ranges::move(FindPaleBullets(ink, all.get(), resolution), std::back_inserter(bullets));
        std::erase_if(bullets, [&](const CSeenBullet& bullet) {
            return std::ranges::any_of(boxes, [&](const CTickBox& box) { return CoversMost(box.rect, bullet.rect); });
        });
        arrows = FindArrows(ink, shapes, resolution * scale);
        AddTriangles(FindTriangles(page, all.get(), resolution * scale), bullets, arrows);
        if (HasNetworksForSigns()) {
            pictures = FindSmallPictures(page, all.get(), shapes, resolution * scale, MeasurePicture);
            std::erase_if(pictures, [&](const VObj::CRect& picture) {
                const auto isKnown = [&](const VObj::CRect& other) { return !Common(picture, other).IsEmpty(); };
                const auto isArrow = [&](const CReadLetter& arrow) { return isKnown(arrow.found.rect); };
                return std::ranges::any_of(bullets, isKnown, &CSeenBullet::rect) ||
                       std::ranges::any_of(arrows, isArrow) || std::ranges::any_of(boxes, isKnown, &CTickBox::rect) ||
                       std::ranges::any_of(frames, isKnown, &CTickBox::rect);
            });
        }
        std::ranges::move(FindBarsInLines(all.get(), shapes, resolution * scale), std::back_inserter(pictures));
    }
    return {FindLeaders(std::move(shapes), resolution),
            std::move(boxes),
            std::move(blanks),
            std::move(marks),
            std::move(initials),
            std::move(bullets),
            std::move(pictures),
            std::move(frames),
            std::move(arrows)};
}

/// The page as the engine can read it.
void Hide(const CSigns& signs, PIX* ink, PIX* page) {
    Clear(signs.leaders, page);
    for (const VObj::CRect& blank : signs.blanks) {
        Fill(page, Widened(blank, 1, 1), PIX_SET);
    }
    for (const CShiftedMark& mark : signs.marks) {
        Fill(page, Widened(mark.rect, 1, 1), PIX_SET);
        Fill(ink, mark.rect, PIX_CLR);
    }
    for (const CInitial& initial : signs.initials) {
        Fill(page, Widened(initial.rect, 1, 1), PIX_SET);
        Fill(ink, initial.rect, PIX_CLR);
    }
    for (const CSeenBullet& bullet : signs.bullets) {
        Fill(page, Widened(bullet.rect, 2, 2), PIX_SET);
        Fill(ink, bullet.rect, PIX_CLR);
    }
    for (const VObj::CRect& picture : signs.pictures) {
        Fill(page, Widened(picture, 2, 2), PIX_SET);
        Fill(ink, picture, PIX_CLR);
    }
    for (const CReadLetter& arrow : signs.arrows) {
        Fill(page, Widened(arrow.found.rect, 1, 1), PIX_SET);
        Fill(ink, arrow.found.rect, PIX_CLR);
    }
    for (const CTickBox& frame : signs.frames) {
        RemoveFrame(frame, ink);
        RemoveFrame(frame, page);
    }
    ShowAsCrosses(signs.boxes, ink, page);
}

VObj::CArray<VObj::CRect> GetLines(const tesseract::PageIterator& block) {
    VObj::CArray<VObj::CRect> lines;
    tesseract::PageIterator line(block);
    do {
        VObj::CRect rect;
        if (line.BoundingBox(tesseract::RIL_TEXTLINE, &rect.left, &rect.top, &rect.right, &rect.bottom) &&
            !rect.IsEmpty()) {
            lines.push_back(rect);
        }
    } while (!line.IsAtFinalElement(tesseract::RIL_BLOCK, tesseract::RIL_TEXTLINE) &&
             line.Next(tesseract::RIL_TEXTLINE));
    return lines;
}

}  // namespace

int32_t MeasurePicture(PIX* sign) {
    const auto [text, confidence] = ReadWord(sign, {{}, {"signs"}, {}, {}}, tesseract::PSM_RAW_LINE);
    return text == u"@" ? confidence : 0;
}

uint32_t CRecognizerSession::GetParamsId(const Recognizer::CRecognizerParams& params) {
    return FindParams(params, {});
}

uint32_t CRecognizerSession::FindParams(const Recognizer::CRecognizerParams& params, VObj::COptional<uint32_t> origin) {
    VObj::CBytes stored = VObj::StoredBytes(*VObj::Make<Recognizer::IRecognizerParams>(params));
    const std::lock_guard lock(mutex);
    const auto known = std::ranges::find_if(
        knownParams, [&](const auto& each) { return each->origin == origin && each->stored == stored; });
    const auto id = static_cast<uint32_t>(known - knownParams.begin());
    if (known == knownParams.end()) {
        knownParams.push_back(std::make_unique<CParams>(
            CParams{std::move(stored), origin, std::make_shared<const Recognizer::CRecognizerParams>(params), {}, {}}));
    }
    return id;
}

uint32_t CRecognizerSession::ChangeLanguages(uint32_t id, VObj::CArray<Kavari::CRecognitionLanguage> languages) {
    Recognizer::CRecognizerParams params = *GetParams(id).values;
    params.languages = std::move(languages);
    const uint32_t changed = FindParams(params, id);
    if (GetParams(changed).words != GetParams(id).words) {
        GetParams(changed).words = GetParams(id).words;
        GetParams(changed).readings.clear();
    }
    return changed;
}

void CRecognizerSession::AddWordForms(uint32_t id, Morphology::IEnumWordForms& words) {
    CParams& params = GetParams(id);
    VObj::CUnicodeString word;
    int32_t weight = 0;
    for (words.Reset(); words.Next(word, weight);) {
        params.words.insert(word);
    }
    params.readings.clear();
}

void CRecognizerSession::ClearWordForms(uint32_t id) {
    CParams& params = GetParams(id);
    params.words.clear();
    params.readings.clear();
}

Ocr::CDictionary CRecognizerSession::GetDictionary(uint32_t id, int32_t script) {
    return [setup = Prepare(id, script).setup,
            engine = std::shared_ptr<CEngineLease>()](VObj::CUnicodeStringView word) mutable {
        if (engine == nullptr) {
            engine = std::make_shared<CEngineLease>(setup);
        }
        return (*engine)->Knows(word);
    };
}

CRecognizerSession::CParams& CRecognizerSession::GetParams(uint32_t id) {
    VObj::Verify(id < knownParams.size());
    return *knownParams[id];
}

const CRecognizerSession::CReading& CRecognizerSession::Prepare(uint32_t id, int32_t script) {
    const std::lock_guard lock(mutex);
    CParams& params = GetParams(id);
    const auto known = params.readings.find(script);
    if (known != params.readings.end()) {
        return known->second;
    }
    CReading reading{params.values, {}, {}};
    reading.setup.folder = GetModels()->GetFolder();
    AddModels(reading, script);
    reading.setup.words = JoinWords(params);
    // How often a line is read anew for what else its letters may be, which also tells what is doubtful.
    const char* const otherReadings = params.values->speed == Recognizer::TRecognizerSpeed::Accurate ? "5"
                                      : params.values->speed == Recognizer::TRecognizerSpeed::Fast   ? "1"
                                                                                                     : "2";
    reading.setup.variables = params.values->variables;
    reading.setup.variables.insert({{"lstm_choice_mode", "2"}, {"lstm_choice_iterations", otherReadings}});
    reading.setup.variables.insert({"textord_excess_blobsize", "1.8"});  // with 1.3 large titles above texts get lost
    // Nobody asks for either, and they take a twentieth of the time: paragraphs, and whether letters are equally wide.
    reading.setup.variables.insert({{"paragraph_text_based", "0"}, {"textord_disable_pitch_test", "1"}});
    if (IsOnly(*params.values, {TRecognizerTextType::Index})) {
        reading.setup.variables.insert({"tessedit_char_whitelist", "0123456789"});
    }
    return params.readings.emplace(script, std::move(reading)).first->second;
}

/// The model decides whether a language can be read, and each one has its own.
void CRecognizerSession::AddModels(CReading& reading, int32_t script) {
    const VObj::CPtr<Ocr::ILanguageModels> models = GetModels();
    const auto add = [&](const Ocr::CLanguageModel& model, const VObj::CUnicodeString& language) {
        if (!models->IsInstalled(model)) {
            VObj::GenerateCheck(VObj::ERR_RECOGNIZER_NO_MODEL, language, VObj::FromUtf8(model.package));
        }
        if (reading.languages.emplace(model.name, language).second) {
            reading.setup.models.push_back(model.name);
        }
    };
    const Recognizer::CRecognizerParams& params = *reading.params;
    const VObj::CArray<int32_t> scripts =
        VObj::CreateObject<DocumentProcessing::ILanguageServices>(u"DocumentProcessing.LanguageServices")
            ->GetTextGraphicsTypes(params);
    const bool isScriptKnown = std::ranges::find(scripts, script) != scripts.end();
    reading.scriptBesideLatin = FindScriptBesideLatin(scripts);
    const auto direction = params.variables.find(RunsDownwards.first);
    const bool isDownwards = direction != params.variables.end() && direction->second == RunsDownwards.second;
    for (const std::size_t i : GetOrder(params.languages, scripts)) {
        const Kavari::CRecognitionLanguage& language = params.languages[i];
        if (isScriptKnown && scripts[i] != script) {
            continue;
        }
        const Ocr::CLanguageModel* const model = models->FindModel(language.languageId);
        if (model == nullptr) {
            VObj::GenerateCheck(VObj::ERR_RECOGNIZER_UNKNOWN_LANGUAGE, language.name);
        }
        const bool isSquare = HasSquareLetters(scripts[i]);
        const Ocr::CLanguageModel downwards{model->name + "_vert", model->package + "-vert"};
        const bool isReadDownwards = isSquare && isDownwards && models->IsInstalled(downwards);
        if (isSquare && isDownwards && !isReadDownwards) {  // letters are still found, but not in their order
            VObj::WarnAndContinue([&] {
                VObj::GenerateCheck(VObj::ERR_RECOGNIZER_NO_MODEL, language.name, VObj::FromUtf8(downwards.package));
            });
        }
        add(isReadDownwards ? downwards : *model, language.name);
        reading.runsDownwards |= isReadDownwards;
        reading.hasSquareLetters |= isSquare;
        reading.hasWideMarks |= HasWideMarks(scripts[i]);
        reading.mayRunToLeft |= RunsToLeft(scripts[i]);
    }
    if (reading.languages.empty()) {
        VObj::GenerateCheck(VObj::ERR_RECOGNIZER_NO_LANGUAGE);
    }
    if (params.forcedTextType ? *params.forcedTextType == TRecognizerTextType::Gothic
                              : params.textTypes.Has(TRecognizerTextType::Gothic)) {
        add(models->GetGothicModel(), params.languages.front().name);
    }
}

/// In UTF-16 with a mark before it, or in UTF-8. One that can't be read is a warning: it belongs to another program.
static void AddWordList(VObj::CUnicodeStringView path, std::set<VObj::CUnicodeString>& words) {
    VObj::WarnAndContinue([&] {
        VObj::CFile file(path, VObj::EOpen::Read);
        const auto bytes = file.ReadToEnd<VObj::CString>();
        constexpr std::string_view mark = "\xFF\xFE";
        constexpr uint32_t utf16 = 1200;
        VObj::CUnicodeString text = bytes.starts_with(mark)
                                        ? VObj::FromCodePage(std::string_view(bytes).substr(mark.size()), utf16)
                                              .value_or(VObj::CUnicodeString())
                                        : VObj::FromUtf8(bytes);
        std::ranges::replace(text, u'\r', u'\n');
        for (const VObj::CUnicodeString& line : VObj::SplitString(text, u"\n")) {
            if (const VObj::CUnicodeStringView word = VObj::Trim(line); !word.empty()) {
                words.emplace(word);
            }
        }
    });
}

/// One of another language has nothing to add. A damaged one is a warning, too: it must not keep pages from being read.
static void AddDictionary(VObj::CUnicodeStringView path, uint16_t languageId, std::set<VObj::CUnicodeString>& words) {
    VObj::WarnAndContinue([&] {
        const auto morphology = VObj::CreateObject<Morphology::IEngine>(u"MorphologyEngine.5");
        const VObj::CPtr<Morphology::IDictionary> dictionary = morphology->OpenDictionary(languageId, path);
        const VObj::CPtr<Morphology::IEnumWordForms> forms = dictionary ? dictionary->GetWords() : nullptr;
        VObj::CUnicodeString word;
        for (int32_t weight = 0; forms && forms->Next(word, weight);) {
            words.insert(word);
        }
    });
}

/// Those that were added, and those of the user's dictionaries and word lists.
VObj::CString CRecognizerSession::JoinWords(const CParams& params) {
    std::set<VObj::CUnicodeString> words = params.words;
    for (const Kavari::CRecognitionLanguage& language : params.values->languages) {
        for (const Kavari::CLanguageDictionary& dictionary : language.dictionaries) {
            if (dictionary.kind == Kavari::TLanguageDictionaryKind::WordList && dictionary.isEnabled) {
                AddWordList(dictionary.filePath, words);
            } else if (dictionary.kind == Kavari::TLanguageDictionaryKind::User && dictionary.isEnabled) {
                AddDictionary(dictionary.filePath, language.languageId, words);
            }
        }
    }
    VObj::CString lines;
    for (const VObj::CUnicodeString& word : words) {
        lines += VObj::ToUtf8(word) + "\n";
    }
    return lines;
}

VObj::CArray<Ocr::CCharacterCandidate> CRecognizerSession::ReadCharacter(const Image::IImage& image, int32_t resolution,
                                                                         uint32_t id) {
    const CReading& reading = Prepare(id, -1);
    const VObj::CPtr<Image::IImage> gray = image.ConvertTo(Image::EColorType::Gray);
    const CPixView view(gray->GetPixels());
    const CPix framed = Checked(pixAddBorder(view, 20, 255));
    const CEngineLease engine(reading.setup);
    engine->SetPage({GetPixels(framed.get()), resolution, -1}, BoundsOf(framed.get()), tesseract::PSM_SINGLE_CHAR);
    const std::unique_ptr<tesseract::ResultIterator> place = engine->Read({});
    VObj::CArray<Ocr::CCharacterCandidate> candidates;
    if (place->Empty(tesseract::RIL_SYMBOL)) {
        return candidates;
    }
    tesseract::ChoiceIterator choice(*place);
    do {
        const char* const text = choice.GetUTF8Text();
        const VObj::CUnicodeString character = text != nullptr ? VObj::FromUtf8(text) : VObj::CUnicodeString();
        if (!character.empty()) {
            constexpr float likely = 50;
            candidates.push_back(
                {GetFirstCode(character), static_cast<int16_t>(choice.Confidence()), choice.Confidence() >= likely});
        }
    } while (choice.Next());
    return candidates;
}

VObj::CArray<Ocr::CFoundText> CRecognizerSession::FindTexts(const Ocr::CPreparedPixels& page, const VObj::CRect& part,
                                                            uint32_t id) {
    CReading reading = Prepare(id, page.script);
    if (page.isHorizontal) {
        reading.setup.variables.insert({"textord_tabfind_vertical_text", "0"});
    }
    const CEngineLease engine(reading.setup);
    engine->SetPage(page, part, tesseract::PSM_AUTO);
    VObj::CArray<Ocr::CFoundText> texts;
    const std::unique_ptr<tesseract::PageIterator> place = engine->FindLayout();
    while (place != nullptr && !place->Empty(tesseract::RIL_BLOCK)) {
        const tesseract::PolyBlockType kind = place->BlockType();
        const VObj::CRect rect = GetBlockRect(*place);
        if (tesseract::PTIsTextType(kind) && !rect.IsEmpty()) {
            const auto [runsDownwards, quarters] = GetDirection(*place);
            texts.push_back({rect, GetLines(*place), quarters, runsDownwards && reading.hasSquareLetters});
        }
        if (!place->Next(tesseract::RIL_BLOCK)) {
            break;
        }
    }
    return texts;
}

VObj::COptional<Ocr::COrientation> CRecognizerSession::DetectOrientation(const Ocr::CPreparedPixels& page) {
    if (!GetModels()->IsInstalled({"osd", "tesseract-ocr-osd"})) {
        return std::nullopt;  // hosts may bring the models of their languages only
    }
    const CEngineLease engine({GetModels()->GetFolder(), {"osd"}, {}, {}, tesseract::OEM_TESSERACT_ONLY});
    engine->SetPage(page, {0, 0, page.pixels.size.width, page.pixels.size.height}, tesseract::PSM_OSD_ONLY);
    const VObj::COptional<COrientation> found = engine->DetectOrientation();
    if (!found) {
        return std::nullopt;
    }
    const int32_t script = GetScriptNumber(found->script);
    return Ocr::COrientation{found->quarters, found->isSureOfScript ? script : -1, script};
}

/// How sure the engine was of what it has read, in percent, and the text; nothing when it was stopped.
struct CReadPart {
    int32_t confidence = 0;
    TextLayout::CRecognizedText text;
    /// Where to divide it to have lines read that the engine left out.
    VObj::CArray<int32_t> cuts;
    /// Lines of a few signs that the engine left out.
    VObj::CArray<VObj::CRect> linesOfSigns;
    /// Those with words that the engine isn't sure of.
    VObj::CArray<CUnsureLine> unsureLines;
    CUnknownWords unknownWords;
};

/// A cell that only has a dagger or stars, which the engine takes for letters. Answers whether it is one.
static bool AddLoneMarks(PIX* page, PIX* ink, const CRecognizerSession::CReading& reading, CReadPart& part) {
    if (!reading.HasPlainLetters() || !HasNetworksForSigns()) {
        return false;
    }
    const VObj::CArray<CReadLetter> marks = ReadLoneMarks(page, FindShapes(ink), ReadMark);
    if (!marks.empty()) {
        part.text.AddLine(FindInked(ink, BoundsOf(ink)));
        part.text.AddWord(reading.languages.begin()->second);
        std::ranges::for_each(marks, [&](const CReadLetter& mark) { part.text.AddChar(mark.text, mark.found); });
        part.confidence = SeenConfidence;
    }
    return !marks.empty();
}

/// Whether a text is so short that small pictures may have been taken for it. Numbers are too precious for that.
static bool MayBePictures(const CReadPart& part) {
    constexpr std::size_t longest = 4;  // with the end of the line
    const bool isNumber = !part.text.text.empty() && std::ranges::all_of(part.text.text, TextLayout::IsDigit);
    return part.text.text.size() <= longest * std::max<std::size_t>(part.text.lines.size(), 1) && !isNumber;
}

/// In place of what the engine has taken them for.
static void TellLonePictures(PIX* page, PIX* ink, int32_t resolution, const CTextReader& reader, CReadPart& part) {
    constexpr int32_t pale = 192;
    const int32_t above = resolution / 24;  // the heading beside a bar reaches higher
    if (MayBePictures(part)) {
        const CPix all = Checked(pixConvertTo1(page, pale));
        VObj::CArray<VObj::CRect> pictures;
        if (const VObj::COptional<VObj::CRect> bar = FindLoneBar(all.get(), resolution)) {
            pictures.push_back({bar->left, std::max(bar->top - above, 0), bar->right, bar->bottom});
        } else if (HasNetworksForSigns()) {
            pictures = FindLonePictures(page, all.get(), FindShapes(ink), resolution, MeasurePicture);
        }
        if (!pictures.empty()) {
            part.text = {};
            reader.AddPictures(pictures, part.text);
            part.confidence = SeenConfidence;
        }
    }
}

static VObj::COptional<CReadPart> ReadPart(const CRecognizerSession::CReading& reading, const CCoveredPage& covered,
                                           int32_t resolution, bool isCell, tesseract::PageSegMode mode,
                                           const Ocr::CProgress& progress) {
    CReadPart part;
    const CPix ink(covered.pix ? pixConvertTo1(covered.pix.get(), 128) : nullptr);
    if (ink == nullptr || GetBlackShare(ink.get()) == 0) {
        part.confidence = 100;
        return part;
    }
    const auto toPage = [&](const VObj::CRect& rect) { return Moved(rect, covered.part.left, covered.part.top); };
    if (isCell && AddLoneMarks(covered.pix.get(), ink.get(), reading, part)) {
        MapRects(part.text, toPage);
        return part;
    }
    const CSigns signs = FindSigns(covered.pix.get(), ink.get(), resolution, covered.scale, reading);
    Hide(signs, ink.get(), covered.pix.get());
    const CEngineLease engine(reading.setup);
    engine->SetPage({GetPixels(covered.pix.get()), resolution, -1}, BoundsOf(covered.pix.get()), mode);
    const std::unique_ptr<tesseract::ResultIterator> start = engine->Read(progress);
    if (start == nullptr) {
        return std::nullopt;
    }
    const CDictionary dictionary = [&](VObj::CUnicodeStringView word) { return engine->Knows(word); };
    const CTextReader reader(*reading.params, reading.languages, ink.get(), signs, dictionary, reading.hasWideMarks,
                             reading.runsDownwards);
    for (CReadPlace place(*start, reading.mayRunToLeft); !place.Empty(tesseract::RIL_BLOCK);) {
        reader.AddBlock(place, part.text);
    }
    if (!isCell) {
        reader.TellStars(part.text);
    }
    part.confidence = engine->GetConfidence();
    if (isCell && part.text.text.empty() && reader.AddLoneSign(part.text)) {
        part.confidence = SeenConfidence;
    }
    if (reading.HasPlainLetters()) {
        TellLonePictures(covered.pix.get(), ink.get(), resolution * covered.scale, reader, part);
    }
    if (!isCell && mode == tesseract::PSM_SINGLE_BLOCK) {
        part.cuts = DivideAtLostLines(ink.get(), part.text, resolution);
        std::ranges::for_each(part.cuts, [&](int32_t& cut) { cut += covered.part.top; });
        std::ranges::transform(FindLinesOfSigns(ink.get(), part.text), std::back_inserter(part.linesOfSigns), toPage);
    }
    if (reading.HasPlainLetters()) {
        part.unknownWords = FindUnknownWords(part.text, dictionary);
    }
    if (mode == tesseract::PSM_SINGLE_BLOCK) {
        constexpr float unsure = 50;
        constexpr float unsureNumber = 91;
        part.unsureLines = FindUnsureLines(*start, isCell ? unsureNumber : unsure);
        for (CUnsureLine& line : part.unsureLines) {
            line.rect = toPage(line.rect);
        }
    }
    MapRects(part.text, toPage);
    return part;
}

/// What of the lines lies above, between and below some heights.
static VObj::CArray<VObj::CArray<VObj::CRect>> Divide(const VObj::CArray<VObj::CRect>& lines,
                                                      VObj::CArray<int32_t> heights) {
    heights.push_back(INT32_MAX);
    VObj::CArray<VObj::CArray<VObj::CRect>> parts;
    int32_t top = INT32_MIN;
    for (const int32_t bottom : heights) {
        parts.emplace_back();
        for (const VObj::CRect& line : lines) {
            const VObj::CRect inside{line.left, std::max(line.top, top), line.right, std::min(line.bottom, bottom)};
            if (!inside.IsEmpty()) {
                parts.back().push_back(inside);
            }
        }
        top = bottom;
    }
    return parts;
}

/// Whether there are several lines that all have one height in common.
static bool StandBesideEachOther(const VObj::CArray<TextLayout::CRecognizedLine>& lines) {
    int32_t top = INT32_MIN;
    int32_t bottom = INT32_MAX;
    for (const TextLayout::CRecognizedLine& line : lines) {
        top = std::max(top, line.rect.top);
        bottom = std::min(bottom, line.rect.bottom);
    }
    return lines.size() > 1 && top < bottom;
}

static std::ptrdiff_t CountDigits(VObj::CUnicodeStringView text) {
    return std::ranges::count_if(text, TextLayout::IsDigit);
}

static VObj::CUnicodeStringView GetText(const TextLayout::CRecognizedText& text,
                                        const TextLayout::CRecognizedLine& line) {
    return VObj::CUnicodeStringView(text.text).substr(static_cast<std::size_t>(line.begin),
                                                      static_cast<std::size_t>(line.end - line.begin));
}

/// With the signs that the engine knows in the place of those that only their shapes tell.
static VObj::CUnicodeString GetAsRead(VObj::CUnicodeString text) {
    constexpr std::pair<char16_t, char16_t> signs[] = {{u'\u00D7', u'x'}, {u'\u2019', u'\''}};
    for (const auto& [seen, read] : signs) {
        std::ranges::replace(text, seen, read);
    }
    return text;
}

/// Of cells only numbers are read anew, which no dictionary corrects, unless their shapes have told what they are.
static bool IsToBeReadAnew(const CUnsureLine& line, VObj::CUnicodeStringView text, bool isCell) {
    return !isCell ||
           (CountDigits(text) > 0 && GetAsRead(line.text).starts_with(GetAsRead(VObj::CUnicodeString(text))));
}

/// Whether another reading of a line has lost nothing: blanks, and in cells figures.
static bool HasAllOfLine(const TextLayout::CRecognizedText& reading, const TextLayout::CRecognizedText& text,
                         const TextLayout::CRecognizedLine& line, bool isCell) {
    const auto wordCount = std::ranges::count_if(text.words, [&](const TextLayout::CRecognizedWord& word) {
        return word.begin >= line.begin && word.begin < line.end;
    });
    return reading.lines.size() == 1 && std::ssize(reading.words) >= wordCount &&
           (!isCell ||
            (std::ssize(reading.words) == wordCount && CountDigits(reading.text) >= CountDigits(GetText(text, line))));
}

/// How many letters stand beside each other. Points and accents stand above them, and specks are much smaller.
static std::ptrdiff_t CountColumns(PIX* page) {
    const CPix ink(page != nullptr ? pixConvertTo1(page, 128) : nullptr);
    VObj::CArray<VObj::CRect> shapes = ink != nullptr ? FindShapes(ink.get()) : VObj::CArray<VObj::CRect>();
    std::ranges::sort(shapes, {}, &VObj::CRect::left);
    VObj::CArray<VObj::CRect> columns;
    for (const VObj::CRect& shape : shapes) {
        if (!columns.empty() && shape.left < columns.back().right) {
            columns.back() = Joined(columns.back(), shape);
        } else {
            columns.push_back(shape);
        }
    }
    const auto getHeight = [](const VObj::CRect& column) { return Height(column); };
    const int32_t tallest = columns.empty() ? 0 : std::ranges::max(columns | std::views::transform(getHeight));
    return std::ranges::count_if(
        columns, [=](int32_t height) { return height * 2 > tallest; }, getHeight);
}

static bool IsNumberOrWord(VObj::CUnicodeStringView text) {
    const auto isLatin = [](char16_t unit) { return unit < u'\u0250' && TextLayout::IsLetter(unit); };
    return std::ranges::all_of(text, TextLayout::IsDigit) || std::ranges::all_of(text, isLatin);
}

/// Whether all of a text are figures, but for a "1" that was taken for a letter.
static bool MayBeNumber(VObj::CUnicodeStringView text) {
    return std::ranges::all_of(text,
                               [](char16_t unit) { return TextLayout::IsDigit(unit) || unit == u'I' || unit == u'l'; });
}

constexpr std::size_t LongestPageNumber = 3;

/// Whether the engine may have lost letters of a text, or taken a "1" for one.
static bool MayBeMisreadNumber(VObj::CUnicodeStringView text) {
    return text.size() <= LongestPageNumber && (IsNumberOrWord(text) || MayBeNumber(text));
}

/// The "1" of a page's number, which stands alone, may be a plain stroke, and the dots of "iii" may touch each other.
static void TellPageNumber(VObj::CUnicodeString& text) {
    if (text == u"iti" || text == u"tii" || text == u"iit") {
        text = u"iii";
    }
    if (text.size() <= LongestPageNumber && CountDigits(text) > 0 && MayBeNumber(text)) {
        std::ranges::replace_if(
            text, [](char16_t unit) { return !TextLayout::IsDigit(unit); }, u'1');
    }
}

/// Of a number that stands alone, as those of pages do, the engine may lose figures, or all of them: "11" becomes "1".
/// It finds them when it doesn't look for the line first. Nothing unless that has as many as one sees.
template <class Function>
static VObj::COptional<CReadPart> ReadMisreadNumber(VObj::CUnicodeStringView text, const CCoveredPage& line,
                                                    const Function& read) {
    constexpr std::ptrdiff_t most = 4;
    constexpr int32_t sure = 75;
    const std::ptrdiff_t count = CountColumns(line.pix.get());
    if (count > most || (std::ssize(text) >= count && IsNumberOrWord(text))) {
        return std::nullopt;
    }
    VObj::COptional<CReadPart> other = read(line, tesseract::PSM_RAW_LINE);
    const bool isWhole = other && other->confidence >= sure && other->text.words.size() == 1 &&
                         std::ssize(other->text.text) == count && IsNumberOrWord(other->text.text);
    return isWhole ? std::move(other) : std::nullopt;
}

/// The engine finds no line where all letters touch each other, as in black titles and on faxes, but reads a given one.
/// Nothing if there are fewer letters than most words have: dirt looks like some.
template <class Function>
static VObj::COptional<CReadPart> ReadLostWords(const CCoveredPage& line, const Function& read) {
    constexpr std::ptrdiff_t fewest = 4;
    constexpr int32_t sure = 60;
    VObj::COptional<CReadPart> words = read(line, tesseract::PSM_RAW_LINE);
    const bool isSure =
        words && words->confidence >= sure && std::ranges::count_if(words->text.text, TextLayout::IsLetter) >= fewest;
    return isSure ? std::move(words) : std::nullopt;
}

/// A number between two dashes; nothing if there is anything else.
template <class Function>
static VObj::COptional<CReadPart> ReadDashedNumber(const CCoveredPage& line, const Function& read) {
    const VObj::COptional<CDashedNumber> place =
        line.pix != nullptr ? FindDashedNumber(line.pix.get()) : VObj::COptional<CDashedNumber>();
    if (!place) {
        return std::nullopt;
    }
    const auto toPage = [&](const VObj::CRect& rect) { return Moved(rect, line.part.left, line.part.top); };
    VObj::COptional<CReadPart> number = ReadMisreadNumber({}, CutOutLine(line, toPage(place->number), {}, 1), read);
    if (number && MayBeNumber(number->text.text)) {
        TellPageNumber(number->text.text);
        number->text =
            AddDashes({toPage(place->first), toPage(place->number), toPage(place->last)}, std::move(number->text));
        return number;
    }
    return std::nullopt;
}

/// A line with the signs of notes at its ends, which were taken out before it was found.
static VObj::CRect GetWhole(const TextLayout::CRecognizedLine& line, const TextLayout::CRecognizedText& text) {
    VObj::CRect whole = line.rect;
    for (auto i = static_cast<std::size_t>(line.begin); i < static_cast<std::size_t>(line.end); ++i) {
        if (const VObj::CRect& letter = text.chars[i].rect; !letter.IsEmpty()) {
            whole.left = std::min(whole.left, letter.left);
            whole.right = std::max(whole.right, letter.right);
        }
    }
    return whole;
}

/// Has unsure lines read by themselves, and small ones also at twice their size: the engine often finds there what it
/// has lost among others, and the points and ones of numbers in cells. False when it was stopped.
template <class Covering, class Function>
static bool ReadUnsureLines(const Covering& getBlock, bool isCell, const Function& read, CReadPart& part) {
    constexpr int32_t small = 72;  // with the margins
    constexpr int32_t legible = 60;
    constexpr std::size_t longestDashedNumber = 9;
    TextLayout::CRecognizedText text;
    for (const TextLayout::CRecognizedLine& line : part.text.lines) {
        const VObj::CUnicodeStringView found = GetText(part.text, line);
        const auto unsure = std::ranges::find_if(part.unsureLines, [&](const CUnsureLine& each) {
            return line.rect.IncludesRect(each.rect);  // with its bullet, it is longer
        });
        const bool isToBeReadAnew = unsure != part.unsureLines.end() && IsToBeReadAnew(*unsure, found, isCell);
        VObj::COptional<CReadPart> best;
        if (found.size() <= longestDashedNumber) {
            const int32_t room = 2 * Height(line.rect);  // the engine may have lost the dashes
            best = ReadDashedNumber(CutOutLine(getBlock(), Widened(line.rect, room, 0), part.text.lines, 1), read);
        }
        if (!best && MayBeMisreadNumber(found)) {
            best = ReadMisreadNumber(found, CutOutLine(getBlock(), line.rect, part.text.lines, 1), read);
        }
        for (int32_t scale = isCell ? 2 : 1; !best && isToBeReadAnew && scale <= 2; ++scale) {
            const CCoveredPage own = CutOutLine(getBlock(), GetWhole(line, part.text), part.text.lines, scale);
            if (scale > 1 && Height(own.part) > small * scale) {
                break;
            }
            VObj::COptional<CReadPart> other = read(own, tesseract::PSM_SINGLE_LINE);
            if (!other) {
                return false;
            }
            const int32_t least = std::max(legible, best ? best->confidence : unsure->confidence);
            if (other->confidence > least && HasAllOfLine(other->text, part.text, line, isCell)) {
                MapRects(other->text, [=](const VObj::CRect& rect) { return Reduced(rect, scale); });
                best = std::move(other);
            }
        }
        if (best) {
            AddText(best->text, text);
            part.unknownWords.merge(best->unknownWords);
        } else {
            AddLine(part.text, line, text);
        }
    }
    part.text = std::move(text);
    if (!isCell) {
        TellPageNumber(part.text.text);
    }
    return true;
}

static VObj::COptional<TextLayout::CRecognizedText> ReadLines(const CRecognizerSession::CReading& reading,
                                                              const Ocr::CPreparedPixels& page,
                                                              const VObj::CArray<VObj::CRect>& lines, bool isCell,
                                                              const Ocr::CProgress& progress) {
    const auto read = [&](const CCoveredPage& covered, tesseract::PageSegMode mode) {
        return ReadPart(reading, covered, page.resolution, isCell, mode, progress);
    };
    const bool isLine = reading.params->flags.Has(TRecognizerFlag::OneLinePerBlock);
    const tesseract::PageSegMode usual = reading.runsDownwards ? tesseract::PSM_SINGLE_BLOCK_VERT_TEXT
                                         : isLine              ? tesseract::PSM_SINGLE_LINE
                                                               : tesseract::PSM_SINGLE_BLOCK;
    const auto cover = [&] {
        return isCell && lines.size() == 1 ? CutOutCell(lines.front(), CPixView(page.pixels), page.resolution)
                                           : CoverAllBut(lines, CPixView(page.pixels));
    };
    VObj::COptional<CReadPart> best = read(cover(), usual);  // which changes what it reads
    VObj::COptional<CCoveredPage> block;
    const auto getBlock = [&]() -> const CCoveredPage& { return block ? *block : block.emplace(cover()); };
    constexpr int32_t sure = 60;
    const auto readCloser = [&](int32_t border, tesseract::PageSegMode mode) {
        VObj::COptional<CReadPart> other = read(CutToInk(getBlock(), border), mode);
        if (other && other->confidence >= sure && other->text.chars.size() >= best->text.chars.size()) {
            best = std::move(other);
        }
    };
    if (best && isCell && best->confidence < sure) {
        readCloser(10, usual);  // some short words are misread only because a cell has much white around them
        if (best->text.text.empty()) {
            // The engine finds no line where most letters are low and broad, as in a bold "Name", but reads a given
            // one.
            readCloser(4, tesseract::PSM_RAW_LINE);
        }
    }
    if (best && (isCell || reading.mayRunToLeft) && StandBesideEachOther(best->text.lines)) {
        // Arabic letters of one line reach over each other, and of a number in worn print the point may be lost.
        VObj::COptional<CReadPart> line = read(CutToInk(getBlock(), 10), tesseract::PSM_SINGLE_LINE);
        if (line && line->confidence >= sure &&
            (reading.mayRunToLeft || line->text.text.size() >= best->text.text.size())) {
            best = std::move(line);
        }
    }
    if (best && best->text.text.empty() && best->confidence < sure) {
        const CCoveredPage all = CutToInk(getBlock(), 4);
        VObj::COptional<CReadPart> found = ReadDashedNumber(all, read);
        if (!found) {
            found = ReadMisreadNumber({}, all, read);
        }
        if (!found) {
            found = ReadLostWords(all, read);
        }
        best = found ? std::move(found) : std::move(best);
    }
    if (best && !ReadUnsureLines(getBlock, isCell, read, *best)) {
        return std::nullopt;
    }
    const auto readAlone = [&](const VObj::CRect& place, int32_t scale) {
        const CCoveredPage line = CutOutLine(getBlock(), place, best->text.lines, scale);
        VObj::COptional<CReadPart> own = ReadDashedNumber(line, read);
        if (!own) {
            own = read(line, tesseract::PSM_SINGLE_LINE);
        }
        return own ? VObj::COptional<CLoneReading>({std::move(own->text), own->confidence, own->unknownWords.empty()})
                   : std::nullopt;
    };
    if (best && !isCell && reading.HasPlainLetters() && !ReadUnsureWords(readAlone, best->text)) {
        return std::nullopt;
    }
    if (best && !ReadUnknownWords(best->unknownWords, readAlone, best->text)) {
        return std::nullopt;
    }
    if (best && reading.HasPlainLetters() && !ReadLeaningNumbers(readAlone, best->text)) {
        return std::nullopt;
    }
    if (best && !best->cuts.empty()) {
        TextLayout::CRecognizedText divided;
        for (const VObj::CArray<VObj::CRect>& part : Divide(lines, best->cuts)) {
            const VObj::COptional<CReadPart> own = read(CoverAllBut(part, CPixView(page.pixels)), usual);
            if (!own) {
                return std::nullopt;
            }
            if (own->confidence >= std::min(sure, best->confidence)) {  // else less would be left than before
                AddText(own->text, divided);
            }
        }
        if (divided.chars.size() > best->text.chars.size()) {
            AddLostLines(best->text, divided);
            best->text = std::move(divided);
        }
    }
    if (best && !ReadLinesOfSigns(best->linesOfSigns, readAlone, best->text)) {
        return std::nullopt;
    }
    return best ? VObj::COptional<TextLayout::CRecognizedText>(std::move(best->text)) : std::nullopt;
}

/// Models of Chinese and Japanese know Latin letters, too. An engine with them and others loses whole lines, as two
/// letters that one model is sure of seem better to it than forty of the other. So it has the others only for texts of
/// theirs.
VObj::COptional<TextLayout::CRecognizedText> CRecognizerSession::Read(const Ocr::CPreparedPixels& page,
                                                                      const VObj::CArray<VObj::CRect>& lines,
                                                                      uint32_t id, bool isCell,
                                                                      const Ocr::CProgress& progress) {
    const int32_t first = page.script < 0 ? Prepare(id, page.script).scriptBesideLatin : -1;
    if (first < 0) {
        return ReadLines(Prepare(id, page.script), page, lines, isCell, progress);
    }
    VObj::COptional<TextLayout::CRecognizedText> text = ReadLines(Prepare(id, first), page, lines, isCell, progress);
    return text && IsLatin(*text) ? ReadLines(Prepare(id, static_cast<int32_t>(Kavari::TTextGraphicsType::Latin)), page,
                                              lines, isCell, progress)
                                  : text;
}

VObj::CPtr<Ocr::IRecognizerSession> CMultithreadRecognizerSessionCreator::CreateSession(int32_t threadCount, bool) {
    const auto processors = static_cast<int32_t>(std::max(std::thread::hardware_concurrency(), 1U));
    return VObj::Make<CRecognizerSession>(threadCount < 1 ? processors : std::min(threadCount, 4 * processors));
}

VObj::CArray<VObj::CUnicodeString> CRecognizerInfo::GetCharacterTexts(char32_t code) const {
    if (code < 0x10000) {
        return {VObj::CUnicodeString(1, static_cast<char16_t>(code))};
    }
    return {{static_cast<char16_t>(0xD7C0 + (code >> 10)), static_cast<char16_t>(0xDC00 + (code & 0x3FF))}};
}

}  // namespace Recognition
