/// The texts of a page as they are stored. Equal texts store equal bytes. Counts, lengths and other numbers are small
/// values; a *step* may be negative: v is stored as 2v, or as -2v - 1.
///
///     elements:
///         count, character parameters that occur, each once
///         count, paragraph formats, each once
///         count, recognised texts, each once
///         count, in the order of their ids {id, kind, element}
///     text element:      text kind, a bool since form 1: has the file's fonts, count, {text in UTF-8, format,
///                        count, runs of {length, character parameters},
///                        count, runs of {length, a bool: recognised; if so, recognised text, position there}}
///     table element:     its boundaries and cells
///     picture element:   a region
///     barcode element:   text in UTF-8
///
///     recognised text:
///         id, names of the languages, text in UTF-8
///         count, lines {length, steps to left and top from the line before, steps to right and bottom from there}
///         count, words {distance to the word before * number of languages + language, length,
///             since form 1: stem, slant,
///             since form 2: a bool: in other colours than the word before; if so, ink and ground,
///             since form 3: a bool: underlined,
///             since form 4: the width of its letters' feet,
///             since form 5: a bool: struck out,
///             since form 6: how bold, italic, sans and typed it seems, a byte each}
///         for each character of a word {steps from the one before: its right edge to left, top to top, bottom to
///             bottom, and from left to right; 2 * confidence + 1 if doubtful}
///
/// So a letter takes 5 bytes beside its code, as long as letters are lower than 127 pixels.

#include "Text/StoredTexts.h"

#include "Image/Region.h"
#include "Text/TableGrid.h"

#include <VObj/Archive/Archive.h>

namespace TextLayout {

namespace {

/// Far beyond every page, and steps between two such places are still numbers.
constexpr int32_t FarthestPlace = 1 << 28;

bool IsOnPage(const VObj::CRect& rect) {
    const auto isNear = [](int32_t value) { return value >= -FarthestPlace && value <= FarthestPlace; };
    return isNear(rect.left) && isNear(rect.top) && isNear(rect.right) && isNear(rect.bottom);
}

/// The number of elements, which each take at least so many bytes; on loading, they are made.
template <class T>
void SerializeSize(VObj::CArchive& archive, VObj::CArray<T>& values, std::size_t leastElementSize) {
    auto count = static_cast<int32_t>(values.size());
    archive.SerializeSmallValue(count);
    if (archive.IsLoading()) {
        values.resize(archive.CheckCount(count, leastElementSize));
    }
}

void SerializeUtf8(VObj::CArchive& archive, VObj::CUnicodeString& text) {
    VObj::CString bytes = archive.IsStoring() ? VObj::ToUtf8(text) : VObj::CString();
    archive.Serialize(bytes);
    if (archive.IsLoading()) {
        auto loaded = VObj::TryFromUtf8(bytes);
        archive.Check(loaded.has_value());
        text = std::move(*loaded);
    }
}

void SerializeLines(VObj::CArchive& archive, CRecognizedText& text) {
    SerializeSize(archive, text.lines, 5);
    int32_t begin = 0;
    VObj::CRect before;
    for (CRecognizedLine& line : text.lines) {
        int32_t length = line.end - line.begin;
        archive.SerializeSmallValue(length);
        archive.Check(length >= 0 && length <= text.GetLength() - begin);
        line.begin = begin;
        line.end = begin + length;
        begin = line.end + 1;
        SerializeStep(archive, line.rect.left, before.left);
        SerializeStep(archive, line.rect.top, before.top);
        SerializeStep(archive, line.rect.right, line.rect.left);
        SerializeStep(archive, line.rect.bottom, line.rect.top);
        before = line.rect;
    }
}

void SerializeLook(VObj::CArchive& archive, CWordLook& look) {
    archive.SerializeSmallValue(look.stem);
    archive.SerializeSmallValue(look.slant);
    archive.Check(look.stem >= 0 && look.slant >= 0);
}

void SerializeFont(VObj::CArchive& archive, CSeenFont& font) {
    for (int32_t* const value : {&font.bold, &font.italic, &font.sans, &font.typed}) {
        auto percent = static_cast<uint8_t>(*value);
        archive.Serialize(percent);
        archive.Check(percent <= 100);
        *value = percent;
    }
}

void SerializeColors(VObj::CArchive& archive, CWordColors& colors, CWordColors& before) {
    bool isChanged = colors != before;
    archive.Serialize(isChanged);
    if (isChanged) {
        archive.Serialize(colors.ink, colors.ground);
        before = colors;
    }
    colors = before;
}

void SerializeWords(VObj::CArchive& archive, CRecognizedText& text, int32_t form) {
    const auto languageCount = static_cast<int32_t>(text.languages.size());
    SerializeSize(archive, text.words, 2);
    archive.Check(text.words.empty() || languageCount > 0);
    int32_t before = 0;
    CWordColors colorsBefore;
    for (CRecognizedWord& word : text.words) {
        if (archive.IsStoring()) {
            archive.WriteSmallValue(int64_t{word.begin - before} * languageCount + word.language);
            archive.WriteSmallValue(word.end - word.begin);
        } else {
            const int32_t start = archive.ReadSmallValue();
            const int32_t length = archive.ReadSmallValue();
            archive.Check(start >= 0 && start / languageCount <= text.GetLength() - before);
            word.begin = before + start / languageCount;
            archive.Check(length >= 0 && length <= text.GetLength() - word.begin);
            word.end = word.begin + length;
            word.language = start % languageCount;
        }
        if (form >= 1) {
            SerializeLook(archive, word.look);
        }
        if (form >= 2) {
            SerializeColors(archive, word.look.colors, colorsBefore);
        }
        if (form >= 3) {
            archive.Serialize(word.look.isUnderlined);
        }
        if (form >= 4) {
            archive.SerializeSmallValue(word.look.feet);
            archive.Check(word.look.feet >= 0);
        }
        if (form >= 5) {
            archive.Serialize(word.look.isStruckOut);
        }
        if (form >= 6) {
            SerializeFont(archive, word.look.seen);
        }
        before = word.end;
    }
}

void SerializeChars(VObj::CArchive& archive, CRecognizedText& text) {
    text.chars.resize(text.text.size());
    VObj::CRect before;
    for (const CRecognizedWord& word : text.words) {
        for (int32_t i = word.begin; i < word.end; ++i) {
            CRecognizedChar& found = text.chars[static_cast<std::size_t>(i)];
            SerializeStep(archive, found.rect.left, before.right);
            SerializeStep(archive, found.rect.top, before.top);
            SerializeStep(archive, found.rect.bottom, before.bottom);
            SerializeStep(archive, found.rect.right, found.rect.left);
            before = found.rect;
            auto certainty = static_cast<uint8_t>(2 * found.confidence + found.isDoubtful);
            archive.Serialize(certainty);
            found.confidence = certainty / 2;
            found.isDoubtful = certainty % 2 != 0;
        }
    }
}

/// Values that many places have in common. They are stored once, in their order; a place stores which one it is.
template <class T, class Less = std::less<T>>
class TCommonValues {
public:
    void Add(const T& value) { numbers.try_emplace(value, 0); }

    /// `serialize(value)` reads or writes one.
    template <class Form>
    void Serialize(VObj::CArchive& archive, std::size_t leastSize, Form&& serialize) {
        if (archive.IsStoring()) {
            archive.WriteSmallValue(std::ssize(numbers));
            int32_t next = 0;
            for (auto& [value, number] : numbers) {
                number = next++;
                serialize(const_cast<T&>(value));
            }
        } else {
            SerializeSize(archive, values, leastSize);
            for (T& value : values) {
                serialize(value);
            }
        }
    }
    void SerializePlace(VObj::CArchive& archive, T& value) {
        if (archive.IsStoring()) {
            archive.WriteSmallValue(numbers.find(value)->second);
        } else {
            const int32_t number = archive.ReadSmallValue();
            archive.Check(number >= 0 && number < std::ssize(values));
            value = values[static_cast<std::size_t>(number)];
        }
    }

private:
    std::map<T, int32_t, Less> numbers;
    VObj::CArray<T> values;
};

using CRecognizedTextPtr = std::shared_ptr<const CRecognizedText>;

/// By their ids, as a rule. Null, for what was not recognised, comes first.
struct CBefore {
    bool operator()(const CRecognizedTextPtr& a, const CRecognizedTextPtr& b) const {
        return a != b && b != nullptr && (a == nullptr || *a < *b);
    }
};

template <class T, class Form>
void SerializeRuns(VObj::CArchive& archive, TRuns<T>& runs, int32_t textLength, Form&& serializeValue) {
    if (archive.IsStoring()) {
        archive.WriteSmallValue(std::ssize(runs.GetRuns()));
        for (const auto& run : runs.GetRuns()) {
            archive.WriteSmallValue(run.end - run.begin);
            serializeValue(const_cast<T&>(run.value), run.end - run.begin);
        }
    } else {
        for (std::size_t left = archive.CheckCount(archive.ReadSmallValue(), 2); left > 0; --left) {
            const int32_t length = archive.ReadSmallValue();
            archive.Check(length > 0 && length <= textLength - runs.GetLength());
            T value;
            serializeValue(value, length);
            runs.Append(length, value);
        }
        archive.Check(runs.GetLength() == textLength);
    }
}

/// Reads or writes elements, and what they have in common before them.
class CElementsForm {
public:
    CElementsForm(VObj::CArchive& usedArchive, int32_t textForm) : archive(usedArchive), form(textForm) {}

    void SerializeCommonValues(const CElements& elements) {
        for (const auto& [id, element] : elements) {
            if (const auto* const text = ValueOf<CTextElement>(element)) {
                std::ranges::for_each(text->paragraphs, [this](const auto& paragraph) { Gather(*paragraph); });
            }
        }
        const auto serialize = [this](auto& value) { value.Serialize(archive, form); };
        params.Serialize(archive, 40, serialize);
        formats.Serialize(archive, 20, serialize);
        recognized.Serialize(archive, 1, [this](CRecognizedTextPtr& text) {
            if (archive.IsStoring()) {
                const_cast<CRecognizedText&>(*text).Serialize(archive, form);
            } else {
                CRecognizedText loaded;
                loaded.Serialize(archive, form);
                text = std::make_shared<const CRecognizedText>(std::move(loaded));
            }
        });
    }

    void SerializeElement(CElement& element) {
        std::visit([this](auto& value) { Serialize(value); }, element);
    }

private:
    VObj::CArchive& archive;
    const int32_t form;
    TCommonValues<CCharParams> params;
    TCommonValues<CParagraphFormat> formats;
    TCommonValues<CRecognizedTextPtr, CBefore> recognized;

    void Gather(const CParagraph& paragraph) {
        formats.Add(paragraph.format);
        for (const auto& run : paragraph.params.GetRuns()) {
            params.Add(run.value);
        }
        for (const auto& run : paragraph.places.GetRuns()) {
            if (run.value.text != nullptr) {
                recognized.Add(run.value.text);
            }
        }
    }

    void Serialize(CTextElement& text) {
        auto kind = static_cast<int32_t>(text.kind);
        archive.SerializeSmallValue(kind);
        text.kind = static_cast<ETextKind>(kind);
        archive.Check(text.kind == ETextKind::Body || text.kind == ETextKind::RunningTitle ||
                      text.kind == ETextKind::Signature);
        if (form >= 1) {
            archive.Serialize(text.hasFileFonts);
        }
        SerializeSize(archive, text.paragraphs, 4);
        for (auto& paragraph : text.paragraphs) {
            if (archive.IsStoring()) {
                Serialize(const_cast<CParagraph&>(*paragraph));
            } else {
                CParagraph loaded;
                Serialize(loaded);
                paragraph = Share(std::move(loaded));
            }
        }
    }
    void Serialize(CParagraph& paragraph) {
        SerializeUtf8(archive, paragraph.text);
        formats.SerializePlace(archive, paragraph.format);
        SerializeRuns(archive, paragraph.params, paragraph.GetLength(),
                      [this](CCharParams& value, int32_t) { params.SerializePlace(archive, value); });
        SerializeRuns(archive, paragraph.places, paragraph.GetLength(),
                      [this](CRecognizedPlace& place, int32_t length) { Serialize(place, length); });
    }
    void Serialize(CRecognizedPlace& place, int32_t length) {
        bool isRecognized = place.text != nullptr;
        archive.Serialize(isRecognized);
        if (isRecognized) {
            recognized.SerializePlace(archive, place.text);
            archive.SerializeSmallValue(place.position);
            archive.Check(place.position >= 0 && place.position <= place.text->GetLength() - length);
        }
    }
    void Serialize(CTextTableGrid& grid) { archive.Serialize(grid); }
    void Serialize(CPictureElement& picture) {
        Image::CRegion region;
        region.SetRects(picture.rects);
        archive.Serialize(region);
        picture.rects = region.GetRects();
    }
    void Serialize(CBarcodeElement& barcode) { SerializeUtf8(archive, barcode.text); }
};

/// An element of the kind with nothing in it.
CElement MakeEmptyElement(const VObj::CArchive& archive, int32_t kind) {
    switch (static_cast<EElementKind>(kind)) {
        case EElementKind::Text:
            return CTextElement();
        case EElementKind::Table:
            return CTextTableGrid();
        case EElementKind::Picture:
            return CPictureElement();
        case EElementKind::Barcode:
            return CBarcodeElement();
    }
    archive.RaiseBadArchive();
}

}  // namespace

void SerializeStep(VObj::CArchive& archive, int32_t& value, int32_t from) {
    if (archive.IsStoring()) {
        const int32_t step = value - from;
        archive.WriteSmallValue(step >= 0 ? 2 * step : -2 * step - 1);
    } else {
        const int32_t stored = archive.ReadSmallValue();
        const int32_t step = stored % 2 == 0 ? stored / 2 : -(stored / 2) - 1;
        archive.Check(stored >= 0 && step <= 2 * FarthestPlace && step >= -2 * FarthestPlace);
        value = from + step;
        archive.Check(value >= -FarthestPlace && value <= FarthestPlace);
    }
}

bool IsSound(const CRecognizedText& text) {
    int32_t begin = 0;
    for (const CRecognizedLine& line : text.lines) {
        if (line.begin != begin || line.end < begin || line.end > text.GetLength() || !IsOnPage(line.rect)) {
            return false;
        }
        begin = line.end + 1;
    }
    if (begin != text.GetLength() + (text.lines.empty() ? 0 : 1) || text.chars.size() != text.text.size() ||
        (!text.fonts.empty() && text.fonts.size() != text.lines.size())) {
        return false;
    }
    const auto areBlank = [&](int32_t from, int32_t to) {
        return std::all_of(text.chars.begin() + from, text.chars.begin() + to,
                           [](const CRecognizedChar& found) { return found == CRecognizedChar(); });
    };
    int32_t end = 0;
    for (const CRecognizedWord& word : text.words) {
        if (word.begin < end || word.end < word.begin || word.end > text.GetLength() || word.language < 0 ||
            word.language >= std::ssize(text.languages) || !areBlank(end, word.begin)) {
            return false;
        }
        end = word.end;
    }
    return areBlank(end, text.GetLength()) && std::ranges::all_of(text.chars, [](const CRecognizedChar& found) {
               return IsOnPage(found.rect) && found.confidence <= 100;
           });
}

void CRecognizedText::Serialize(VObj::CArchive& archive, int32_t form) {
    archive.Serialize(id, languages);
    SerializeUtf8(archive, text);
    SerializeLines(archive, *this);
    SerializeWords(archive, *this, form);
    SerializeChars(archive, *this);
    archive.Check(IsSound(*this));
}

void SerializeElements(VObj::CArchive& archive, CElements& elements, int32_t form) {
    CElementsForm elementsForm(archive, form);
    elementsForm.SerializeCommonValues(elements);
    if (archive.IsStoring()) {
        archive.WriteSmallValue(std::ssize(elements));
        for (const auto& [id, element] : elements) {
            archive.Store(id);
            archive.WriteSmallValue(static_cast<int64_t>(element->index()));
            elementsForm.SerializeElement(const_cast<CElement&>(*element));
        }
        return;
    }
    for (std::size_t left = archive.CheckCount(archive.ReadSmallValue(), 18); left > 0; --left) {
        const auto id = archive.Load<VObj::CGuid>();
        CElement element = MakeEmptyElement(archive, archive.ReadSmallValue());
        elementsForm.SerializeElement(element);
        archive.Check(elements.empty() ? !id.IsNull() : elements.rbegin()->first < id);
        elements.emplace_hint(elements.end(), id, Share(std::move(element)));
    }
    archive.Check(AreTablesSound(elements));
}

}  // namespace TextLayout
