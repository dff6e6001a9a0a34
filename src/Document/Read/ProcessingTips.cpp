#include "Document/Read/ProcessingTips.h"

namespace Kavari {

namespace {

using DocumentProcessing::ETip;

/// Variants of a tip's text (PageWarnings.h).
enum ETipVariant : uint32_t { UsualTip = 0, PhotoTip = 1, TypewriterTip = 2, MatrixTip = 4, ScreenshotTip = 8 };

CDocumentProcessingTip MakeTip(ETip tip, ETipVariant variant = UsualTip) {
    return {.kind = static_cast<int32_t>(tip), .parameter = {}, .flags = variant};
}

CDocumentProcessingTip MakeTip(ETip tip, VObj::CUnicodeStringView text) {
    return {.kind = static_cast<int32_t>(tip), .parameter = VObj::CUnicodeString(text), .flags = UsualTip};
}

/// Tips that say nearly the same: after one of them the others are not shown.
uint32_t GetTipGroup(ETip tip) {
    const auto bits = [](auto... tips) { return ((1u << static_cast<int32_t>(tips)) | ...); };
    switch (tip) {
        case ETip::ResolutionTooLow:
        case ETip::ResolutionTooHigh:
        case ETip::ResolutionLowForTinyText:
        case ETip::ResolutionSuspicious:
            return bits(ETip::ResolutionTooLow, ETip::ResolutionTooHigh, ETip::ResolutionLowForTinyText,
                        ETip::ResolutionSuspicious);
        case ETip::TooDark:
        case ETip::TooLight:
            return bits(ETip::TooDark, ETip::TooLight);
        case ETip::ImageInverted:
        case ETip::BlockInverted:
            return bits(ETip::ImageInverted, ETip::BlockInverted);
        default:
            return bits(tip);
    }
}

}  // namespace

VObj::COptional<CDocumentProcessingTip> CDocumentProcessingTipsHandler::Translate(
    ETip tip, VObj::CUnicodeStringView text, const DocumentProcessing::IBlock* block) {
    const auto number = static_cast<int32_t>(tip);
    VObj::Verify(number >= 0 && number <= static_cast<int32_t>(ETip::FastDetectionNotSupported));
    if ((reported & (1u << number)) != 0) {
        return {};
    }
    reported |= GetTipGroup(tip);
    const auto* const textBlock = dynamic_cast<const DocumentProcessing::ITextBlock*>(block);
    switch (tip) {
        case ETip::ResolutionTooLow:
        case ETip::ResolutionTooHigh:
        case ETip::ResolutionLowForTinyText:
        case ETip::ResolutionSuspicious:
            return TranslateResolution(tip, text);
        case ETip::TooDark:
        case ETip::TooLight:
            return TranslateBrightness(tip);
        case ETip::ImageInverted:
        case ETip::BlockInverted: {
            // Nothing new for whoever has said so of the block.
            const bool isKnown = textBlock == nullptr || textBlock->graphic.flag ||
                                 (tip == ETip::ImageInverted && textBlock->graphic.inversion == 1);
            return isKnown ? CTip() : MakeTip(tip);
        }
        case ETip::WrongTextType:
            return TranslateTextType(textBlock);
        case ETip::TooManyBaseLanguages:
        case ETip::TooManyBaseLanguagesForDetection: {
            constexpr std::size_t worthMentioning = 4;
            const std::size_t count = ParamsOf(textBlock).languages.size();
            return count < worthMentioning ? CTip() : MakeTip(tip, VObj::UnicodeStr(count));
        }
        default:
            return MakeTip(tip, text);
    }
}

/// What a file says of its resolution counts only for scans. PDF and DjVu pages were made elsewhere, and nobody can
/// scan them anew.
CDocumentProcessingTipsHandler::CTip CDocumentProcessingTipsHandler::TranslateResolution(
    ETip tip, VObj::CUnicodeStringView text) const {
    const bool isMadeElsewhere = format == TSourceFileFormat::Pdf || format == TSourceFileFormat::DjVuBlackAndWhite ||
                                 format == TSourceFileFormat::DjVuGray || format == TSourceFileFormat::DjVuColor;
    if (isMadeElsewhere && tip != ETip::ResolutionSuspicious) {
        return {};
    }
    switch (form) {
        case TImageContentForm::ScreenShot:
            return MakeTip(tip, ScreenshotTip);
        case TImageContentForm::Photo:
            return tip == ETip::ResolutionLowForTinyText ? CTip(MakeTip(tip, PhotoTip)) : CTip();
        default:
            return tip == ETip::ResolutionLowForTinyText ? MakeTip(tip) : MakeTip(tip, text);
    }
}

CDocumentProcessingTipsHandler::CTip CDocumentProcessingTipsHandler::TranslateBrightness(ETip tip) const {
    if (format == TSourceFileFormat::Pdf) {
        return {};
    }
    if (form == TImageContentForm::ScreenShot) {
        return MakeTip(tip, ScreenshotTip);
    }
    return isUnchanged ? CTip(MakeTip(tip)) : CTip();
}

/// Only where somebody has chosen a type.
CDocumentProcessingTipsHandler::CTip CDocumentProcessingTipsHandler::TranslateTextType(
    const DocumentProcessing::ITextBlock* block) const {
    const auto& type = ParamsOf(block).forcedTextType;
    if (!type) {
        return {};
    }
    return MakeTip(ETip::WrongTextType, *type == Recognizer::TRecognizerTextType::Typewriter ? TypewriterTip
                                        : *type == Recognizer::TRecognizerTextType::Matrix   ? MatrixTip
                                                                                             : UsualTip);
}

const Recognizer::CRecognizerParams& CDocumentProcessingTipsHandler::ParamsOf(
    const DocumentProcessing::ITextBlock* block) const {
    return block != nullptr ? block->recognizerParams : params;
}

}  // namespace Kavari
