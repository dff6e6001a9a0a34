#include "Foundation/Core/SehException.h"

#include "Foundation/Messages.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>

namespace Ravik {

using namespace Kavari;
using VObj::CUnicodeString;

namespace {

constexpr uint32_t AccessViolation = 0xC0000005;
constexpr uint32_t InPageError = 0xC0000006;
constexpr uint32_t FloatMultipleFaults = 0xC00002B4;
constexpr uint32_t FloatMultipleTraps = 0xC00002B5;

struct CCodeText {
    uint32_t code;
    const VObj::CMessage* text;
};

constexpr CCodeText CodeTexts[] = {
    {AccessViolation, &MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION},
    {0x80000002, &MSG_RK_SEH_EXCEPTION_DATATYPE_MISALIGNMENT},
    {0x80000003, &MSG_RK_SEH_EXCEPTION_BREAKPOINT},
    {InPageError, &MSG_RK_SEH_EXCEPTION_IN_PAGE_ERROR},
    {0xC0000008, &MSG_RK_SEH_EXCEPTION_INVALID_HANDLE},
    {0xC0000017, &MSG_RK_SEH_EXCEPTION_NO_MEMORY},
    {0xC000001D, &MSG_RK_SEH_EXCEPTION_ILLEGAL_INSTRUCTION},
    {0xC000008C, &MSG_RK_SEH_EXCEPTION_ARRAY_BOUNDS_EXCEEDED},
    {0xC000008D, &MSG_RK_SEH_EXCEPTION_FLT_DENORMAL_OPERAND},
    {0xC000008E, &MSG_RK_SEH_EXCEPTION_FLT_DIVIDE_BY_ZERO},
    {0xC000008F, &MSG_RK_SEH_EXCEPTION_FLT_INEXACT_RESULT},
    {0xC0000090, &MSG_RK_SEH_EXCEPTION_FLT_INVALID_OPERATION},
    {0xC0000091, &MSG_RK_SEH_EXCEPTION_FLT_OVERFLOW},
    {0xC0000092, &MSG_RK_SEH_EXCEPTION_FLT_STACK_CHECK},
    {0xC0000093, &MSG_RK_SEH_EXCEPTION_FLT_UNDERFLOW},
    {0xC0000094, &MSG_RK_SEH_EXCEPTION_INT_DIVIDE_BY_ZERO},
    {0xC0000095, &MSG_RK_SEH_EXCEPTION_INT_OVERFLOW},
    {0xC0000096, &MSG_RK_SEH_EXCEPTION_PRIV_INSTRUCTION},
    {0xC00000FD, &MSG_RK_SEH_EXCEPTION_STACK_OVERFLOW},
    {FloatMultipleFaults, &MSG_RK_SEH_EXCEPTION_FLOAT_MULTIPLE_FAULTS},
    {FloatMultipleTraps, &MSG_RK_SEH_EXCEPTION_FLOAT_MULTIPLE_TRAPS},
    {0xE06D7363, &MSG_RK_SEH_EXCEPTION_MICROSOFT_CPP},
};

/// The faults behind the bits of the floating-point status, the most telling first.
struct CStatusBit {
    uint32_t bit;
    uint32_t code;
};
constexpr CStatusBit StatusBits[] = {{1 << 0, 0xC0000090}, {1 << 2, 0xC000008E}, {1 << 3, 0xC0000091},
                                     {1 << 4, 0xC0000093}, {1 << 1, 0xC000008D}, {1 << 5, 0xC000008F}};
constexpr int StatusMaskShift = 7;

CUnicodeString Hex(uint64_t value, int digits) {
    char text[24];
    std::snprintf(text, sizeof(text), "0x%0*" PRIX64, digits, value);
    return VObj::FromUtf8(text);
}

CUnicodeString Address(uint64_t value) {
    return Hex(value, 16);
}

CUnicodeString CodeText(uint32_t code) {
    const auto found = std::ranges::find(CodeTexts, code, &CCodeText::code);
    return found != std::end(CodeTexts) ? found->text->UnicodeStr()
                                        : MSG_RK_SEH_EXCEPTION_GENERIC_DESCRIPTION.SubstParam(Hex(code, 8));
}

CUnicodeString AccessText(uint64_t access) {
    switch (access) {
        case 0:
            return MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION_READ_FAULT.UnicodeStr();
        case 1:
            return MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION_WRITE_FAULT.UnicodeStr();
        case 8:
            return MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION_EXECUTE_FAULT.UnicodeStr();
        default:
            return MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION_OTHER_FAULT.UnicodeStr();
    }
}

/// The one fault that the status shows where the code only says that there were several.
CExceptionRecord Narrowed(const CExceptionRecord& record) {
    const bool isMultiple = record.code == FloatMultipleFaults || record.code == FloatMultipleTraps;
    if (!isMultiple || !record.floatingPointStatus) {
        return record;
    }
    const uint32_t raised = *record.floatingPointStatus & ~(*record.floatingPointStatus >> StatusMaskShift);
    const auto found = std::ranges::find_if(StatusBits, [&](const CStatusBit& fault) { return raised & fault.bit; });
    VObj::Verify(found != std::end(StatusBits));
    return {found->code, record.address, {}, {}};
}

CUnicodeString Describe(const CExceptionRecord& record) {
    const auto& parameters = record.parameters;
    if (record.code == AccessViolation && parameters.size() == 2) {
        return MSG_RK_SEH_EXCEPTION_ACCESS_VIOLATION_WITH_PARAMS.SubstParam(
            Address(record.address), Address(parameters[1]), AccessText(parameters[0]));
    }
    if (record.code == InPageError && parameters.size() == 3) {
        return MSG_RK_SEH_EXCEPTION_IN_PAGE_ERROR_WITH_PARAMS.SubstParam(Address(record.address),
                                                                         Address(parameters[1]), Hex(parameters[2], 8));
    }
    CUnicodeString text =
        CodeText(record.code) + u"\r\n" + MSG_RK_SEH_EXCEPTION_GENERIC_ADDRESS.SubstParam(Address(record.address));
    if (!parameters.empty()) {
        text += u"\r\n" + MSG_RK_SEH_EXCEPTION_GENERIC_PARAMS.UnicodeStr();
        for (const uint64_t parameter : parameters) {
            text += u"\r\n\t" + Address(parameter);
        }
    }
    return text;
}

}  // namespace

CSehException::CSehException(const CExceptionRecord& record) : CException(Describe(Narrowed(record))) {}

}  // namespace Ravik
