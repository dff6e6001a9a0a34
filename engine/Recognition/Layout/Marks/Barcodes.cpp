#include "Recognition/Layout/Marks/Barcodes.h"
#include "Recognition/Page/Shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Last, as it defines macros with everyday names.
#define ZX_USE_UTF8 1
#include <ZXing/ReadBarcode.h>

namespace Recognition {

namespace {

using Barcodes::TBarcodeDirection;
using Barcodes::TBarcodeKind;

/// The kinds that can be read, each by what the library calls it. Those behind others of the same name are told apart
/// by what was read.
constexpr struct {
    TBarcodeKind kind;
    ZXing::BarcodeFormat format;
} Formats[] = {
    {TBarcodeKind::Code39, ZXing::BarcodeFormat::Code39},
    {TBarcodeKind::Interleaved25, ZXing::BarcodeFormat::ITF},
    {TBarcodeKind::EAN13, ZXing::BarcodeFormat::EAN13},
    {TBarcodeKind::Code128, ZXing::BarcodeFormat::Code128},
    {TBarcodeKind::EAN8, ZXing::BarcodeFormat::EAN8},
    {TBarcodeKind::PDF417, ZXing::BarcodeFormat::PDF417},
    {TBarcodeKind::Codabar, ZXing::BarcodeFormat::Codabar},
    {TBarcodeKind::UPCE, ZXing::BarcodeFormat::UPCE},
    {TBarcodeKind::Code93, ZXing::BarcodeFormat::Code93},
    {TBarcodeKind::Aztec, ZXing::BarcodeFormat::Aztec},
    {TBarcodeKind::DataMatrix, ZXing::BarcodeFormat::DataMatrix},
    {TBarcodeKind::QRCode, ZXing::BarcodeFormat::QRCode},
    {TBarcodeKind::UPCA, ZXing::BarcodeFormat::UPCA},
    {TBarcodeKind::MaxiCode, ZXing::BarcodeFormat::MaxiCode},
    {TBarcodeKind::UCC128, ZXing::BarcodeFormat::Code128},
    {TBarcodeKind::FullAscii, ZXing::BarcodeFormat::Code39},
    {TBarcodeKind::Code32, ZXing::BarcodeFormat::Code39},
};

/// The number that a pharmacy's code stands for: six symbols, each with five bits, of nine digits, the last of which
/// checks the others. Empty for any other text.
VObj::CString ReadCode32(std::string_view text) {
    constexpr std::string_view symbols = "0123456789BCDFGHJKLMNPQRSTUVWXYZ";
    int64_t number = 0;
    for (const char symbol : text) {
        const std::size_t value = symbols.find(symbol);
        if (value == std::string_view::npos || text.size() != 6) {
            return {};
        }
        number = number * 32 + static_cast<int64_t>(value);
    }
    VObj::CString digits = std::to_string(number);
    if (text.empty() || digits.size() > 9) {
        return {};
    }
    digits.insert(0, 9 - digits.size(), '0');
    int32_t sum = 0;
    for (std::size_t i = 0; i < 8; ++i) {
        const int32_t digit = (digits[i] - '0') * (i % 2 == 0 ? 1 : 2);
        sum += digit / 10 + digit % 10;
    }
    return sum % 10 == digits[8] - '0' ? "A" + digits : VObj::CString();
}

/// Reads the codes of one page.
class CBarcodeReader {
public:
    explicit CBarcodeReader(const Barcodes::CBarcodeParameters& parameters) : params(parameters) {
        ZXing::BarcodeFormats formats;
        for (const auto& [kind, format] : Formats) {
            if (params.kinds.Has(kind)) {
                formats |= format;
            }
        }
        const bool readSupplements =
            params.kinds.Has(TBarcodeKind::TwoDigitSupplement) || params.kinds.Has(TBarcodeKind::FiveDigitSupplement);
        hints.setFormats(formats);
        // With 1, and for a list of results, this version looks for codes in a way that ends the process when it meets
        // two equal ones.
        hints.setMaxNumberOfSymbols(2);
        hints.setEanAddOnSymbol(readSupplements ? ZXing::EanAddOnSymbol::Read : ZXing::EanAddOnSymbol::Ignore);
        hints.setTryCode39ExtendedMode(params.kinds.Has(TBarcodeKind::FullAscii) &&
                                       !params.kinds.Has(TBarcodeKind::Code39));
        hints.setValidateCode39CheckSum(params.treatLastSymbolAsChecksum);
        hints.setValidateITFCheckSum(params.treatLastSymbolAsChecksum);
    }

    bool CanReadAny() const { return !hints.formats().empty(); }

    /// Nothing when it cannot be read, or is of a kind that nobody looks for.
    VObj::COptional<CBarcode> Read(PIX* gray, PIX* binary) const {
        ZXing::Result result = ReadOnce(gray);
        for (int32_t turns = 0; turns < 2 && !result.isValid() && !params.fastDetection; ++turns) {
            result = ReadStraightened(gray, Checked(pixRotateOrth(binary, turns)).get());
        }
        if (!result.isValid() && !params.fastDetection) {
            const CPix soft = Checked(pixBlockconv(gray, 1, 1));
            result = ReadOnce(Checked(pixScaleGrayLI(soft.get(), 2, 2)).get());
        }
        return result.isValid() ? Describe(result) : std::nullopt;
    }

private:
    const Barcodes::CBarcodeParameters& params;
    ZXing::DecodeHints hints;

    ZXing::Result ReadOnce(PIX* gray) const {
        l_uint8* rows = nullptr;
        size_t size = 0;
        if (pixGetRasterData(gray, &rows, &size) != 0) {
            VObj::GenerateCheck(VObj::ERR_RECOGNITION_FAILED);
        }
        const std::unique_ptr<l_uint8, void (*)(void*)> owner(rows, lept_free);
        const int32_t width = pixGetWidth(gray);
        const int32_t height = pixGetHeight(gray);
        const ZXing::ImageView view(rows, width, height, ZXing::ImageFormat::Lum, static_cast<int>(size) / height);
        return ZXing::ReadBarcode(view, hints);
    }

    ZXing::Result ReadStraightened(PIX* gray, PIX* binary) const {
        l_float32 angle = 0;
        l_float32 confidence = 0;
        pixFindSkewSweepAndSearch(binary, &angle, &confidence, 2, 1, 46, 2, 0.1f);
        if (std::abs(angle) <= 1) {
            return {};
        }
        return ReadOnce(Checked(pixRotate(gray, angle * std::numbers::pi_v<float> / 180, L_ROTATE_AREA_MAP,
                                          L_BRING_IN_WHITE, pixGetWidth(gray), pixGetHeight(gray)))
                            .get());
    }

    VObj::COptional<CBarcode> Describe(const ZXing::Result& result) const {
        CBarcode code;
        const VObj::CString text = result.text();
        const auto* const format =
            std::ranges::find(Formats, result.format(), [](const auto& each) { return each.format; });
        VObj::Verify(format != std::end(Formats));
        code.kind = format->kind;
        const VObj::CString identifier = result.symbologyIdentifier();
        if (identifier == "]C1" && params.kinds.Has(TBarcodeKind::UCC128)) {
            code.kind = TBarcodeKind::UCC128;
        } else if (code.kind == TBarcodeKind::Code39 && !params.kinds.Has(TBarcodeKind::Code39)) {
            code.kind = params.kinds.Has(TBarcodeKind::FullAscii) ? TBarcodeKind::FullAscii : TBarcodeKind::Code32;
        }
        code.text = code.kind == TBarcodeKind::Code32 ? VObj::FromUtf8(ReadCode32(text)) : Decode(result);
        // One turned clockwise is read from top to bottom.
        constexpr TBarcodeDirection directions[] = {TBarcodeDirection::LeftToRight, TBarcodeDirection::TopToDown,
                                                    TBarcodeDirection::RightToLeft, TBarcodeDirection::DownToTop};
        const int32_t turned = ((result.orientation() + 405) / 90) % 4;
        code.quarters = (4 - turned) % 4;
        if (const std::size_t blank = text.find(' ');
            blank != VObj::CString::npos && code.kind != TBarcodeKind::Code39) {
            const std::size_t digits = text.size() - blank - 1;
            const bool isOfShop = code.kind == TBarcodeKind::EAN13 || code.kind == TBarcodeKind::EAN8 ||
                                  code.kind == TBarcodeKind::UPCA || code.kind == TBarcodeKind::UPCE;
            code.supplement = isOfShop && digits == 2   ? TBarcodeKind::TwoDigitSupplement
                              : isOfShop && digits == 5 ? TBarcodeKind::FiveDigitSupplement
                                                        : TBarcodeKind::NoSupplement;
        }
        const bool isWanted = !code.text.empty() && params.kinds.Has(code.kind) &&
                              params.directions.Has(directions[static_cast<std::size_t>(turned)]);
        return isWanted ? VObj::COptional<CBarcode>(std::move(code)) : std::nullopt;
    }

    VObj::CUnicodeString Decode(const ZXing::Result& result) const {
        if (params.encodeBinaryDataAsText && result.contentType() == ZXing::ContentType::Binary) {
            constexpr VObj::CUnicodeStringView digits = u"0123456789ABCDEF";
            VObj::CUnicodeString text;
            for (const uint8_t byte : result.bytes()) {
                text += {digits[byte / 16U], digits[byte % 16U]};
            }
            return text;
        }
        if (params.textCodePage != 0) {
            const ZXing::ByteArray& bytes = result.bytes();
            const std::string_view raw(reinterpret_cast<const char*>(bytes.data()), bytes.size());
            if (VObj::COptional<VObj::CUnicodeString> text = VObj::FromCodePage(raw, params.textCodePage)) {
                return std::move(*text);
            }
        }
        return VObj::FromUtf8(result.text());
    }
};

/// Codes are solid when their gaps are closed.
VObj::CArray<VObj::CRect> FindSolidPlaces(PIX* binary, int32_t resolution) {
    constexpr int32_t scale = 4;
    const int32_t join = std::max(3, resolution / 10 / scale) | 1;
    const int32_t least = std::max(resolution / 8 / scale * 2 / 3, 1);
    const CPix small(pixReduceRankBinaryCascade(binary, 1, 1, 0, 0));
    if (small == nullptr) {
        return {};
    }
    const CPix closed = Checked(pixCloseSafeBrick(nullptr, small.get(), join, join));
    VObj::CArray<VObj::CRect> places = FindShapes(FindBricks(closed.get(), least, least).get());
    for (VObj::CRect& place : places) {
        place = Enlarged(place, scale);
    }
    return places;
}

}  // namespace

VObj::CArray<CBarcode> FindBarcodes(const CStraightPage& page, const VObj::CRect& part,
                                    const Barcodes::CBarcodeParameters& params) {
    const CBarcodeReader reader(params);
    const VObj::CRect searched = Common(part, BoundsOf(page.pix.binary.get()));
    VObj::CArray<CBarcode> codes;
    if (!reader.CanReadAny() || searched.IsEmpty()) {
        return codes;
    }
    const int32_t margin = page.resolution / 15;
    for (const VObj::CRect& found : FindSolidPlaces(Cut(page.pix.binary.get(), searched).get(), page.resolution)) {
        const VObj::CRect place = Moved(found, searched.left, searched.top);
        const CPix binary = Cut(page.pix.binary.get(), place);
        const float ink = binary ? GetBlackShare(binary.get()) : 0;
        if (std::min(Width(place), Height(place)) < page.resolution / 8 || ink < 0.2f || ink > 0.75f) {
            continue;
        }
        const CPix gray = Cut(page.pix.gray.get(), Widened(place, margin, margin));
        if (VObj::COptional<CBarcode> code = reader.Read(gray.get(), binary.get())) {
            // A text close beside it was solid, too.
            const auto known =
                std::ranges::find_if(page.codes, [&](const VObj::CRect& each) { return CoversMost(place, each); });
            code->place = Common(known != page.codes.end() ? *known : place, searched);
            codes.push_back(std::move(*code));
        }
    }
    return codes;
}

void SetContent(DocumentProcessing::IBarcodeBlock& block, const CBarcode& code) {
    block.kind = code.kind;
    block.supplement = code.supplement;
    for (const char16_t character : code.text) {
        block.symbols.push_back({character, 0, 0});
    }
}

VObj::CUnicodeString GetText(const DocumentProcessing::IBarcodeBlock& block) {
    VObj::CUnicodeString text;
    std::ranges::transform(block.symbols, std::back_inserter(text), &DocumentProcessing::CBarcodeSymbol::character);
    return text;
}

}  // namespace Recognition
