#pragma once

#include <Kavari/IProcessingCallback.h>

#include <VObj/Errors/Messages.h>

/// What users are told of worker processes.
namespace Kavari {

// %0 is why.
inline constexpr VObj::TError<1> ERR_WORKER_NOT_STARTED{u"ERR_WORKER_NOT_STARTED",
                                                        u"No background process can be started: %0"};
inline constexpr VObj::TError<0> ERR_WORKER_SILENT{
    u"ERR_WORKER_SILENT", u"The background process was stopped, because it gave no sign of life."};
inline constexpr VObj::TError<0> ERR_WORKER_KILLED{u"ERR_WORKER_KILLED",
                                                   u"The background process was killed, perhaps for want of memory."};
// %0 is the number of the signal.
inline constexpr VObj::TError<1> ERR_WORKER_CRASHED{u"ERR_WORKER_CRASHED",
                                                    u"The background process crashed with the signal %0."};
inline constexpr VObj::TError<0> ERR_WORKER_ENDED{u"ERR_WORKER_ENDED", u"The background process ended too early."};
inline constexpr VObj::TError<0> ERR_WORKERS_STOPPED{u"ERR_WORKERS_STOPPED", u"The background processes were stopped."};
inline constexpr VObj::TError<0> ERR_WORKER_NOT_AWAITED{u"ERR_WORKER_NOT_AWAITED",
                                                        u"The background process did not start in time."};

template <int Places, std::convertible_to<VObj::CUnicodeStringView>... Texts>
CProcessingMessage MakeMessage(const VObj::TError<Places>& error, const Texts&... texts) {
    CProcessingMessage message;
    message.text = error.SubstParam(texts...);
    message.source = TProcessingMessageSource::CheckError;
    message.errorId = error.Id();
    return message;
}

}  // namespace Kavari
