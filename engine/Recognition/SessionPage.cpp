#include "Recognition/SessionPage.h"

#include "Recognition/Page/LinesOnWords.h"
#include "Recognition/Page/LongLines.h"
#include "Recognition/Page/Margins.h"
#include "Recognition/Page/Shapes.h"
#include "Recognition/Page/Stamps.h"
#include "Recognition/PageSides.h"
#include "Recognition/Texts/ReadText.h"

#include <DocumentProcessing/ILanguageServices.h>
#include <Image/ICrop.h>
#include <Ocr/ILanguageModels.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Recognition {

/// Whether the shapes of the letters tell which way up they stand.
static bool AreLettersKnown(const Recognizer::CRecognizerParams& params) {
    using Kavari::TTextGraphicsType;
    const VObj::CArray<int32_t> scripts =
        VObj::CreateObject<DocumentProcessing::ILanguageServices>(u"DocumentProcessing.LanguageServices")
            ->GetTextGraphicsTypes(params);
    return std::ranges::all_of(scripts, [](int32_t script) {
        const auto type = static_cast<TTextGraphicsType>(script);
        return type == TTextGraphicsType::Latin || type == TTextGraphicsType::Greek ||
               type == TTextGraphicsType::Vietnamese;
    });
}

/// Whether a page is no scan, be it one with a text that somebody has stamped on it.
static bool IsDigital(const AuxInfo::IPdfTextContent& layer, const VObj::CSize& page) {
    constexpr std::size_t longestStamp = 200;
    const AuxInfo::CPdfText& text = layer.GetText();
    const auto isScan = [&](const AuxInfo::CPdfPicture& picture) {
        return picture.isRaster && Area(picture.place) * 2 > int64_t{page.width} * page.height;
    };
    return !layer.IsHidden() &&
           (text.letters.size() > longestStamp || (text.pictures && std::ranges::none_of(*text.pictures, isScan)));
}

const CCleanPage& CPage::GetClean() {
    if (!clean) {
        const VObj::CPtr<Image::IImage> gray = document->GetImage(Image::EColorType::Gray);
        // Files tell all kinds of resolutions; beyond these letters would have no size.
        const int32_t told = std::clamp(document->GetResolution(), 50, 2400);
        const VObj::CPtr<AuxInfo::IPdfTextContent>& layer = GetTextLayer();
        const bool isDigital = layer && IsDigital(*layer, document->GetSize());
        CUnstampedPage readable = document->GetColorType() != Image::EColorType::BlackAndWhite && !isDigital
                                      ? WithoutStamps(document->GetImage()->GetPixels(), gray->GetPixels(), told)
                                      : CUnstampedPage();
        marks = std::move(readable.others);
        stamps = std::move(readable.stamps);
        Image::CPixels pixels = readable.pix ? Image::GetPixels(readable.pix.get()) : gray->GetPixels();
        const auto sheet = isDigital ? VObj::COptional<Image::CQuad>()
                                     : VObj::CreateObject<Image::ICrop>(u"Image.Crop")->FindSheet(*gray);
        const CPix sheetAlone = sheet ? WithoutSurroundings(pixels, *sheet, told) : nullptr;
        pixels = sheetAlone ? Image::GetPixels(sheetAlone.get()) : pixels;
        clean = CleanPage(pixels, told, isDigital, readableHeight);
        constexpr int32_t usual = 300;
        constexpr int32_t leastInches = 3;  // of a page
        const VObj::CSize size = document->GetSize();
        constexpr int32_t fewLetters = 5;
        if (told > usual && std::max(size.width, size.height) < leastInches * told &&
            CountLetters(clean->pix.binary.get(), clean->resolution) < fewLetters) {
            clean = CleanPage(pixels, usual, isDigital, readableHeight);
        }
        clean->isEmpty &= !isDigital;  // its letters may be too small to look like some
    }
    return *clean;
}

/// Whether a text may have Gothic letters, which differ by thin strokes.
static bool IsOldPrint(const Recognizer::CRecognizerParams& params) {
    return std::ranges::any_of(params.languages, [](const Kavari::CRecognitionLanguage& language) {
        return language.alphabet.find(u'\u017F') != VObj::CUnicodeString::npos;
    });
}

int32_t CPage::FindTurn(const Recognizer::CRecognizerParams& params) {
    if (!quarters && !GetClean().isEmpty) {
        const VObj::CPtr<AuxInfo::IPdfTextContent>& layer = GetTextLayer();
        if (layer && !params.flags.Has(Recognizer::TRecognizerFlag::IgnorePdfData)) {
            quarters = FindQuartersOfFile(*layer, CountLetters(clean->pix.binary.get(), clean->resolution));
        }
        quarters = quarters ? quarters : FindTurnOfScan(params);
    }
    return *(quarters = quarters.value_or(0));
}

/// The middle of a text tells it in half the time.
VObj::COptional<int32_t> CPage::DetectTurn() {
    const CStraightPage page = GetPrepared();
    const VObj::CRect bounds = BoundsOf(page.pix.normalized.get());
    const CPix middle = Cut(page.pix.normalized.get(), Widened(bounds, -Width(bounds) / 3, -Height(bounds) / 3));
    const auto told = recognizer->DetectOrientation({Image::GetPixels(middle.get()), page.resolution, -1});
    return told && told->quarters ? told->quarters : GetOrientation() ? GetOrientation()->quarters : std::nullopt;
}

/// Whether the recogniser has what it needs for some languages.
static bool CanBeRead(const VObj::CArray<Kavari::CRecognitionLanguage>& languages) {
    const auto models = VObj::CreateObject<Ocr::ILanguageModels>(u"Ocr.LanguageModels");
    return !languages.empty() && std::ranges::all_of(languages, [&](const Kavari::CRecognitionLanguage& language) {
        const Ocr::CLanguageModel* const model = models->FindModel(language.languageId);
        return model != nullptr && models->IsInstalled(*model);
    });
}

/// Most pages stand upright, which the shapes of their letters tell at once. But to these figures seem to stand on
/// their head, and worn letters anywhere.
VObj::COptional<int32_t> CPage::FindTurnOfScan(const Recognizer::CRecognizerParams& params) {
    const bool areKnown = AreLettersKnown(params);
    const VObj::COptional<int32_t> seen = areKnown ? FindQuarters(*clean) : DetectTurn();
    if (!areKnown && seen.value_or(0) == 0) {
        return seen;  // lines may run downwards
    }
    const CStraightPage page = GetPrepared();
    const CPageSides sides(page, *recognizer);
    if (seen == 0 && sides.AreLinesLevel()) {
        return 0;
    }
    const VObj::COptional<int32_t> read =
        CanBeRead(params.languages) ? sides.FindQuarters(params.languages) : std::nullopt;
    return read ? read : !areKnown || (seen && !sides.AreLinesLevel()) ? seen : DetectTurn();
}

const CStraightPage& CPage::GetStraight(const Recognizer::CRecognizerParams& params) {
    if (!straight) {
        if (IsOldPrint(params)) {
            constexpr int32_t ofOldPrint = 36;
            readableHeight = ofOldPrint;
            clean.reset();
        }
        const int32_t turn = document->GetReport().isUpright ? 0 : FindTurn(params);
        GetClean();
        straight = StraightenPage(*clean, turn);
        const VObj::CPtr<AuxInfo::IPdfTextContent>& layer = GetTextLayer();
        const bool isDigital = layer && IsDigital(*layer, document->GetSize());
        if (!isDigital) {
            straight->scraps = ClearMargins(*straight);
        }
        straight->letterBoxes = TakeLetterBoxes(straight->pix, straight->resolution);
        if (!isDigital) {
            straight->strikes = RemoveLinesOnWords(straight->pix, straight->resolution);
            straight->dashedBoxes = TakeDashes(straight->pix, straight->resolution);
            TakeUprightLines(straight->pix, straight->resolution);
        }
    }
    return *straight;
}

const VObj::CPtr<AuxInfo::IPdfTextContent>& CPage::GetTextLayer() {
    if (!textLayer) {
        const auto page = VObj::As<AuxInfo::IPageAuxData>(source);
        textLayer = VObj::As<AuxInfo::IPdfTextContent>(page ? page->GetTextLayer() : nullptr);
    }
    return *textLayer;
}

const CFileText* CPage::GetFileText(const Recognizer::CRecognizerParams& params) {
    if (!fileText) {
        const VObj::CPtr<AuxInfo::IPdfTextContent>& layer = GetTextLayer();
        fileText = layer ? std::make_unique<const CFileText>(layer, GetStraight(params)) : nullptr;
    }
    return fileText->get();
}

CStraightPage CPage::GetPrepared() {
    const auto share = [](const CPagePix& pix) {
        return CPagePix{CPix(pixClone(pix.gray.get())), CPix(pixClone(pix.normalized.get())),
                        CPix(pixClone(pix.binary.get()))};
    };
    if (straight) {
        return {.pix = share(straight->pix),
                .resolution = straight->resolution,
                .placement = straight->placement,
                .codes = straight->codes};
    }
    CPagePix pix = share(GetClean().pix);
    const VObj::CSize size = Image::GetPixels(pix.binary.get()).size;
    return {.pix = std::move(pix),
            .resolution = clean->resolution,
            .placement = CPlacement(size, 0, 0, size, clean->scale),
            .codes = clean->codes};
}

int32_t CPage::GetScript() {
    return GetOrientation() ? GetOrientation()->script : -1;
}

int32_t CPage::GetLikelyScript() {
    return GetOrientation() && GetOrientation()->quarters ? GetOrientation()->likelyScript : -1;
}

int32_t CPage::GetScriptFor(const Recognizer::CRecognizerParams& params, bool isFiltered) {
    isFiltered |= params.flags.Has(Recognizer::TRecognizerFlag::DetectLanguage);
    return isFiltered && params.languages.size() > 1 ? GetScript() : -1;
}

const std::optional<Ocr::COrientation>& CPage::GetOrientation() {
    if (!orientation) {
        const CStraightPage prepared = GetPrepared();
        orientation =
            recognizer->DetectOrientation({Image::GetPixels(prepared.pix.normalized.get()), prepared.resolution, -1});
    }
    return *orientation;
}

}  // namespace Recognition
