#include "Document/Batch/WaitForOthers.h"

#include "Library/EngineTools.h"
#include "Library/KavariOptions.h"

#include <VObj/Errors/MessageHandler.h>

namespace Kavari {

namespace {

bool IsRetryWanted(const CDocumentSettings& settings, const VObj::TMessage<2>& question,
                   VObj::CUnicodeStringView path) {
    if (settings.flags.Has(TDocumentSettingsFlag::NoUserInteraction)) {
        return settings.flags.Has(TDocumentSettingsFlag::RetryWhenBusy);
    }
    const VObj::CUnicodeString text = question.SubstParam(path, GetKavariOptions()->GetProgramName());
    return VObj::ShowMessage(text, VObj::EButtons::RetryCancel) == VObj::EAnswer::Retry;
}

}  // namespace

bool WaitForOthers(const CDocumentSettings& settings, int32_t milliseconds, const VObj::TMessage<2>& question,
                   VObj::CUnicodeStringView path, const std::function<bool()>& tryOnce) {
    // Others hold a document for less than a millisecond, again and again. Longer pauses would let them pass by.
    constexpr int32_t longestPause = 16;
    do {
        CEngineSharedFileCallback callback;
        VeskTools::CWaitTimeSource waiting(milliseconds, 1, longestPause, &callback);
        while (!waiting.IsTimedOut()) {
            if (tryOnce()) {
                return true;
            }
            if (!waiting.Wait()) {
                return false;
            }
        }
    } while (IsRetryWanted(settings, question, path));
    return false;
}

}  // namespace Kavari
