#pragma once

#include <VObj/Errors/Messages.h>

#include <exception>
#include <source_location>

/// The exceptions of the engine. They are thrown by value and caught by reference; only they may
/// cross a module's border.
///
/// A caught exception is handled in one of four ways: swallowed (`Swallow`), reported as a warning
/// (`WarnAndContinue`, the rule in destructors and scope ends), recorded on the page or task that
/// failed, or rethrown after the partial change was rolled back (`CRollback`).
namespace VObj {

class VOBJ_API CException : public std::exception {
public:
    const CUnicodeString& MessageText() const noexcept { return text; }
    const char* what() const noexcept override { return utf8.c_str(); }

protected:
    explicit CException(CUnicodeString messageText) : text(std::move(messageText)), utf8(ToUtf8(text)) {}

private:
    CUnicodeString text;
    CString utf8;
};

/// An error meant for users.
class VOBJ_API CCheckException : public CException {
public:
    CCheckException(const CError& raisedError, CUnicodeString first, CUnicodeString second, CUnicodeString third);

    const CError& Error() const noexcept { return *error; }
    bool Is(const CError& other) const noexcept { return error == &other; }
    const std::array<CUnicodeString, 3>& Parameters() const noexcept { return parameters; }

private:
    const CError* error;
    std::array<CUnicodeString, 3> parameters;
};

/// A broken call: a fault of the program, never of its input.
class VOBJ_API CInternalError : public CException {
public:
    /// The message ends with the fault, a sentence, if there is one.
    explicit CInternalError(std::source_location brokenAt, CUnicodeStringView fault = {});

    const std::source_location& Where() const noexcept { return where; }

private:
    std::source_location where;
};

/// Why a file operation failed. Hosts and stored reports know the numbers.
enum class EFileCause : int32_t {
    Generic = 1,
    FileNotFound = 2,
    PathNotFound = 3,
    TooManyOpenFiles = 4,
    AccessDenied = 5,
    BadSeek = 9,
    DeviceFailure = 10,
    SharingViolation = 11,
    LockViolation = 12,
    DiskFull = 13,
    EndOfFile = 14,
};

/// The system error codes that travel in `CFileException::OsError`.
namespace OsError {
constexpr int32_t FileNotFound = 2;
constexpr int32_t PathNotFound = 3;
constexpr int32_t AccessDenied = 5;
constexpr int32_t SharingViolation = 32;
constexpr int32_t FileExists = 80;
constexpr int32_t UserMappedFile = 1224;
}  // namespace OsError

class VOBJ_API CFileException : public CException {
public:
    CFileException(EFileCause failureCause, int32_t systemError, CUnicodeString path);
    /// The failure that errno describes.
    static CFileException FromErrno(int errorNumber, CUnicodeStringView path);

    EFileCause Cause() const noexcept { return cause; }
    int32_t OsError() const noexcept { return osError; }
    const CUnicodeString& FileName() const noexcept { return fileName; }

private:
    EFileCause cause;
    int32_t osError;
    CUnicodeString fileName;
};

class VOBJ_API CMemoryException : public CException {
public:
    CMemoryException();
};

/// A failed component call with its result code.
class VOBJ_API CCOMException : public CException {
public:
    explicit CCOMException(int32_t failureCode);

    int32_t ResultCode() const noexcept { return resultCode; }

private:
    int32_t resultCode;
};

/// The user's own wish to stop; carries no message.
class VOBJ_API CUserException : public CException {
public:
    CUserException();
};

[[noreturn]] VOBJ_API void GenerateInternalError(std::source_location where = std::source_location::current(),
                                                 CUnicodeStringView fault = {});
[[noreturn]] VOBJ_API void ThrowUserException();

/// Raises an internal error at the caller's place unless the condition holds.
inline void Verify(bool condition, std::source_location where = std::source_location::current()) {
    if (!condition) {
        GenerateInternalError(where);
    }
}

/// The same for a rule that hosts often break. They read what was wrong, as in "The document isn't open.": the place
/// alone tells them nothing.
inline void Verify(bool condition, const char16_t* fault,
                   std::source_location where = std::source_location::current()) {
    if (!condition) {
        GenerateInternalError(where, fault);
    }
}

/// Raises an error with the texts for its places.
template <int Places, std::convertible_to<CUnicodeStringView>... Texts>
requires(sizeof...(Texts) == Places && Places <= 3)
    [[noreturn]] void GenerateCheck(const TError<Places>& error, const Texts&... texts) {
    std::array<CUnicodeString, 3> all;
    [[maybe_unused]] std::size_t next = 0;
    ((all[next++] = CUnicodeStringView(texts)), ...);
    throw CCheckException(error, std::move(all[0]), std::move(all[1]), std::move(all[2]));
}

/// Reports an exception that does not stop the work; never throws.
VOBJ_API void Warning(const std::exception& exception) noexcept;
/// Reports the exception that is being handled, whatever its kind.
VOBJ_API void WarnOfCaught() noexcept;
/// A line for whoever looks for a fault; never throws.
VOBJ_API void Trace(CUnicodeStringView text) noexcept;

/// Runs a step whose failure is reported and must not escape; answers whether it succeeded.
template <class Step>
bool WarnAndContinue(Step&& step) noexcept {
    try {
        std::forward<Step>(step)();
        return true;
    } catch (...) {
        WarnOfCaught();
    }
    return false;
}

/// Runs a step whose failure of the expected kind is of no interest; answers whether it succeeded.
template <class Expected, class Step>
bool Swallow(Step&& step) {
    try {
        std::forward<Step>(step)();
        return true;
    } catch (const Expected&) {
        return false;
    }
}

/// Undoes a partial change when its scope ends before `Commit`.
template <class Undo>
class CRollback {
public:
    explicit CRollback(Undo undoChange) : undo(std::move(undoChange)) {}
    CRollback(const CRollback&) = delete;
    CRollback& operator=(const CRollback&) = delete;
    ~CRollback() {
        if (!committed) {
            WarnAndContinue(undo);
        }
    }

    void Commit() noexcept { committed = true; }

private:
    Undo undo;
    bool committed = false;
};

}  // namespace VObj
