#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

namespace Kavari {

/// Hosts and components know the numbers; components report others as well.
enum class EMessageKind : uint32_t { Warning = 2, Error = 3 };

/// The kind of exception that a message was made from.
enum class TProcessingMessageSource : int32_t {
    None = 0,
    InternalError = 1,
    /// One with a code.
    CodedInternalError = 2,
    ComError = 3,
    UserBreak = 4,
    OutOfMemory = 5,
    CheckError = 6,
    FileError = 7,
};

/// A problem, as it is reported to hosts and kept with pages.
struct CProcessingMessage {
    /// For users.
    VObj::CUnicodeString text;
    EMessageKind kind = EMessageKind::Error;
    TProcessingMessageSource source = TProcessingMessageSource::None;
    /// Of a file error; of an internal error the source file, with its line.
    VObj::CUnicodeString fileName;
    int32_t line = -1;
    /// The result of a component call, or why a file operation failed.
    int32_t code = 0;
    /// The system's own for a file error.
    int32_t secondCode = 1;
    VObj::CTime time = VObj::CTime::GetTickCount();
    /// The id of an error for users, "ERR_BAD_ARCHIVE" say.
    VObj::CUnicodeString errorId;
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
