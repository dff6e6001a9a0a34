#include <VObj/Errors/Exceptions.h>

#include <cerrno>
#include <cstring>

namespace VObj {

constinit const TError<1> ERR_BAD_ARCHIVE{u"ERR_BAD_ARCHIVE", u"The data in \"%0\" is damaged."};
constinit const TError<1> ERR_BAD_ARCHIVE_VERSION{u"ERR_BAD_ARCHIVE_VERSION",
                                                  u"The data in \"%0\" was written by a newer version."};
constinit const TError<0> ERR_NO_GDI_RESOURCE{u"ERR_NO_GDI_RESOURCE", u"The image handle cannot be used."};

namespace {

struct CErrnoMeaning {
    int errorNumber;
    EFileCause cause;
    int32_t osError;
};

constexpr CErrnoMeaning Meanings[] = {
    {ENOENT, EFileCause::FileNotFound, OsError::FileNotFound},
    {ENOTDIR, EFileCause::PathNotFound, OsError::PathNotFound},
    {EMFILE, EFileCause::TooManyOpenFiles, 4},
    {ENFILE, EFileCause::TooManyOpenFiles, 4},
    {EACCES, EFileCause::AccessDenied, OsError::AccessDenied},
    {EPERM, EFileCause::AccessDenied, OsError::AccessDenied},
    {EROFS, EFileCause::AccessDenied, OsError::AccessDenied},
    {ELOOP, EFileCause::AccessDenied, OsError::AccessDenied},  // a link that may not be followed
    {EISDIR, EFileCause::AccessDenied, OsError::AccessDenied},
    {EEXIST, EFileCause::AccessDenied, OsError::FileExists},
    {EAGAIN, EFileCause::SharingViolation, OsError::SharingViolation},
    {EBUSY, EFileCause::SharingViolation, OsError::SharingViolation},
    {ETXTBSY, EFileCause::SharingViolation, OsError::SharingViolation},
    {ENOSPC, EFileCause::DiskFull, 112},
    {EDQUOT, EFileCause::DiskFull, 112},
    {EFBIG, EFileCause::DiskFull, 112},
    {EIO, EFileCause::DeviceFailure, 1117},
};

CUnicodeString DescribeFileFailure(EFileCause cause, CUnicodeStringView path) {
    const auto describe = [&]() -> CUnicodeStringView {
        switch (cause) {
            case EFileCause::FileNotFound:
                return u"The file \"%0\" does not exist.";
            case EFileCause::PathNotFound:
                return u"The folder of \"%0\" does not exist.";
            case EFileCause::TooManyOpenFiles:
                return u"\"%0\" cannot be opened: too many files are open.";
            case EFileCause::AccessDenied:
                return u"Access to \"%0\" was denied.";
            case EFileCause::SharingViolation:
            case EFileCause::LockViolation:
                return u"\"%0\" is in use.";
            case EFileCause::DiskFull:
                return u"There is no room on the disk for \"%0\".";
            case EFileCause::EndOfFile:
                return u"\"%0\" ends too early.";
            case EFileCause::DeviceFailure:
                return u"The disk failed on \"%0\".";
            case EFileCause::Generic:
            case EFileCause::BadSeek:
                break;
        }
        return u"The file \"%0\" cannot be used.";
    };
    const CUnicodeString parameter(path);
    return SubstParam(describe(), {&parameter, 1});
}

CUnicodeString DescribeFault(const std::source_location& where, CUnicodeStringView fault) {
    const std::string_view path = where.file_name();
    const std::string_view file = path.substr(path.rfind('/') + 1);
    CUnicodeString text =
        u"Internal error at " + FromUtf8(file) + u":" + UnicodeStr(static_cast<int64_t>(where.line())) + u".";
    if (!fault.empty()) {
        text.append(u" ").append(fault);
    }
    return text;
}

}  // namespace

CCheckException::CCheckException(const CError& raisedError, CUnicodeString first, CUnicodeString second,
                                 CUnicodeString third)
    : CException(SubstParam(raisedError.UnicodeStr(), std::array{first, second, third})),
      error(&raisedError),
      parameters{std::move(first), std::move(second), std::move(third)} {}

CInternalError::CInternalError(std::source_location brokenAt, CUnicodeStringView fault)
    : CException(DescribeFault(brokenAt, fault)), where(brokenAt) {}

CFileException::CFileException(EFileCause failureCause, int32_t systemError, CUnicodeString path)
    : CException(DescribeFileFailure(failureCause, path)),
      cause(failureCause),
      osError(systemError),
      fileName(std::move(path)) {}

CFileException CFileException::FromErrno(int errorNumber, CUnicodeStringView path) {
    for (const CErrnoMeaning& meaning : Meanings) {
        if (meaning.errorNumber == errorNumber) {
            return {meaning.cause, meaning.osError, CUnicodeString(path)};
        }
    }
    return {EFileCause::Generic, errorNumber, CUnicodeString(path)};
}

CMemoryException::CMemoryException() : CException(u"There is not enough memory.") {}

CCOMException::CCOMException(int32_t failureCode)
    : CException(u"A component failed with the code " + VObj::UnicodeStr(failureCode) + u"."),
      resultCode(failureCode) {}

CUserException::CUserException() : CException({}) {}

void GenerateInternalError(std::source_location where, CUnicodeStringView fault) {
    throw CInternalError(where, fault);
}

void ThrowUserException() {
    throw CUserException();
}

}  // namespace VObj
