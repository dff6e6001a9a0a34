#include "support/Damage.h"

#include "support/AllocationLimit.h"
#include "support/Expect.h"

#include <sys/time.h>

namespace Tests {

namespace {

using LoadFunction = std::function<void(VObj::CArchive&)>;

constexpr std::size_t MostMemory = 16 << 20;

/// Ends the test program when a loader hangs. On a busy machine only the time counts that the program gets.
struct CTimeLimit {
    CTimeLimit() { Set(120); }
    ~CTimeLimit() { Set(0); }

private:
    static void Set(time_t seconds) {
        const itimerval time{{}, {seconds, 0}};
        setitimer(ITIMER_PROF, &time, nullptr);
    }
};

enum class EOutcome { Accepted, Refused };

/// Lets out only what a loader must not raise.
EOutcome Load(const VObj::CBytes& bytes, const LoadFunction& load) {
    VObj::CMemoryFile file(bytes, u"damaged");
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    const CAllocationLimit limit(MostMemory);
    try {
        load(archive);
        return EOutcome::Accepted;
    } catch (const VObj::CCheckException&) {
    } catch (const VObj::CFileException&) {
    }
    return EOutcome::Refused;
}

}  // namespace

void ExpectSurvivesDamage(const VObj::CBytes& stored, const LoadFunction& load, std::size_t testedSize) {
    const CTimeLimit limit;
    ASSERT_EQ(Load(stored, load), EOutcome::Accepted) << "The bytes must be valid to begin with.";
    for (std::size_t i = 0; i < std::min(stored.size(), testedSize); ++i) {
        const VObj::CBytes cut(stored.begin(), stored.begin() + static_cast<std::ptrdiff_t>(i));
        ASSERT_NO_THROW(Load(cut, load)) << "cut to " << i << " bytes";
        const uint8_t byte = stored[i];
        for (const int value : {0, 1, 2, 127, 128, 253, 254, 255, byte - 1, byte + 1, byte ^ 0x20}) {
            VObj::CBytes changed = stored;
            changed[i] = static_cast<uint8_t>(value);
            ASSERT_NO_THROW(Load(changed, load)) << "byte " << i << " changed to " << value;
        }
    }
}

}  // namespace Tests
