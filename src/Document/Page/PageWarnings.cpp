#include "Document/Page/PageWarnings.h"
#include "Document/NotBuiltYet.h"

namespace Kavari {

VObj::CUnicodeString CDocumentProcessingTip::GetMessageText() const {
    NotBuiltYet();
}

int32_t CDocumentProcessingTip::GetLevel() const {
    NotBuiltYet();
}

int32_t CDocumentProcessingTip::GetWarningType() const {
    NotBuiltYet();
}

void CDocumentProcessingTip::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

CBatchPageWarning::CBatchPageWarning(VObj::CUnicodeStringView message) {
    NotBuiltYet();
}

CBatchPageWarning::CBatchPageWarning(CDocumentProcessingTip processingTip) {
    NotBuiltYet();
}

int32_t CBatchPageWarning::GetType() const {
    NotBuiltYet();
}

int32_t CBatchPageWarning::GetSeverity() const {
    NotBuiltYet();
}

VObj::CUnicodeString CBatchPageWarning::GetText() const {
    NotBuiltYet();
}

void CBatchPageWarning::Serialize(VObj::CArchive& archive) {
    NotBuiltYet();
}

void AddMessageWarning(CPageWarnings& warnings, VObj::CUnicodeStringView text) {
    NotBuiltYet();
}

void AddProcessingTipWarnings(CPageWarnings& warnings, const VObj::CArray<CDocumentProcessingTip>& tips) {
    NotBuiltYet();
}

bool AreWarningsEqual(const CPageWarnings& a, const CPageWarnings& b) {
    NotBuiltYet();
}

bool AreErrorsEqual(const CPageErrors& a, const CPageErrors& b) {
    NotBuiltYet();
}

void SerializePageWarnings(VObj::CArchive& archive, CPageWarnings& warnings) {
    NotBuiltYet();
}

void SerializePageErrors(VObj::CArchive& archive, CPageErrors& errors) {
    NotBuiltYet();
}

CErrorText MakeErrorText(const std::exception& exception) {
    NotBuiltYet();
}

VObj::CUnicodeString CBatchPageErrorTranslator::TranslateText(VObj::CUnicodeStringView text) const {
    NotBuiltYet();
}

CErrorText CBatchPageErrorTranslator::Translate(CErrorText error) const {
    NotBuiltYet();
}

void CBatchPageErrorTranslator::Rethrow() const {
    NotBuiltYet();
}

}  // namespace Kavari
