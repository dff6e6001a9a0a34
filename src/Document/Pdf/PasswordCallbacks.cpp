#include "Document/Pdf/PasswordCallbacks.h"

#include "Foundation/ForeignCalls.h"

namespace Kavari {

namespace {

/// What the engine says of a PDF file. Severities 0 and 1 are errors, 2 is a warning, the others are remarks.
CProcessingMessage MakePdfMessage(int32_t severity, VObj::CUnicodeStringView text) {
    constexpr EMessageKind remark{1};
    CProcessingMessage message;
    message.text = text;
    message.kind = severity <= 1 ? EMessageKind::Error : severity == 2 ? EMessageKind::Warning : remark;
    return message;
}

constexpr bool IsHandled(int32_t severity) {
    return severity == 0;
}

}  // namespace

bool CImagePasswordCallback::GetPassword(VObj::CUnicodeString& password, bool isRetry, int32_t attempt) {
    if (!hasGivenUp) {
        hasGivenUp = !callback || !CanRequestPassword() ||
                     !CallForeign([&] { return callback->RequestPassword(fileName, password, isRetry, attempt); });
        lastPassword = hasGivenUp ? VObj::CUnicodeString() : password;
    }
    return !hasGivenUp;
}

bool CImagePasswordCallback::CanRequestPassword() const {
    return !callback || CallForeign([&] { return callback->CanRequestPassword(fileName); });
}

VObj::COptional<VObj::CUnicodeString> CImagePasswordCallback::GetPassword() {
    constexpr int32_t mostAttempts = 2;
    VObj::CUnicodeString password;
    if (pdfAttempts == mostAttempts || !GetPassword(password, pdfAttempts > 0, pdfAttempts)) {
        return std::nullopt;
    }
    ++pdfAttempts;
    return password;
}

bool CImagePasswordCallback::ReportWarning(int32_t severity, VObj::CUnicodeStringView text) {
    if (callback) {
        CallForeign([&] { callback->OnFileError(fileName, MakePdfMessage(severity, text)); });
    }
    return IsHandled(severity);
}

bool COpenPDFPasswordCallback::GetPassword(VObj::CUnicodeString& given, bool isRetry, int32_t attempt) {
    given = password;
    return !isRetry && attempt == 0 && !password.empty();
}

VObj::COptional<VObj::CUnicodeString> COpenPDFPasswordCallback::GetPassword() {
    return std::exchange(isGiven, true) ? std::nullopt : VObj::COptional<VObj::CUnicodeString>(password);
}

bool COpenPDFPasswordCallback::ReportWarning(int32_t severity, VObj::CUnicodeStringView text) {
    if (callback) {
        CallForeign([&] { callback->ReportMessage(translator.Translate(MakePdfMessage(severity, text))); });
    }
    return IsHandled(severity);
}

}  // namespace Kavari
