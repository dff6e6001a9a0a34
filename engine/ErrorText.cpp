/// The stored form of an error, which pages keep and workers send:
///
///     version         1
///     kind            small value
///     source          small value
///     text            string
///     file name       string
///     code            int32
///     second code     int32
///     line            small value
///     time            from version 1
///     error id        string, from version 1

#include <Kavari/ErrorText.h>

#include <VObj/Errors/ImageErrors.h>

#include <new>

namespace Kavari {

CErrorText MakeErrorText(const std::exception& exception) {
    using Source = TProcessingMessageSource;
    CErrorText error;
    const bool isMemory = dynamic_cast<const std::bad_alloc*>(&exception) != nullptr;
    error.text = isMemory ? VObj::CMemoryException().MessageText() : VObj::FromUtf8(exception.what());
    if (const auto* internal = dynamic_cast<const VObj::CInternalError*>(&exception)) {
        error.source = Source::InternalError;
        error.fileName = VObj::FromUtf8(internal->Where().file_name());
        error.line = static_cast<int32_t>(internal->Where().line());
    } else if (const auto* check = dynamic_cast<const VObj::CCheckException*>(&exception)) {
        error.source = Source::CheckError;
        error.errorId = check->Error().Id();
        if (check->Is(VObj::ERR_IMAGE_PARTLY_DAMAGED)) {  // nothing has failed
            error.kind = EMessageKind::Warning;
        }
    } else if (const auto* file = dynamic_cast<const VObj::CFileException*>(&exception)) {
        error.source = Source::FileError;
        error.fileName = file->FileName();
        error.code = static_cast<int32_t>(file->Cause());
        error.secondCode = file->OsError();
    } else if (const auto* component = dynamic_cast<const VObj::CCOMException*>(&exception)) {
        error.source = Source::ComError;
        error.code = component->ResultCode();
    } else if (isMemory || dynamic_cast<const VObj::CMemoryException*>(&exception) != nullptr) {
        error.source = Source::OutOfMemory;
    } else if (dynamic_cast<const VObj::CUserException*>(&exception) != nullptr) {
        error.source = Source::UserBreak;
    }
    return error;
}

void SerializeErrorText(VObj::CArchive& archive, CErrorText& error) {
    const int32_t version = archive.SerializeVersion(1);
    auto kind = static_cast<int32_t>(error.kind);
    auto source = static_cast<int32_t>(error.source);
    archive.SerializeSmallValue(kind);
    archive.SerializeSmallValue(source);
    error.kind = static_cast<EMessageKind>(kind);
    error.source = static_cast<TProcessingMessageSource>(source);
    archive.Serialize(error.text, error.fileName, error.code, error.secondCode);
    archive.SerializeSmallValue(error.line);
    if (version >= 1) {
        archive.Serialize(error.time, error.errorId);
    } else {
        // The day on which errors got a time of their own.
        error.time = VObj::CTime{1'544'532'060'000'000'000};
    }
}

}  // namespace Kavari
