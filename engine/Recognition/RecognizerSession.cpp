#include "Recognition/RecognizerSession.h"

#include "Recognition/Page/Shapes.h"
#include "Recognition/Texts/CoveredPage.h"

#include <DocumentProcessing/ILanguageServices.h>
#include <Ocr/ILanguageModels.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/File.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <thread>

namespace Recognition {

namespace {

using Ocr::CFoundBlock;
using Recognizer::TRecognizerFlag;
using Recognizer::TRecognizerTextType;

VObj::CPtr<Ocr::ILanguageModels> GetModels() {
    return VObj::CreateObject<Ocr::ILanguageModels>(u"Ocr.LanguageModels");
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

/// Lines that are read from above to below stand upright.
int32_t GetQuarters(const tesseract::PageIterator& place) {
    tesseract::Orientation top{};
    tesseract::WritingDirection writing{};
    tesseract::TextlineOrder order{};
    float skew = 0;
    place.Orientation(&top, &writing, &order, &skew);
    return writing == tesseract::WRITING_DIRECTION_TOP_TO_BOTTOM ? 0
           : top == tesseract::ORIENTATION_PAGE_LEFT             ? 1
           : top == tesseract::ORIENTATION_PAGE_RIGHT            ? 3
                                                                 : 0;
}

VObj::CRect GetBlockRect(const tesseract::PageIterator& place) {
    VObj::CRect rect;
    place.BoundingBox(tesseract::RIL_BLOCK, &rect.left, &rect.top, &rect.right, &rect.bottom);
    return rect;
}

/// The frame of what layout analysis drew around a block. Reading leaves it as it is, but not the block's rectangle,
/// which is that of its words.
VObj::CRect GetOutline(const tesseract::PageIterator& place) {
    const Image::CPoints points(place.BlockPolygon());
    l_float32 left = 0;
    l_float32 right = 0;
    l_float32 top = 0;
    l_float32 bottom = 0;
    if (points != nullptr) {
        ptaGetRange(points.get(), &left, &right, &top, &bottom);
    }
    return {static_cast<int32_t>(left), static_cast<int32_t>(top), static_cast<int32_t>(right),
            static_cast<int32_t>(bottom)};
}

VObj::COptional<CFoundBlock::EKind> GetKind(tesseract::PolyBlockType type) {
    switch (type) {
        case tesseract::PT_UNKNOWN:
        case tesseract::PT_FLOWING_TEXT:
        case tesseract::PT_HEADING_TEXT:
        case tesseract::PT_PULLOUT_TEXT:
        case tesseract::PT_EQUATION:
        case tesseract::PT_INLINE_EQUATION:
        case tesseract::PT_CAPTION_TEXT:
            return CFoundBlock::EKind::Text;
        case tesseract::PT_TABLE:
            return CFoundBlock::EKind::Table;
        case tesseract::PT_VERTICAL_TEXT:
            return CFoundBlock::EKind::VerticalText;
        case tesseract::PT_FLOWING_IMAGE:
        case tesseract::PT_HEADING_IMAGE:
        case tesseract::PT_PULLOUT_IMAGE:
            return CFoundBlock::EKind::Picture;
        case tesseract::PT_HORZ_LINE:
            return CFoundBlock::EKind::HorizontalLine;
        case tesseract::PT_VERT_LINE:
            return CFoundBlock::EKind::VerticalLine;
        default:
            return std::nullopt;
    }
}

/// Whether a paragraph goes on with the column of text above it: as wide, as large, and close by.
bool GoesOn(const CFoundBlock& above, const CFoundBlock& below) {
    if (above.kind != CFoundBlock::EKind::Text || below.kind != above.kind || above.lines.empty() ||
        below.lines.empty()) {
        return false;
    }
    const int32_t upper = Height(above.lines.back());
    const int32_t lower = Height(below.lines.front());
    const int32_t gap = below.rect.top - above.rect.bottom;
    const int32_t tolerance = 2 * upper;
    const auto holds = [=](const VObj::CRect& wide, const VObj::CRect& narrow) {
        return narrow.left >= wide.left - tolerance && narrow.right <= wide.right + tolerance &&
               narrow.left <= wide.left + 4 * tolerance;
    };
    return gap > -upper && gap < 2 * upper && upper * 3 < lower * 4 && lower * 3 < upper * 4 &&
           (holds(above.rect, below.rect) || holds(below.rect, above.rect));
}

CSigns FindSigns(PIX* ink, int32_t resolution, const CRecognizerSession::CReading& reading) {
    VObj::CArray<VObj::CRect> shapes = FindShapes(ink);
    VObj::CArray<CTickBox> boxes =
        reading.hasSquareLetters ? VObj::CArray<CTickBox>() : FindTickBoxes(ink, shapes, resolution);
    return {FindLeaders(std::move(shapes), resolution), std::move(boxes)};
}

/// The page as the engine can read it.
void Hide(const CSigns& signs, PIX* ink, PIX* page) {
    Clear(signs.leaders, page);
    ShowAsRings(signs.boxes, ink, page);
}

/// Keeps the engine that found the blocks, with their page, so that it can go on to read them.
class CFoundBlocks final : public Ocr::IFoundBlocks {
public:
    CFoundBlocks(const CRecognizerSession::CReading& blocksReading, const Ocr::CPreparedPixels& page)
        : reading(blocksReading),
          engine(std::in_place, reading.setup),
          ink(Checked(pixConvertTo1(CPixView(page.pixels), 128))),
          signs(FindSigns(ink.get(), page.resolution, reading)) {}

    void Find(Ocr::CPreparedPixels page, const VObj::CRect& part) {
        const CPix clear = Checked(pixCopy(nullptr, CPixView(page.pixels)));
        Hide(signs, ink.get(), clear.get());
        page.pixels = GetPixels(clear.get());
        (*engine)->SetPage(page, part, page.isOneColumn ? tesseract::PSM_SINGLE_COLUMN : tesseract::PSM_AUTO);
        const std::unique_ptr<tesseract::PageIterator> place = (*engine)->FindLayout();
        do {
            if (place == nullptr) {
                return;
            }
            places.push_back({GetOutline(*place), std::nullopt});
            const VObj::COptional<CFoundBlock::EKind> kind = GetKind(place->BlockType());
            CFoundBlock block{kind.value_or(CFoundBlock::EKind::Picture), GetBlockRect(*place), {}, 0};
            if (!kind || block.rect.IsEmpty()) {
                continue;
            }
            if (place->BlockType() <= tesseract::PT_CAPTION_TEXT) {
                block.lines = GetLines(*place);
                block.quarters = GetQuarters(*place);
            }
            const auto isBetween = [&](const CFoundBlock& other) {
                return &other != &blocks.back() &&
                       !Common(other.rect, Joined(blocks.back().rect, block.rect)).IsEmpty();
            };
            if (!blocks.empty() && GoesOn(blocks.back(), block) && std::ranges::none_of(blocks, isBetween)) {
                blocks.back().rect = Joined(blocks.back().rect, block.rect);
                std::ranges::copy(block.lines, std::back_inserter(blocks.back().lines));
            } else {
                blocks.push_back(std::move(block));
            }
            places.back().block = blocks.size() - 1;
        } while (place->Next(tesseract::RIL_BLOCK));
    }

    const CRecognizerSession::CReading& GetReading() const { return reading; }
    PIX* GetInk() const { return ink.get(); }
    const CSigns& GetSigns() const { return signs; }

    /// Which block the next of the engine's own is a part of, to be asked for each that was read, in their order. That
    /// is the one in which they were found, but those that turned out to have no letters are missing.
    VObj::COptional<std::size_t> GoToBlock(const tesseract::PageIterator& read) {
        const auto found =
            std::ranges::find(places.begin() + readPlaces, places.end(), GetOutline(read), &CPlace::outline);
        if (found == places.end()) {
            return std::nullopt;
        }
        readPlaces = found - places.begin() + 1;
        return found->block;
    }
    std::unique_ptr<tesseract::ResultIterator> Read(const Ocr::CProgress& progress) {
        return (*engine)->Read(progress);
    }
    /// Others may have the engine now.
    void LetGo() { engine.reset(); }
    bool CanRead() const { return engine.has_value(); }

private:
    const CRecognizerSession::CReading reading;
    std::optional<CEngineLease> engine;
    const CPix ink;
    const CSigns signs;
    /// One of the engine's own blocks.
    struct CPlace {
        VObj::CRect outline;
        /// Which of ours it is a part of, if any.
        VObj::COptional<std::size_t> block;
    };
    VObj::CArray<CPlace> places;
    std::ptrdiff_t readPlaces = 0;

    static VObj::CArray<VObj::CRect> GetLines(const tesseract::PageIterator& block) {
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
};

}  // namespace

uint32_t CRecognizerSession::GetParamsId(const Recognizer::CRecognizerParams& params) {
    VObj::CBytes stored = VObj::StoredBytes(*VObj::Make<Recognizer::IRecognizerParams>(params));
    const std::lock_guard lock(mutex);
    const auto known = std::ranges::find(
        knownParams, stored, [](const auto& each) -> auto& { return each->stored; });
    const auto id = static_cast<uint32_t>(known - knownParams.begin());
    if (known == knownParams.end()) {
        knownParams.push_back(std::make_unique<CParams>(
            CParams{std::move(stored), std::make_shared<const Recognizer::CRecognizerParams>(params), {}, {}}));
    }
    return id;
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
    for (std::size_t i = 0; i < params.languages.size(); ++i) {
        const Kavari::CRecognitionLanguage& language = params.languages[i];
        if (isScriptKnown && scripts[i] != script) {
            continue;
        }
        const Ocr::CLanguageModel* const model = models->FindModel(language.languageId);
        if (model == nullptr) {
            VObj::GenerateCheck(VObj::ERR_RECOGNIZER_UNKNOWN_LANGUAGE, language.name);
        }
        add(*model, language.name);
        reading.hasSquareLetters |= DocumentProcessing::HasSquareLetters(scripts[i]);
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

VObj::CPtr<Ocr::IFoundBlocks> CRecognizerSession::FindBlocks(const Ocr::CPreparedPixels& page, const VObj::CRect& part,
                                                             uint32_t id) {
    CReading reading = Prepare(id, page.script);
    if (page.isHorizontal) {
        reading.setup.variables.insert({"textord_tabfind_vertical_text", "0"});
    }
    const VObj::CPtr<CFoundBlocks> found = VObj::Make<CFoundBlocks>(reading, page);
    found->Find(page, part);
    return found;
}

VObj::COptional<Ocr::COrientation> CRecognizerSession::DetectOrientation(const Ocr::CPreparedPixels& page) {
    if (!GetModels()->IsInstalled({"osd", "tesseract-ocr-osd"})) {
        return std::nullopt;  // hosts may bring the models of their languages only
    }
    const CEngineLease engine({GetModels()->GetFolder(), {"osd"}, {}, {}, tesseract::OEM_TESSERACT_ONLY});
    engine->SetPage(page, {0, 0, page.pixels.size.width, page.pixels.size.height}, tesseract::PSM_OSD_ONLY);
    const VObj::COptional<COrientation> found = engine->DetectOrientation();
    return found ? VObj::COptional<Ocr::COrientation>({found->quarters, GetScriptNumber(found->script)}) : std::nullopt;
}

VObj::CArray<TextLayout::CRecognizedText> CRecognizerSession::ReadFound(Ocr::IFoundBlocks& found,
                                                                        const Ocr::CProgress& progress) {
    auto* const blocks = dynamic_cast<CFoundBlocks*>(&found);
    VObj::Verify(blocks != nullptr && blocks->CanRead());
    const CTextReader reader(*blocks->GetReading().params, blocks->GetReading().languages, blocks->GetInk(),
                             blocks->GetSigns());
    VObj::CArray<TextLayout::CRecognizedText> texts;
    const std::unique_ptr<tesseract::ResultIterator> place = blocks->Read(progress);
    if (place != nullptr) {
        texts.resize(found.blocks.size());
        while (!place->Empty(tesseract::RIL_BLOCK)) {
            const VObj::COptional<std::size_t> block = blocks->GoToBlock(*place);
            TextLayout::CRecognizedText unwanted;
            reader.AddBlock(*place, block ? texts[*block] : unwanted);
        }
    }
    blocks->LetGo();
    return texts;
}

VObj::COptional<TextLayout::CRecognizedText> CRecognizerSession::Read(const Ocr::CPreparedPixels& page,
                                                                      const VObj::CArray<VObj::CRect>& lines,
                                                                      uint32_t id, bool isCell,
                                                                      const Ocr::CProgress& progress) {
    const CReading& reading = Prepare(id, page.script);
    TextLayout::CRecognizedText text;
    const CCoveredPage covered = CoverAllBut(lines, CPixView(page.pixels), isCell);
    const CPix ink(covered.pix ? pixConvertTo1(covered.pix.get(), 128) : nullptr);
    if (ink == nullptr || GetBlackShare(ink.get()) == 0) {
        return text;
    }
    const CSigns signs = FindSigns(ink.get(), page.resolution, reading);
    Hide(signs, ink.get(), covered.pix.get());
    const CEngineLease engine(reading.setup);
    const bool isLine = reading.params->flags.Has(TRecognizerFlag::OneLinePerBlock);
    engine->SetPage({GetPixels(covered.pix.get()), page.resolution, -1}, BoundsOf(covered.pix.get()),
                    isLine ? tesseract::PSM_SINGLE_LINE : tesseract::PSM_SINGLE_BLOCK);
    const std::unique_ptr<tesseract::ResultIterator> place = engine->Read(progress);
    if (place == nullptr) {
        return std::nullopt;
    }
    const CTextReader reader(*reading.params, reading.languages, ink.get(), signs);
    while (!place->Empty(tesseract::RIL_BLOCK)) {
        reader.AddBlock(*place, text);
    }
    MapRects(text, [&](const VObj::CRect& rect) { return Moved(rect, covered.part.left, covered.part.top); });
    return text;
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
