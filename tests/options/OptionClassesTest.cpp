#include "OptionKernel/DebugOption/DebugOptionParser.h"
#include "OptionKernel/DebugOption/SettingForm.h"
#include "OptionKernel/OptionsObject.h"
#include "support/Damage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

/// What holds for every option class that is registered: nothing has to be added here for a new one.
namespace Kavari {
namespace {

using testing::IsEmpty;

VObj::CPtr<COptionsObject> Create(const VObj::CUnicodeString& className) {
    return VObj::As<COptionsObject>(VObj::DoCreateObject(className));
}

CDebugOptionParser Parser(COptionsObject& options) {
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

/// A setting's key, and texts of which at least one should change it: the names of its enumeration, or else some
/// values of each other type and all names.
struct CDescribedSetting {
    VObj::CUnicodeString key;
    VObj::CArray<VObj::CUnicodeString> texts;
};

/// All settings but those of enumerations without names.
VObj::CArray<CDescribedSetting> DescribeSettings(COptionsObject& options) {
    const CDebugOptionRequest request{.mode = TDebugOptionMode::Describe, .value = {}, .path = {}};
    CDebugOptionOutput output;
    output.keyPrefix = {u"Kavari", u"Tested"};
    options.Process(request, 0, output);
    VObj::CArray<VObj::CUnicodeString> texts{u"7", u"1251", u"true", u"false", u"3/4", u"[5, 6]", u"[5, 6, 7, 8]"};
    for (const auto& [type, names] : output.types) {
        texts.insert(texts.end(), names.begin(), names.end());
    }
    VObj::CArray<CDescribedSetting> settings;
    for (const CKeyValue& pair : output.pairs) {
        const auto type = std::ranges::find_if(
            output.types, [&](const auto& entry) { return pair.value.starts_with(Settings::TypeLink(entry.first)); });
        if (!pair.key.ends_with(u']') && (type == output.types.end() || !type->second.empty())) {
            settings.push_back({WithAllItems(pair.key), type == output.types.end() ? texts : type->second});
        }
    }
    return settings;
}

/// Gives each setting a value that isn't the default.
void ChangeEverySetting(COptionsObject& options) {
    for (const CDescribedSetting& setting : DescribeSettings(options)) {
        const CKeyValues before = Parser(options).GetChangedKeyValues();
        const auto changes = [&](const VObj::CUnicodeString& key, const VObj::CUnicodeString& text) {
            // A setter may find fault with a value that no user would choose.
            VObj::Swallow<VObj::CInternalError>([&] { Parser(options).ApplyKeyValues({{key, text}}); });
            return Parser(options).GetChangedKeyValues() != before;
        };
        // No text stands for an empty set, which is what is left to those that hold all by default.
        EXPECT_TRUE(std::ranges::any_of(setting.texts, [&](const auto& text) { return changes(setting.key, text); }) ||
                    changes(setting.key + u"[*]", u"false"))
            << "nothing changes " << VObj::ToUtf8(setting.key);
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
        EXPECT_THAT(Parser(*created).GetChangedKeyValues(), IsEmpty());
        EXPECT_FALSE(changed.IsDefault());
        changed.Reset();
        // The profiles of PDF pictures say nothing of black-and-white ones.
        for (const CKeyValue& kept : Parser(changed).GetChangedKeyValues()) {
            EXPECT_THAT(VObj::ToUtf8(kept.key), testing::EndsWith("PictureOptions.PictureOptions.BwQuality"));
            Parser(changed).ApplyKeyValues({{kept.key, u"50"}});
        }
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
        EXPECT_THAT(Parser(*fromSettings).ApplyKeyValues(Parser(changed).GetChangedKeyValues()), IsEmpty());
        ExpectSameStored(*fromSettings, changed);
    });
}

/// Whatever is loaded must also be fit to be shown, stored and copied. Long records consist of those of other classes.
TEST_F(OptionClasses, SurviveDamage) {
    ForEachClass([](const VObj::CUnicodeString& name, COptionsObject& changed) {
        const VObj::CBytes stored = VObj::StoredBytes(changed);
        if (stored.size() > 500) {
            return;
        }
        Tests::ExpectSurvivesDamage(stored, [&](VObj::CArchive& archive) {
            const VObj::CPtr<COptionsObject> loaded = Create(name);
            loaded->Serialize(archive);
            CNamedValue tree;
            CArchiveNode writer = CArchiveNode::Storing(tree);
            loaded->Serialize(writer);
            Parser(*loaded).GetChangedKeyValues();
            VObj::CopyObject(*loaded, *Create(name));
        });
    });
}

}  // namespace
}  // namespace Kavari
