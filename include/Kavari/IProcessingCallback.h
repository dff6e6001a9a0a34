#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace Kavari {

/// Hosts and components know the numbers; components report others as well.
enum class EMessageKind : uint32_t { Warning = 2, Error = 3 };

/// A problem, as it is reported to hosts and kept with pages.
struct CProcessingMessage {
    /// For users.
    VObj::CUnicodeString text;
    EMessageKind kind{};
    /// What kind of exception it was made from; 0 for none.
    uint32_t errorClass = 0;
    /// An error's identifier or its file.
    VObj::CUnicodeString source;
    int32_t firstNumber = -1;
    int32_t secondNumber = 0;
    int32_t thirdNumber = 1;
    VObj::CTime time = VObj::CTime::GetTickCount();
    /// What the system said.
    VObj::CUnicodeString description;
};
/// An error that the processing of a page left behind.
using CErrorText = CProcessingMessage;

/// The host's view of a piece of work, which calls it on the host's thread. What it throws ends the
/// work.
class IProcessingCallback : public virtual VObj::IObject {
public:
    /// A chance to handle the events of a user interface.
    virtual void ProcessMessages() = 0;
    virtual bool IsCancelled() = 0;
    /// Of the open stage, from 0 to 100.
    virtual void SetProgress(int32_t percent) = 0;
    virtual void ReportMessage(const CProcessingMessage& message) = 0;
    // Enclose a step of the work.
    virtual void BeginStage() = 0;
    virtual void EndStage() = 0;
};

}  // namespace Kavari
