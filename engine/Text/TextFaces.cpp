#include "Text/TextFaces.h"

#include <TextLayout/StyleNames.h>
#include "Image/Region.h"

namespace TextLayout {

namespace {

/// How a character looks that somebody types at a place.
CCharParams ParamsAt(const CParagraph& paragraph, int32_t index) {
    CCharParams params;
    if (paragraph.text.empty()) {
        params.style = DefaultStyleId;
    } else {
        params = paragraph.params.At(index);
    }
    params.isSuspicious = false;
    return params;
}

class CTextFace final : public TFace<IText, CTextElement, EElementKind::Text> {
public:
    using TFace::TFace;

    ETextKind GetTextKind() const override { return Get().kind; }
    void SetTextKind(ETextKind kind) override {
        CTextElement changed = Get();
        changed.kind = kind;
        storage->SetElement(id, std::move(changed));
    }
    bool HasFileFonts() const override { return Get().hasFileFonts; }
    void SetHasFileFonts(bool hasFileFonts) override {
        CTextElement changed = Get();
        changed.hasFileFonts = hasFileFonts;
        storage->SetElement(id, std::move(changed));
    }
    CParagraphs GetParagraphs() const override { return Get().paragraphs; }
    CRecognizedCharInfo GetRecognized(int32_t paragraph, int32_t index) const override;

    void Replace(int32_t paragraph, int32_t from, int32_t to, VObj::CUnicodeStringView characters) override;
    void InsertParagraph(int32_t index, CParagraph paragraph) override;
    void RemoveParagraphs(int32_t from, int32_t to) override;
    void SetParagraphs(CParagraphs paragraphs) override;
    void SetParagraphFormat(int32_t paragraph, const CParagraphFormat& format) override {
        CParagraph changed = GetParagraph(paragraph);
        changed.format = format;
        changed.format.isByHand = true;
        SetParagraph(paragraph, std::move(changed));
    }
    void SetCharParams(int32_t paragraph, int32_t from, int32_t to, const CCharParams& params,
                       CCharParamSet fields) override;

private:
    const CParagraph& GetParagraph(int32_t index) const {
        const CParagraphs& paragraphs = Get().paragraphs;
        VObj::Verify(index >= 0 && index < std::ssize(paragraphs), u"The text has fewer paragraphs.");
        return *paragraphs[static_cast<std::size_t>(index)];
    }
    void SetParagraph(int32_t index, CParagraph paragraph) {
        CTextElement changed = Get();
        changed.paragraphs[static_cast<std::size_t>(index)] = Share(std::move(paragraph));
        storage->SetElement(id, std::move(changed));
    }
};

/// The word as it was read, as sure as its most doubtful character.
CReading AsReading(const CRecognizedText& text, const CRecognizedWord& word) {
    const auto begin = text.chars.begin() + word.begin;
    const auto worst = std::ranges::min_element(begin, text.chars.begin() + word.end, {}, &CRecognizedChar::confidence);
    return {word.begin,
            text.text.substr(static_cast<std::size_t>(word.begin), static_cast<std::size_t>(word.end - word.begin)),
            worst->confidence};
}

void AppendAt(int32_t position, const VObj::CArray<CReading>& readings, VObj::CArray<CReading>& found) {
    const auto at = std::ranges::equal_range(readings, position, {}, &CReading::position);
    found.insert(found.end(), at.begin(), at.end());
}

CRecognizedCharInfo CTextFace::GetRecognized(int32_t paragraph, int32_t index) const {
    CRecognizedCharInfo info;
    info.place = GetParagraph(paragraph).places.At(index);
    info.isInSignature = Get().kind == ETextKind::Signature;
    const int32_t position = info.place.position;
    if (info.place.text == nullptr) {
        return info;
    }
    const CRecognizedText& text = *info.place.text;
    info.rect = text.chars[static_cast<std::size_t>(position)].rect;
    const CRecognizedWord* const word = text.FindWord(position);
    if (word == nullptr) {
        return info;
    }
    info.language = text.languages[static_cast<std::size_t>(word->language)];
    info.isWordStart = word->begin == position;

    if (info.isWordStart) {
        info.wordReadings.push_back(AsReading(text, *word));
    }
    if (const auto variants = storage->GetVariants()) {
        const CReadings& readings = variants->GetReadings(text.id);
        AppendAt(position, readings.ofChars, info.charReadings);
        AppendAt(position, readings.ofWords, info.wordReadings);
    }
    return info;
}

void CTextFace::Replace(int32_t paragraph, int32_t from, int32_t to, VObj::CUnicodeStringView characters) {
    const CParagraph& old = GetParagraph(paragraph);
    const auto count = static_cast<int32_t>(characters.size());
    VObj::Verify(from >= 0 && from <= to && to <= old.GetLength(), u"The paragraph has fewer characters.");
    VObj::Verify(old.GetLength() - (to - from) <= INT32_MAX - count);
    const int32_t kept = std::min(to - from, count);
    CParagraph changed = old.Part(0, from);
    for (int32_t i = 0; i < kept; ++i) {
        changed.Append(characters.substr(static_cast<std::size_t>(i), 1), ParamsAt(old, from + i),
                       old.places.At(from + i));
    }
    changed.Append(characters.substr(static_cast<std::size_t>(kept)), ParamsAt(old, std::max(from + kept - 1, 0)));
    changed.Append(old.Part(to, old.GetLength()));
    SetParagraph(paragraph, std::move(changed));
}

/// Whether each character has its values.
bool IsWhole(const CParagraph& paragraph) {
    const int32_t length = paragraph.GetLength();
    return paragraph.params.GetLength() == length && paragraph.places.GetLength() == length;
}

void CTextFace::InsertParagraph(int32_t index, CParagraph paragraph) {
    CTextElement changed = Get();
    VObj::Verify(index >= 0 && index <= std::ssize(changed.paragraphs) && IsWhole(paragraph));
    changed.paragraphs.insert(changed.paragraphs.begin() + index, Share(std::move(paragraph)));
    storage->SetElement(id, std::move(changed));
}

void CTextFace::RemoveParagraphs(int32_t from, int32_t to) {
    CTextElement changed = Get();
    VObj::Verify(from >= 0 && from <= to && to <= std::ssize(changed.paragraphs));
    changed.paragraphs.erase(changed.paragraphs.begin() + from, changed.paragraphs.begin() + to);
    storage->SetElement(id, std::move(changed));
}

void CTextFace::SetParagraphs(CParagraphs paragraphs) {
    VObj::Verify(std::ranges::all_of(
        paragraphs, [](const auto& paragraph) { return paragraph != nullptr && IsWhole(*paragraph); }));
    CTextElement changed = Get();
    changed.paragraphs = std::move(paragraphs);
    storage->SetElement(id, std::move(changed));
}

void CTextFace::SetCharParams(int32_t paragraph, int32_t from, int32_t to, const CCharParams& params,
                              CCharParamSet fields) {
    const CParagraph& old = GetParagraph(paragraph);
    VObj::Verify(from >= 0 && from <= to && to <= old.GetLength());
    TRuns<CCharParams> changed = old.params.Part(0, from);
    const TRuns<CCharParams> replaced = old.params.Part(from, to);
    for (const auto& run : replaced.GetRuns()) {
        CCharParams merged = run.value;
        merged.Take(params, fields);
        merged.byHand = merged.byHand | (fields - CCharParamSet{ECharParam::Suspicious});
        changed.Append(run.end - run.begin, merged);
    }
    changed.Append(old.params.Part(to, old.GetLength()));
    SetParagraph(paragraph, {old.text, std::move(changed), old.places, old.format});
}

class CPictureFace final : public TFace<ITextPicture, CPictureElement, EElementKind::Picture> {
public:
    using TFace::TFace;

    VObj::CPtr<Image::IRegion> GetRegion() const override {
        auto region = VObj::Make<Image::CRegion>();
        region->SetRects(Get().rects);
        return region;
    }
    void SetRegion(const Image::IRegion& region) override {
        VObj::Verify(!IsDeleted());
        storage->SetElement(id, CPictureElement{region.GetRects()});
    }
};

class CBarcodeFace final : public TFace<ITextBarcode, CBarcodeElement, EElementKind::Barcode> {
public:
    using TFace::TFace;

    VObj::CUnicodeString GetText() const override { return Get().text; }
};

}  // namespace

VObj::CPtr<IPageElement> MakeFace(CTextStorage& storage, const VObj::CGuid& id, const CElement& element) {
    switch (static_cast<EElementKind>(element.index())) {
        case EElementKind::Text:
            return VObj::Make<CTextFace>(storage, id);
        case EElementKind::Table:
            return MakeTableFace(storage, id);
        case EElementKind::Picture:
            return VObj::Make<CPictureFace>(storage, id);
        case EElementKind::Barcode:
            return VObj::Make<CBarcodeFace>(storage, id);
    }
    VObj::GenerateInternalError();
}

}  // namespace TextLayout
