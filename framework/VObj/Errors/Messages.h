#pragma once

#include <VObj/Base/Text.h>

#include <array>
#include <bit>

/// Errors and messages by name.
///
/// Each id has one process-wide object, made from a line of its module's message table. Code that
/// catches an error recognises it by the identity of that object, never by the text of its id. A
/// message knows how many places its text has: filling in another number does not compile.
namespace VObj {

/// How many of the places "%0", "%1", ... a text has. One that skips a place does not compile.
consteval int CountPlaces(const char16_t* text) {
    uint32_t used = 0;
    for (; *text != 0; ++text) {
        if (text[0] == u'%' && text[1] >= u'0' && text[1] <= u'9') {
            used |= 1u << (text[1] - u'0');
        }
    }
    if (!std::has_single_bit(used + 1)) {
        throw "The text skips a place.";
    }
    return std::countr_one(used);
}

class VOBJ_API CMessage {
public:
    constexpr CMessage(const char16_t* messageId, const char16_t* englishText) noexcept
        : id(messageId), text(englishText) {}
    CMessage(const CMessage&) = delete;
    CMessage& operator=(const CMessage&) = delete;

    CUnicodeStringView Id() const noexcept { return id; }
    /// The text with its places still open.
    CUnicodeString UnicodeStr() const { return text; }

private:
    const char16_t* id;
    const char16_t* text;
};

/// A message meant to be raised.
class VOBJ_API CError : public CMessage {
public:
    using CMessage::CMessage;
};

template <class Base, int Places>
class TPlaced : public Base {
public:
    using Base::Base;

    template <std::convertible_to<CUnicodeStringView>... Texts>
    requires(sizeof...(Texts) == Places) CUnicodeString SubstParam(const Texts&... texts)
    const {
        const std::array<CUnicodeString, Places> parameters{CUnicodeString(CUnicodeStringView(texts))...};
        return VObj::SubstParam(Base::UnicodeStr(), parameters);
    }
};

template <int Places>
using TMessage = TPlaced<CMessage, Places>;
template <int Places>
using TError = TPlaced<CError, Places>;

/// Stored data that cannot be right; %0 is the archive's name.
extern VOBJ_API const TError<1> ERR_BAD_ARCHIVE;
/// Stored data of a newer version than its reader; %0 is the archive's name.
extern VOBJ_API const TError<1> ERR_BAD_ARCHIVE_VERSION;
extern VOBJ_API const TError<0> ERR_NO_GDI_RESOURCE;

}  // namespace VObj
