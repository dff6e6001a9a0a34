#include "support/Expect.h"

#include <VObj/Base/Object.h>

#include <functional>
#include <thread>

namespace VObj {
namespace {

/// Calls out from its constructor and its destructor with a reference to itself, as objects do
/// that tell listeners about themselves.
class CTalkative final : public virtual IObject {
public:
    using Listener = std::function<void(CPtr<CTalkative>)>;

    explicit CTalkative(Listener called) : listener(std::move(called)) {
        listener(CPtr<CTalkative>(this));
        listener(CPtr<CTalkative>(this));
    }
    ~CTalkative() override {
        ++destroyed;
        listener(CPtr<CTalkative>(this));
        listener(CPtr<CTalkative>(this));
    }

    static inline int destroyed = 0;

private:
    Listener listener;
};

struct IFirst : virtual IObject {};
struct ISecond : virtual IObject {};
class CBoth final : public IFirst, public ISecond {
public:
    explicit CBoth(bool& isAliveNow) : isAlive(isAliveNow) { isAlive = true; }
    ~CBoth() override { isAlive = false; }

private:
    bool& isAlive;
};

TEST(Object, SurvivesReferencesFromItsConstructorAndDestructor) {
    CTalkative::destroyed = 0;
    int calls = 0;
    auto object = Make<CTalkative>([&](const CPtr<CTalkative>& self) {
        const CPtr<CTalkative> another = self;
        ++calls;
    });
    EXPECT_EQ(CTalkative::destroyed, 0);
    object = nullptr;
    EXPECT_EQ(CTalkative::destroyed, 1);
    EXPECT_EQ(calls, 4);
}

TEST(Object, LivesUntilTheLastPointerOfAnyKindGoes) {
    bool isAlive = false;
    CPtr<IFirst> first = Make<CBoth>(isAlive);
    CPtr<ISecond> second = As<ISecond>(first);
    CPtr<IObject> any = std::move(first);
    EXPECT_FALSE(first);
    any = any;
    any = second;
    second = nullptr;
    EXPECT_TRUE(isAlive);
    IObject* const owned = any.Detach();
    EXPECT_TRUE(isAlive);
    CPtr<IObject>::Adopt(owned) = nullptr;
    EXPECT_FALSE(isAlive);
}

TEST(Object, OnTheStackIsNeverDeletedByPointers) {
    bool isAlive = false;
    const CBoth object(isAlive);
    { const CPtr<const CBoth> shared(&object); }
    EXPECT_TRUE(isAlive);
}

TEST(Object, CountsReferencesOfAllThreads) {
    bool isAlive = false;
    CPtr<IObject> object = Make<CBoth>(isAlive);
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i) {
            threads.emplace_back([object] {
                for (int n = 0; n < 20000; ++n) {
                    const CPtr<IObject> copy = object;
                }
            });
        }
    }
    EXPECT_TRUE(isAlive);
    object = nullptr;
    EXPECT_FALSE(isAlive);
}

TEST(Object, UsingANullPointerIsAnInternalError) {
    const CPtr<IObject> none;
    EXPECT_INTERNAL_ERROR(none->AddRef());
    EXPECT_INTERNAL_ERROR((*none).AddRef());
}

}  // namespace
}  // namespace VObj
