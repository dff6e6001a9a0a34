#pragma once

#include <VObj/Base/Text.h>

/// Named values that survive between runs, kept for each user. A value is read and written in the
/// user's setup file at once: a change made by another process, or by hand, shows with the next
/// reading, and processes that change different values at the same time lose none.
namespace VObj {

/// The setup file is UTF-8 text with one value in a line:
///
///     Kavari\Section\Name=value
///
/// where "\n", "\r" and "\\" stand for a line's end, a carriage return and a backslash.
VOBJ_API CUnicodeString GetSetupFileName();

/// A setup object is made at load and must need no destructor, so it only refers to its name.
class VOBJ_API CSetupBase {
public:
    constexpr CSetupBase(CUnicodeStringView setupSection, CUnicodeStringView setupName) noexcept
        : section(setupSection), name(setupName) {}

    /// Nothing when no value is stored.
    std::optional<CUnicodeString> GetString() const;
    void SetString(CUnicodeStringView value) const;

private:
    CUnicodeStringView section;
    CUnicodeStringView name;

    CString Key() const;
};

/// A number or a truth value, stored as text.
template <class T>
class CSetup : public CSetupBase {
public:
    constexpr CSetup(CUnicodeStringView setupSection, CUnicodeStringView setupName, T defaultValue) noexcept
        : CSetupBase(setupSection, setupName), initial(defaultValue) {}

    T GetDefault() const noexcept { return initial; }
    /// The default also when the stored text is no such value.
    T Get() const {
        const std::optional<CUnicodeString> text = GetString();
        return text ? Value<T>(*text).value_or(initial) : initial;
    }
    void Set(T value) const { SetString(UnicodeStr(value)); }

private:
    T initial;
};

}  // namespace VObj
