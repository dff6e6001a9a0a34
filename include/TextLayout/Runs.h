#pragma once

#include <VObj/Errors/Exceptions.h>

#include <algorithm>

namespace TextLayout {

/// What a value has become so many characters later: the same, unless its type has an overload that counts them.
template <class T>
const T& Advance(const T& value, int32_t) {
    return value;
}

/// A value for each character of a text, kept as runs of equal ones. Equal values make equal runs, however they came
/// together.
template <class T>
class TRuns {
public:
    struct CRun {
        int32_t begin = 0;
        int32_t end = 0;
        /// That of the first character.
        T value;

        friend bool operator==(const CRun&, const CRun&) = default;
    };

    const VObj::CArray<CRun>& GetRuns() const noexcept { return runs; }
    int32_t GetLength() const noexcept { return runs.empty() ? 0 : runs.back().end; }

    /// The run of a character, which must be there.
    const CRun& GetRun(int32_t index) const {
        VObj::Verify(index >= 0 && index < GetLength());
        return *std::ranges::upper_bound(runs, index, {}, &CRun::end);
    }
    T At(int32_t index) const {
        const CRun& run = GetRun(index);
        return Advance(run.value, index - run.begin);
    }

    void Append(int32_t length, const T& value) {
        const int32_t begin = GetLength();
        if (length <= 0) {
            return;
        }
        if (!runs.empty() && Advance(runs.back().value, begin - runs.back().begin) == value) {
            runs.back().end += length;
        } else {
            runs.push_back({begin, begin + length, value});
        }
    }
    /// Another object's.
    void Append(const TRuns& other) {
        const int32_t length = GetLength();
        for (const CRun& run : other.runs) {
            if (run.begin == 0) {
                Append(run.end, run.value);
            } else {
                runs.push_back({length + run.begin, length + run.end, run.value});
            }
        }
    }
    /// The values from one character up to another.
    TRuns Part(int32_t from, int32_t to) const {
        TRuns part;
        for (auto run = std::ranges::upper_bound(runs, from, {}, &CRun::end);
             run != runs.end() && std::max(run->begin, from) < to; ++run) {
            const int32_t begin = std::max(run->begin, from);
            part.runs.push_back({begin - from, std::min(run->end, to) - from, Advance(run->value, begin - run->begin)});
        }
        return part;
    }

    friend bool operator==(const TRuns&, const TRuns&) = default;

private:
    VObj::CArray<CRun> runs;
};

}  // namespace TextLayout
