/// The stored forms:
///
///     tip        kind            small value, -1 for none
///                parameter       string
///                flags           uint32
///
///     warning    kind            small value: 0 tip, 1 message, 2 message without a text, never written, 3 corrected
///                                resolution
///                tip             or
///                message         UTF-8 string
///
///     warnings   version 0, count as int32, each warning
///     errors     version 0, count as int32, each error
///
/// engine/ErrorText.cpp has the form of an error.

#include "Document/Records/PageWarnings.h"

#include "Foundation/Messages.h"
#include "Foundation/Serialization/ArchiveTools.h"

#include <algorithm>

namespace Kavari {

using VObj::Verify;

namespace {

constexpr int32_t Hint = 1;
constexpr int32_t Advice = 2;

enum EVariant : uint32_t { Usual = 0, Photo = 1, Typewriter = 2, Matrix = 4, Screenshot = 8 };

struct CTipText {
    int32_t kind;
    EVariant variant;
    const VObj::CMessage& text;
    int32_t level;
    int32_t warningType;
};

/// Ordered by kind; the usual text comes after the variants.
constexpr CTipText tipTexts[] = {
    {0, Usual, MSG_KV_TIP_NO_RECOGNIZABLE_BLOCKS_FOUND, Hint, 1},
    {1, Screenshot, MSG_KV_TIP_RESOLUTION_IS_TOO_LOW_SCREENSHOT, Advice, 1},
    {1, Usual, MSG_KV_TIP_RESOLUTION_IS_TOO_LOW, Advice, 3},
    {2, Screenshot, MSG_KV_TIP_RESOLUTION_IS_TOO_HIGH_SCREENSHOT, Advice, 1},
    {2, Usual, MSG_KV_TIP_RESOLUTION_IS_TOO_HIGH, Advice, 3},
    {3, Photo, MSG_KV_TIP_RESOLUTION_IS_LOW_FOR_TINY_TEXT_PHOTO, Advice, 3},
    {3, Screenshot, MSG_KV_TIP_RESOLUTION_IS_LOW_FOR_TINY_TEXT_SCREENSHOT, Advice, 1},
    {3, Usual, MSG_KV_TIP_RESOLUTION_IS_LOW_FOR_TINY_TEXT_SCANNED, Advice, 3},
    {4, Screenshot, MSG_KV_TIP_BRIGHTNESS_IS_TOO_LOW_SCREENSHOT, Advice, 10},
    {4, Usual, MSG_KV_TIP_BRIGHTNESS_IS_TOO_LOW, Advice, 10},
    {5, Screenshot, MSG_KV_TIP_BRIGHTNESS_IS_TOO_HIGH_SCREENSHOT, Advice, 10},
    {5, Usual, MSG_KV_TIP_BRIGHTNESS_IS_TOO_HIGH, Advice, 10},
    {6, Usual, MSG_KV_TIP_PROBABLY_IMAGE_IS_INVERTED, Advice, 4},
    {7, Usual, MSG_KV_TIP_PROBABLY_IMAGE_IS_INVERTED, Advice, 4},
    {8, Matrix, MSG_KV_TIP_PROBABLY_TEXT_TYPE_IS_INCORRECT_MATRIX, Advice, 11},
    {8, Typewriter, MSG_KV_TIP_PROBABLY_TEXT_TYPE_IS_INCORRECT_TYPEWRITER, Advice, 11},
    {8, Usual, MSG_KV_TIP_PROBABLY_TEXT_TYPE_IS_INCORRECT, Advice, 11},
    {9, Usual, MSG_KV_TIP_PROBABLY_LANGUAGE_IS_INCORRECT, Advice, 2},
    {10, Usual, MSG_KV_TIP_TOO_MANY_BASE_LANGUAGES, Advice, 2},
    {11, Usual, MSG_KV_TIP_TOO_MANY_BASE_LANGUAGES_FOR_DETECTION, Advice, 2},
    {12, Usual, MSG_KV_TIP_TOO_MANY_LANGUAGES_DETECTED, Advice, 2},
    {13, Usual, MSG_KV_TIP_LANGUAGE_DETECTION_UNCERTAIN, Advice, 2},
    {14, Usual, MSG_KV_TIP_USER_PATTERN_IS_NOT_TRAINED, Advice, 5},
    {15, Usual, MSG_KV_TIP_USER_PATTERN_IS_TRAINED_FOR_DIFFERENT_RESOLUTION, Advice, 6},
    {16, Usual, MSG_KV_TIP_ERROR_WHEN_USING_DOCUMENT_AUX_DATA, Advice, 1},
    {17, Usual, MSG_KV_TIP_SKEWED_LAYOUT_DETECTED_BUT_CANT_BE_CORRECTLY_CREATED, Advice, 7},
    {18, Usual, MSG_KV_SYNTHESIS_TIP_ALL_SELECTED_FONTS_HAVE_MISSING_SYMBOLS, Advice, 12},
    {19, Usual, MSG_KV_TIP_RESOLUTION_IS_SUSPICIOUS, Advice, 8},
    {20, Usual, MSG_KV_TIP_DOCUMENT_IS_HUGE, Advice, 1},
    {21, Usual, MSG_KV_TIP_CANNOT_ANALYZE_TABLE, Advice, 1},
    {22, Usual, MSG_KV_TIP_NO_TABLES_OR_PICTURES_FOR_CAPTION, Hint, 1},
    {23, Usual, MSG_KV_TIP_FAST_DETECTION_NOT_SUPPORTED, Hint, 1},
};
constexpr int32_t LastTipKind = std::end(tipTexts)[-1].kind;

const CTipText& FindText(const CDocumentProcessingTip& tip) {
    const auto found = std::ranges::find_if(tipTexts, [&](const CTipText& text) {
        return text.kind == tip.kind && (tip.flags & text.variant) == text.variant;
    });
    Verify(found != std::end(tipTexts));
    return *found;
}

}  // namespace

VObj::CUnicodeString CDocumentProcessingTip::GetMessageText() const {
    return VObj::SubstParam(FindText(*this).text.UnicodeStr(), {&parameter, 1});
}

int32_t CDocumentProcessingTip::GetLevel() const {
    return FindText(*this).level;
}

int32_t CDocumentProcessingTip::GetWarningType() const {
    return FindText(*this).warningType;
}

void CDocumentProcessingTip::Serialize(VObj::CArchive& archive) {
    archive.SerializeSmallValue(kind);
    archive.Check(kind >= Empty && kind <= LastTipKind);
    archive.Serialize(parameter, flags);
}

CBatchPageWarning::CBatchPageWarning(VObj::CUnicodeStringView message) : kind(EKind::Message), text(message) {
    Verify(!message.empty());
}

CBatchPageWarning::CBatchPageWarning(CDocumentProcessingTip processingTip)
    : kind(EKind::Tip), tip(std::move(processingTip)) {
    Verify(tip.kind != CDocumentProcessingTip::Empty);
}

int32_t CBatchPageWarning::GetType() const {
    constexpr int32_t message = 0;
    constexpr int32_t resolutionCorrected = 8;
    return kind == EKind::Tip ? tip.GetWarningType() : kind == EKind::Message ? message : resolutionCorrected;
}

int32_t CBatchPageWarning::GetSeverity() const {
    return kind == EKind::Tip ? tip.GetLevel() : Advice;
}

VObj::CUnicodeString CBatchPageWarning::GetText() const {
    return kind == EKind::Tip       ? tip.GetMessageText()
           : kind == EKind::Message ? text
                                    : MSG_KV_RESOLUTION_WAS_CORRECTED.UnicodeStr();
}

void CBatchPageWarning::Serialize(VObj::CArchive& archive) {
    constexpr auto messageWithoutText = static_cast<EKind>(2);
    auto storedKind = static_cast<int32_t>(kind);
    archive.SerializeSmallValue(storedKind);
    kind = static_cast<EKind>(storedKind);
    if (kind == EKind::Tip) {
        archive.Serialize(tip);
        archive.Check(tip.kind != CDocumentProcessingTip::Empty);
    } else if (kind == EKind::Message) {
        SerializeUtf8String(archive, text);
    } else if (kind == messageWithoutText) {
        kind = EKind::Message;
        text.clear();
    } else {
        archive.Check(kind == EKind::ResolutionCorrected);
    }
}

void AddMessageWarning(CPageWarnings& warnings, VObj::CUnicodeStringView text) {
    if (!text.empty()) {
        warnings.push_back(VObj::Make<CBatchPageWarning>(text));
    }
}

void AddProcessingTipWarnings(CPageWarnings& warnings, const VObj::CArray<CDocumentProcessingTip>& tips) {
    for (const CDocumentProcessingTip& tip : tips) {
        warnings.push_back(VObj::Make<CBatchPageWarning>(tip));
    }
}

void CPageWarnings::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    const std::size_t count = archive.SerializeCount(size());
    if (archive.IsLoading()) {
        clear();
    }
    for (std::size_t i = 0; i < count; ++i) {
        if (archive.IsLoading()) {
            push_back(VObj::Make<CBatchPageWarning>());
        }
        at(i)->Serialize(archive);
    }
}

bool operator==(const CPageWarnings& a, const CPageWarnings& b) {
    return std::ranges::equal(a, b, [](const auto& x, const auto& y) { return x == y || *x == *y; });
}

void SerializeErrorTexts(VObj::CArchive& archive, VObj::CArray<CErrorText>& errors) {
    constexpr std::size_t leastSize = 14;
    const std::size_t count = archive.SerializeCount(errors.size(), leastSize);
    if (archive.IsLoading()) {
        errors.assign(count, {});
    }
    for (CErrorText& error : errors) {
        SerializeErrorText(archive, error);
    }
}

void CPageErrors::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    SerializeErrorTexts(archive, *this);
}

bool operator==(const CPageErrors& a, const CPageErrors& b) {
    return std::ranges::equal(
        a, b, [](const CErrorText& x, const CErrorText& y) { return x.text == y.text && x.kind == y.kind; });
}

VObj::CUnicodeString CBatchPageErrorTranslator::TranslateText(VObj::CUnicodeStringView text) const {
    VObj::CUnicodeString translated;
    while (!copy.empty() && text.size() >= copy.size()) {
        if (VObj::EqualsNoCase(text.substr(0, copy.size()), copy)) {
            translated += source;
            text.remove_prefix(copy.size());
        } else {
            translated += text.front();
            text.remove_prefix(1);
        }
    }
    return translated.append(text);
}

CErrorText CBatchPageErrorTranslator::Translate(CErrorText error) const {
    error.text = TranslateText(error.text);
    return error;
}

void CBatchPageErrorTranslator::Rethrow() const {
    try {
        throw;
    } catch (const VObj::CCheckException& exception) {
        const VObj::CUnicodeString translated = TranslateText(exception.MessageText());
        if (translated != exception.MessageText()) {
            VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR, translated);
        }
        throw;
    }
}

}  // namespace Kavari
