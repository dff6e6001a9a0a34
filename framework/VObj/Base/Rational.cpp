#include <VObj/Base/Rational.h>

#include <VObj/Errors/Exceptions.h>

#include <limits>
#include <numeric>

namespace VObj {

namespace {

constexpr int64_t Max = std::numeric_limits<int32_t>::max();

struct CFraction {
    int64_t numerator;
    int64_t denominator;
};

/// The last continued-fraction approximation whose parts fit into 32 bits, for a fraction not
/// below 0 and not above Max.
CFraction Approximate(CFraction exact) {
    CFraction before{0, 1};
    CFraction current{1, 0};
    while (exact.denominator != 0) {
        const int64_t whole = exact.numerator / exact.denominator;
        const CFraction next{whole * current.numerator + before.numerator,
                             whole * current.denominator + before.denominator};
        if (next.numerator > Max || next.denominator > Max) {
            break;
        }
        before = current;
        current = next;
        exact = {exact.denominator, exact.numerator % exact.denominator};
    }
    return current;
}

}  // namespace

rational::rational(int64_t numeratorValue, int64_t denominatorValue) {
    Verify(denominatorValue != 0);
    const bool isNegative = (numeratorValue < 0) != (denominatorValue < 0);
    CFraction value{std::abs(numeratorValue), std::abs(denominatorValue)};
    const int64_t divisor = std::gcd(value.numerator, value.denominator);
    value = {value.numerator / divisor, value.denominator / divisor};
    Verify(value.numerator / value.denominator <= Max);
    if (value.numerator > Max || value.denominator > Max) {
        value = Approximate(value);
    }
    numerator = static_cast<int32_t>(isNegative ? -value.numerator : value.numerator);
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
    return a + -b;
}

rational operator*(const rational& a, const rational& b) {
    return {int64_t{a.numerator} * b.numerator, int64_t{a.denominator} * b.denominator};
}

rational operator/(const rational& a, const rational& b) {
    return {int64_t{a.numerator} * b.denominator, int64_t{a.denominator} * b.numerator};
}

}  // namespace VObj
