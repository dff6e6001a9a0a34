#pragma once

#include <VObj/Base/Api.h>

#include <compare>
#include <cstdint>

namespace VObj {

/// An exact fraction of two 32-bit integers, always reduced and with a positive denominator.
/// A result that does not fit is rounded to the nearest fraction that does; one beyond the range
/// of 32 bits and a denominator of 0 are internal errors.
class VOBJ_API rational {
public:
    constexpr rational() noexcept = default;
    constexpr rational(int32_t value) noexcept : numerator(value) {}
    rational(int64_t numeratorValue, int64_t denominatorValue);

    int32_t Numerator() const noexcept { return numerator; }
    int32_t Denominator() const noexcept { return denominator; }
    /// The largest integer not above the fraction, and the smallest not below it.
    int32_t Floor() const noexcept;
    int32_t Ceil() const noexcept;

    rational operator-() const;
    friend VOBJ_API rational operator+(const rational& a, const rational& b);
    friend VOBJ_API rational operator-(const rational& a, const rational& b);
    friend VOBJ_API rational operator*(const rational& a, const rational& b);
    friend VOBJ_API rational operator/(const rational& a, const rational& b);
    friend bool operator==(const rational&, const rational&) noexcept = default;
    friend std::strong_ordering operator<=>(const rational& a, const rational& b) noexcept {
        return int64_t{a.numerator} * b.denominator <=> int64_t{b.numerator} * a.denominator;
    }

private:
    int32_t numerator = 0;
    int32_t denominator = 1;
};

}  // namespace VObj
