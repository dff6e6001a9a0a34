#include <VObj/Base/Rational.h>

#include <VObj/Errors/Exceptions.h>

#include <algorithm>
#include <limits>
#include <numeric>

namespace VObj {

namespace {

/// The parts of a fraction without its sign, so that every int64_t has a place.
struct CFraction {
    uint64_t numerator;
    uint64_t denominator;
};

constexpr uint64_t StepsBelow(uint64_t limit, uint64_t start, uint64_t step) {
    return step == 0 ? std::numeric_limits<uint64_t>::max() : (limit - start) / step;
}

/// Finds the fraction nearest to the exact one whose parts do not exceed the limits, which the
/// exact one's whole part respects. Each step of the continued fraction combines the two
/// approximations before it; the first that would not fit is replaced by the last that does.
CFraction FindNearest(CFraction exact, const CFraction& limits) {
    CFraction before{0, 1};
    CFraction current{1, 0};
    while (exact.denominator != 0) {
        const uint64_t whole = exact.numerator / exact.denominator;
        const uint64_t steps = std::min({whole, StepsBelow(limits.numerator, before.numerator, current.numerator),
                                         StepsBelow(limits.denominator, before.denominator, current.denominator)});
        const CFraction next{steps * current.numerator + before.numerator,
                             steps * current.denominator + before.denominator};
        if (steps < whole) {
            const auto beyond = static_cast<__int128>(exact.numerator) - __int128{2} * steps * exact.denominator;
            const bool isNextNearer =
                beyond * current.denominator < static_cast<__int128>(before.denominator) * exact.denominator;
            return isNextNearer ? next : current;
        }
        before = current;
        current = next;
        exact = {exact.denominator, exact.numerator % exact.denominator};
    }
    return current;
}

constexpr uint64_t Magnitude(int64_t value) {
    return value < 0 ? 0 - static_cast<uint64_t>(value) : static_cast<uint64_t>(value);
}

}  // namespace

rational::rational(int64_t numeratorValue, int64_t denominatorValue) {
    constexpr uint64_t largest = std::numeric_limits<int32_t>::max();
    Verify(denominatorValue != 0);
    const bool isNegative = (numeratorValue < 0) != (denominatorValue < 0);
    const CFraction limits{isNegative ? largest + 1 : largest, largest};
    CFraction value{Magnitude(numeratorValue), Magnitude(denominatorValue)};
    const uint64_t divisor = std::gcd(value.numerator, value.denominator);
    value = {value.numerator / divisor, value.denominator / divisor};
    Verify(value.numerator / value.denominator <= limits.numerator);
    if (value.numerator > limits.numerator || value.denominator > limits.denominator) {
        value = FindNearest(value, limits);
    }
    numerator = static_cast<int32_t>(isNegative ? -static_cast<int64_t>(value.numerator)
                                                : static_cast<int64_t>(value.numerator));
    denominator = static_cast<int32_t>(value.denominator);
}

int32_t rational::Floor() const noexcept {
    return numerator / denominator - (numerator % denominator < 0 ? 1 : 0);
}

int32_t rational::Ceil() const noexcept {
    return numerator / denominator + (numerator % denominator > 0 ? 1 : 0);
}

rational rational::operator-() const {
    return {-int64_t{numerator}, denominator};
}

rational operator+(const rational& a, const rational& b) {
    return {int64_t{a.numerator} * b.denominator + int64_t{b.numerator} * a.denominator,
            int64_t{a.denominator} * b.denominator};
}

rational operator-(const rational& a, const rational& b) {
    return {int64_t{a.numerator} * b.denominator - int64_t{b.numerator} * a.denominator,
            int64_t{a.denominator} * b.denominator};
}

rational operator*(const rational& a, const rational& b) {
    return {int64_t{a.numerator} * b.numerator, int64_t{a.denominator} * b.denominator};
}

rational operator/(const rational& a, const rational& b) {
    return {int64_t{a.numerator} * b.denominator, int64_t{a.denominator} * b.numerator};
}

}  // namespace VObj
