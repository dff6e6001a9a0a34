#include "Pdf/ContentState.h"

#include "Pdf/NumberedGlyphs.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace PdfService {

void COperands::Add(const QPDFTokenizer::Token& token) {
    const std::string& value = token.getValue();
    switch (token.getType()) {
        case QPDFTokenizer::tt_integer:
        case QPDFTokenizer::tt_real: {
            double number = 0;
            const char* const start = value.data() + (value[0] == '+' ? 1 : 0);
            std::from_chars(start, value.data() + value.size(), number);
            sum += number;
            if (constexpr std::size_t enough = 16; numbers.size() < enough) {
                numbers.push_back(number);
            }
            break;
        }
        case QPDFTokenizer::tt_name:
            isLayer |= value == "/OC";
            name = value;
            break;
        case QPDFTokenizer::tt_string:
            text += value;
            actualText = name == "/ActualText" ? value : actualText;
            break;
        default:
            break;
    }
}

bool IsOneOf(const std::string& value, std::initializer_list<const char*> names) {
    return std::ranges::any_of(names, [&](const char* one) { return value == one; });
}

QPDFObjectHandle FindResource(QPDFObjectHandle resources, const char* type, const std::string& name) {
    QPDFObjectHandle group = resources.isDictionary() ? resources.getKey(type) : QPDFObjectHandle::newNull();
    return group.isDictionary() && !name.empty() ? group.getKey(name) : QPDFObjectHandle::newNull();
}

int32_t CountColors(QPDFObjectHandle colorSpace) {
    if (colorSpace.isArray() && colorSpace.getArrayNItems() == 2 &&
        colorSpace.getArrayItem(0).isNameAndEquals("/ICCBased") && colorSpace.getArrayItem(1).isStream()) {
        QPDFObjectHandle count = colorSpace.getArrayItem(1).getDict().getKey("/N");
        return count.isInteger() && (count.getIntValue() == 1 || count.getIntValue() == 3)
                   ? static_cast<int32_t>(count.getIntValue())
                   : 0;
    }
    return colorSpace.isNameAndEquals("/DeviceGray") ? 1 : colorSpace.isNameAndEquals("/DeviceRGB") ? 3 : 0;
}

bool HidesGround(QPDFObjectHandle state) {
    if (!state.isDictionary()) {
        return true;
    }
    const auto isOne = [&](const char* key) {
        return !state.getKey(key).isNumber() || state.getKey(key).getNumericValue() >= 1;
    };
    QPDFObjectHandle blending = state.getKey("/BM");
    return isOne("/ca") && isOne("/CA") && !state.getKey("/SMask").isDictionary() &&
           (blending.isNull() || blending.isNameAndEquals("/Normal"));
}

std::optional<double> GetLineWidth(QPDFObjectHandle state) {
    QPDFObjectHandle width = state.isDictionary() ? state.getKey("/LW") : QPDFObjectHandle::newNull();
    return width.isNumber() ? std::optional(width.getNumericValue()) : std::nullopt;
}

/// Whether the codes of a font's text lead to characters. Otherwise they are numbers of glyphs.
static bool IsReadable(QPDFObjectHandle font) {
    if (!font.isDictionary() || font.hasKey("/ToUnicode")) {
        return true;
    }
    if (!font.getKey("/Subtype").isNameAndEquals("/Type0")) {
        return !font.getKey("/Subtype").isNameAndEquals("/Type3") || HasNumberedGlyphs(font);
    }
    QPDFObjectHandle parts = font.getKey("/DescendantFonts");
    QPDFObjectHandle part = parts.isArray() && parts.getArrayNItems() > 0 ? parts.getArrayItem(0) : parts;
    QPDFObjectHandle system = part.isDictionary() ? part.getKey("/CIDSystemInfo") : part;
    QPDFObjectHandle ordering = system.isDictionary() ? system.getKey("/Ordering") : system;
    return ordering.isString() && ordering.getStringValue() != "Identity";
}

static bool IsOfKind(QPDFObjectHandle font, const char* kind) {
    return font.isDictionary() && font.getKey("/Subtype").isNameAndEquals(kind);
}

/// Nothing for all fonts but those whose letters are drawings.
static CTextLook DescribeDrawn(QPDFObjectHandle font, double size) {
    if (!IsOfKind(font, "/Type3")) {
        return {};
    }
    QPDFObjectHandle facts = font.getKey("/FontDescriptor");
    if (!facts.isDictionary() || !facts.getKey("/FontName").isName()) {
        return FindNumberedLook(font);
    }
    constexpr double semiBold = 600;
    constexpr int64_t italic = 64;
    QPDFObjectHandle weight = facts.getKey("/FontWeight");
    QPDFObjectHandle flags = facts.getKey("/Flags");
    return {facts.getKey("/FontName").getName().substr(1), size,
            weight.isNumber() && weight.getNumericValue() >= semiBold,
            flags.isInteger() && (flags.getIntValue() & italic) != 0};
}

/// Some programs take small capitals from the font of the other letters: only the names of its glyphs, as "a.sc", tell
/// them. A font that has ordinary small letters, too, shows both.
static bool HasSmallCapitals(QPDFObjectHandle font) {
    constexpr int mostGlyphs = 512;  // with the numbers of their codes
    QPDFObjectHandle encoding = font.isDictionary() ? font.getKey("/Encoding") : QPDFObjectHandle::newNull();
    QPDFObjectHandle glyphs = encoding.isDictionary() ? encoding.getKey("/Differences") : QPDFObjectHandle::newNull();
    bool hasCapitals = false;
    for (int i = 0; glyphs.isArray() && i < std::min(glyphs.getArrayNItems(), mostGlyphs); ++i) {
        const std::string name = glyphs.getArrayItem(i).isName() ? glyphs.getArrayItem(i).getName() : std::string();
        if (name.size() == 2 && name[1] >= 'a' && name[1] <= 'z') {
            return false;
        }
        hasCapitals |= name.ends_with(".sc") || name.ends_with(".smcp");
    }
    return hasCapitals;
}

void ChangeFont(CPaintState& state, QPDFObjectHandle font, double size) {
    state.isReadable = IsReadable(font);
    state.look = DescribeDrawn(font, size);
    state.look.hasSmallCapitals |= HasSmallCapitals(font);
    state.fontSize = size;
    state.isFontDrawn = IsOfKind(font, "/Type3");
    state.bytesOfLetter = IsOfKind(font, "/Type0") ? 2 : 1;
}

double MeasureLetters(const CPaintState& state, const std::string& text) {
    constexpr double usual = 500;
    const auto length = static_cast<std::size_t>(state.bytesOfLetter);
    if (state.codeWidths == nullptr) {
        return state.fontSize * usual * static_cast<double>(text.size() / length) / 1000;
    }
    double width = 0;
    for (std::size_t i = 0; i + length <= text.size(); i += length) {
        int64_t code = 0;
        for (const char byte : std::string_view(text).substr(i, length)) {
            code = code << 8 | static_cast<unsigned char>(byte);
        }
        const auto known = state.codeWidths->find(code);
        width += known != state.codeWidths->end() ? known->second : usual;
    }
    return state.fontSize * width / 1000;
}

static bool AreAll(const COperands& operands, double value) {
    constexpr double difference = 0.005;
    return !operands.numbers.empty() &&
           std::ranges::all_of(operands.numbers, [&](double number) { return std::abs(number - value) <= difference; });
}

/// Whether the first three parts of a colour are equal.
static bool IsGrey(const COperands& operands) {
    constexpr double difference = 0.02;
    return std::abs(operands[1] - operands[0]) <= difference && std::abs(operands[2] - operands[0]) <= difference;
}

/// The same as `CountColors` for what is painted, whose exact shade doesn't matter.
static int32_t CountPaintedColors(QPDFObjectHandle resources, const std::string& name) {
    QPDFObjectHandle space = FindResource(resources, "/ColorSpace", name);
    if (space.isArray() && space.getArrayNItems() > 0 && space.getArrayItem(0).isName()) {
        const std::string kind = space.getArrayItem(0).getName();
        return kind == "/CalGray" ? 1 : kind == "/CalRGB" ? 3 : CountColors(space);
    }
    return CountColors(space.isNull() ? QPDFObjectHandle::newName(name) : space);
}

bool ChangeColor(CPaintState& state, QPDFObjectHandle resources, const std::string& name, const COperands& operands) {
    const bool isOfAreas = name[0] >= 'a';
    bool& isWhite = isOfAreas ? state.isAreaWhite : state.isLineWhite;
    int32_t& colors = isOfAreas ? state.areaColors : state.lineColors;
    bool hasPattern = false;
    if (name == "cs" || name == "CS") {
        colors = CountPaintedColors(resources, operands.name);
        state.isBlack = state.isInColors = isWhite = false;
    } else if (IsOneOf(name, {"sc", "SC", "scn", "SCN"})) {
        // Three equal parts are grey in nearly all spaces; what a pattern looks like isn't known.
        state.isBlack = false;
        state.isInColors = colors != 1 && !(operands.numbers.size() == 3 && IsGrey(operands));
        isWhite = colors != 0 && AreAll(operands, 1);  // in inks that would be the darkest
        hasPattern = !operands.name.empty();
    } else if (name == "g" || name == "G") {
        colors = 1;
        state.isBlack = operands[0] == 0;
        state.isInColors = false;
        isWhite = AreAll(operands, 1);
    } else if (name == "rg" || name == "RG") {
        colors = 3;
        state.isBlack = operands[0] == 0 && operands[1] == 0 && operands[2] == 0;
        state.isInColors = !IsGrey(operands);
        isWhite = AreAll(operands, 1);
    } else if (name == "k" || name == "K") {
        colors = 0;
        state.isBlack = operands[3] == 1;
        state.isInColors = !state.isBlack && !IsGrey(operands);
        isWhite = AreAll(operands, 0);
    } else {
        return false;
    }
    state.hasAreaPattern = isOfAreas ? hasPattern : state.hasAreaPattern;
    return true;
}

}  // namespace PdfService
