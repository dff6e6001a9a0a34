#pragma once

#include <Kavari/ErrorText.h>
#include <Kavari/IDocumentPageWarnings.h>

namespace Kavari {

/// Advice about a page, by its number: the resolution is too low, the language may be wrong.
struct CDocumentProcessingTip {
    static constexpr int32_t Empty = -1;

    int32_t kind = Empty;
    /// Fills the place in the text, if it has one.
    VObj::CUnicodeString parameter;
    /// Which variant of the text: 1 for a photo, 2 for typewriting, 4 for a matrix printer, 8 for a screenshot.
    uint32_t flags = 0;

    // A kind that is unknown, or none, is an internal error.

    VObj::CUnicodeString GetMessageText() const;
    int32_t GetLevel() const;
    int32_t GetWarningType() const;

    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CDocumentProcessingTip&, const CDocumentProcessingTip&) = default;
};

/// A warning of a page: a tip, a text, or the remark that the resolution was corrected. Copies of a page's record
/// share it.
class CBatchPageWarning final : public IDocumentPageWarning {
public:
    /// The remark.
    CBatchPageWarning() = default;
    /// An empty text, or tip, is an internal error.
    explicit CBatchPageWarning(VObj::CUnicodeStringView message);
    explicit CBatchPageWarning(CDocumentProcessingTip processingTip);

    int32_t GetType() const override;
    int32_t GetSeverity() const override;
    VObj::CUnicodeString GetText() const override;

    bool IsResolutionCorrected() const noexcept { return kind == EKind::ResolutionCorrected; }
    friend bool operator==(const CBatchPageWarning& a, const CBatchPageWarning& b) noexcept {
        return a.kind == b.kind && a.text == b.text && a.tip == b.tip;
    }

    void Serialize(VObj::CArchive& archive) override;

private:
    /// As stored. There was a 2 once, a message without a text.
    enum class EKind : int32_t { Tip = 0, Message = 1, ResolutionCorrected = 3 };

    EKind kind = EKind::ResolutionCorrected;
    VObj::CUnicodeString text;
    CDocumentProcessingTip tip;
};

/// Lists are equal when they tell users the same.
struct CPageWarnings : VObj::CArray<VObj::CPtr<CBatchPageWarning>> {
    using VObj::CArray<VObj::CPtr<CBatchPageWarning>>::CArray;

    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CPageWarnings& a, const CPageWarnings& b);
};
struct CPageErrors : VObj::CArray<CErrorText> {
    using VObj::CArray<CErrorText>::CArray;

    void Serialize(VObj::CArchive& archive);
    /// By text and kind.
    friend bool operator==(const CPageErrors& a, const CPageErrors& b);
};

/// An empty text adds nothing.
void AddMessageWarning(CPageWarnings& warnings, VObj::CUnicodeStringView text);
void AddProcessingTipWarnings(CPageWarnings& warnings, const VObj::CArray<CDocumentProcessingTip>& tips);

/// A list of errors where it is not part of a page's record.
void SerializeErrorTexts(VObj::CArchive& archive, VObj::CArray<CErrorText>& errors);

/// Names the file that the user added where an error speaks of the document's copy of it.
class CBatchPageErrorTranslator {
public:
    /// Without a copy it changes nothing.
    CBatchPageErrorTranslator(VObj::CUnicodeString copyPath, VObj::CUnicodeString sourcePath)
        : copy(std::move(copyPath)), source(std::move(sourcePath)) {}

    VObj::CUnicodeString TranslateText(VObj::CUnicodeStringView text) const;
    CErrorText Translate(CErrorText error) const;
    /// To be called while an exception is handled: throws it again. An error for users whose text changes becomes
    /// ERR_KV_GENERIC_TEXT_ERROR.
    [[noreturn]] void Rethrow() const;

private:
    VObj::CUnicodeString copy;
    VObj::CUnicodeString source;
};

}  // namespace Kavari
