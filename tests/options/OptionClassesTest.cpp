#include "Options/DebugOption/DebugOptionParser.h"
#include "Options/OptionsObject.h"
#include "support/Damage.h"
#include "support/Expect.h"
#include "support/SmallDocumentOptions.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

/// What holds for every option class that is registered: nothing has to be added here for a new one.
namespace Kavari {
namespace {

using testing::IsEmpty;

VObj::CPtr<COptionsObject> Create(const VObj::CUnicodeString& className) {
    return VObj::As<COptionsObject>(VObj::DoCreateObject(className));
}

CDebugOptionParser Settings(COptionsObject& options) {
    return {options, u"Tested"};
}

/// A key such as "Operations[[TImageContentType](#timagecontenttype)\\+].GarbageSize" for all the items that its
/// brackets may name.
VObj::CUnicodeString WithAllItems(VObj::CUnicodeString key) {
    for (std::size_t start = key.find(u"[["); start != VObj::CUnicodeString::npos; start = key.find(u"[[")) {
        key.replace(start, key.find(u"+]", start) + 2 - start, u"[*]");
    }
    return key;
}

/// The keys of all settings, and the names of all enumerations behind them together with values of other types.
struct CDescribed {
    VObj::CArray<VObj::CUnicodeString> keys;
    VObj::CArray<VObj::CUnicodeString> values{u"7", u"1251", u"true", u"false", u"3/4", u"[5, 6]", u"[5, 6, 7, 8]"};

    explicit CDescribed(COptionsObject& options) {
        const CDebugOptionRequest request{.mode = TDebugOptionMode::Describe, .value = {}, .path = {}};
        CDebugOptionOutput output;
        output.keyPrefix = {u"Kavari", u"Tested"};
        options.Process(request, 0, output);
        for (const CKeyValue& pair : output.pairs) {
            if (!pair.key.ends_with(u']')) {
                keys.push_back(WithAllItems(pair.key));
            }
        }
        for (const auto& [type, names] : output.types) {
            values.insert(values.end(), names.begin(), names.end());
        }
    }
};

/// Gives each setting a value that isn't the default.
void ChangeEverySetting(COptionsObject& options) {
    const CDescribed described(options);
    for (const VObj::CUnicodeString& key : described.keys) {
        const CKeyValues before = Settings(options).GetChangedKeyValues();
        const auto changes = [&](const VObj::CUnicodeString& value) {
            // A setter may find fault with a value that no user would choose.
            VObj::Swallow<VObj::CInternalError>([&] { Settings(options).ApplyKeyValues({{key, value}}); });
            return Settings(options).GetChangedKeyValues() != before;
        };
        EXPECT_TRUE(std::ranges::any_of(described.values, changes)) << "nothing changes " << VObj::ToUtf8(key);
    }
}

void ExpectSameStored(const VObj::IObject& a, const VObj::IObject& b) {
    EXPECT_EQ(VObj::StoredBytes(a), VObj::StoredBytes(b));
}

class OptionClasses : public testing::Test {
protected:
    /// Calls the test with an object that has the defaults and one of the same class that has none of them.
    template <class Test>
    void ForEachClass(Test&& test) {
        Tests::ResetDefaultDocumentOptions();
        int count = 0;
        for (const VObj::CUnicodeString& name : VObj::GetRegisteredClassesNames()) {
            if (!VObj::IsStorableClassName(name) || !Create(name)) {
                continue;
            }
            SCOPED_TRACE(VObj::ToUtf8(name));
            const VObj::CPtr<COptionsObject> changed = Create(name);
            ChangeEverySetting(*changed);
            test(name, *changed);
            ++count;
        }
        EXPECT_GT(count, 4);
    }
};

TEST_F(OptionClasses, BeginWithTheDefaultsAndReturnToThem) {
    ForEachClass([](const VObj::CUnicodeString& name, COptionsObject& changed) {
        const VObj::CPtr<COptionsObject> created = Create(name);
        EXPECT_TRUE(created->IsDefault());
        EXPECT_THAT(Settings(*created).GetChangedKeyValues(), IsEmpty());
        EXPECT_FALSE(changed.IsDefault());
        changed.Reset();
        EXPECT_TRUE(changed.IsDefault());
        ExpectSameStored(changed, *created);
    });
}

TEST_F(OptionClasses, SurviveEachForm) {
    ForEachClass([](const VObj::CUnicodeString& name, COptionsObject& changed) {
        const VObj::CPtr<COptionsObject> fromBytes = Create(name);
        VObj::CopyObject(changed, *fromBytes);
        ExpectSameStored(*fromBytes, changed);

        CNamedValue tree;
        CArchiveNode writer = CArchiveNode::Storing(tree);
        changed.Serialize(writer);
        const VObj::CPtr<COptionsObject> fromTree = Create(name);
        CArchiveNode reader = CArchiveNode::Loading(tree);
        fromTree->Serialize(reader);
        ExpectSameStored(*fromTree, changed);

        const VObj::CPtr<COptionsObject> fromSettings = Create(name);
        EXPECT_THAT(Settings(*fromSettings).ApplyKeyValues(Settings(changed).GetChangedKeyValues()), IsEmpty());
        ExpectSameStored(*fromSettings, changed);
    });
}

/// Whatever is loaded must also be fit to be shown, stored and copied.
TEST_F(OptionClasses, SurviveDamage) {
    ForEachClass([](const VObj::CUnicodeString& name, COptionsObject& changed) {
        Tests::ExpectSurvivesDamage(VObj::StoredBytes(changed), [&](VObj::CArchive& archive) {
            const VObj::CPtr<COptionsObject> loaded = Create(name);
            loaded->Serialize(archive);
            CNamedValue tree;
            CArchiveNode writer = CArchiveNode::Storing(tree);
            loaded->Serialize(writer);
            Settings(*loaded).GetChangedKeyValues();
            VObj::CopyObject(*loaded, *Create(name));
        });
    });
}

}  // namespace
}  // namespace Kavari
