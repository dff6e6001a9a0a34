#include "Foundation/Tools/Base64Coder.h"
#include "OptionKernel/DebugOption/DebugOptionParser.h"
#include "OptionKernel/OptionsObject.h"
#include "options/DescribedSettings.h"
#include "options/StoredOptions.h"
#include "support/Damage.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

/// What holds for every option class that is registered: nothing has to be added here for a new one.
namespace Kavari {
namespace {

using testing::IsEmpty;
using Tests::CDescribedSetting;
using Tests::DescribeSettings;

VObj::CPtr<COptionsObject> Create(const VObj::CUnicodeString& className) {
    return VObj::As<COptionsObject>(VObj::DoCreateObject(className));
}

CDebugOptionParser Parser(COptionsObject& options) {
    return {options, u"Tested"};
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

/// Sets the first of the texts that the setting can have.
void SetOneOf(COptionsObject& options, const VObj::CUnicodeString& key,
              std::initializer_list<VObj::CUnicodeString> texts) {
    std::ranges::any_of(texts, [&](const VObj::CUnicodeString& text) {
        bool isTaken = false;
        VObj::Swallow<VObj::CInternalError>([&] { isTaken = Parser(options).ApplyKeyValues({{key, text}}).empty(); });
        return isTaken;
    });
}

/// Stores the options twice, with values that depend on the settings' keys alone. Numbers and texts differ each time,
/// names from one time or the other if their types have enough.
VObj::CBytes StoreVariedValues(COptionsObject& options) {
    const VObj::CArray<CDescribedSetting> settings = DescribeSettings(options);
    VObj::CBytes stored;
    for (const bool isSecond : {false, true}) {
        for (std::size_t i = 0; i < settings.size(); ++i) {
            const auto& [key, isNamed, texts] = settings[i];
            if (isNamed) {
                SetOneOf(options, key, {texts[i / (isSecond ? texts.size() : 1) % texts.size()]});
            } else {
                const VObj::CUnicodeString number = VObj::UnicodeStr(static_cast<int64_t>(5 + i));
                const VObj::CUnicodeString smallNumber = VObj::UnicodeStr(static_cast<int64_t>(5 + i % 16));
                SetOneOf(options, key, {number, smallNumber, u"[" + number + u", 6]", u"[" + number + u", 6, 7, 8]"});
            }
        }
        const VObj::CBytes once = VObj::StoredBytes(options);
        stored.insert(stored.end(), once.begin(), once.end());
    }
    return stored;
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

/// Rows that changed places, and a new row without a new version, show in the bytes.
TEST_F(OptionClasses, KeepTheirStoredForms) {
    const VeskTools::CBase64Coder coder = VeskTools::CBase64Coder::Standard();
    ForEachClass([&](const VObj::CUnicodeString& name, COptionsObject& options) {
        const VObj::CBytes expected = StoreVariedValues(options);
        const auto* const current = std::ranges::find(Tests::StoredOptions, name, &Tests::CStoredOptions::className);
        EXPECT_TRUE(current != std::end(Tests::StoredOptions) && coder.Decode(current->records) == expected)
            << "{u\"" << VObj::ToUtf8(name) << "\", \"" << coder.Encode(expected) << "\"},";
        for (const Tests::CStoredOptions& entry : Tests::StoredOptions) {
            if (entry.className != name) {
                continue;
            }
            VObj::CMemoryFile file(*coder.Decode(entry.records), u"stored options");
            VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
            const VObj::CPtr<COptionsObject> loaded = Create(name);
            VObj::CBytes stored;
            for (int i = 0; i < 2; ++i) {
                loaded->Serialize(archive);
                const VObj::CBytes once = VObj::StoredBytes(*loaded);
                stored.insert(stored.end(), once.begin(), once.end());
            }
            EXPECT_TRUE(&entry != current || stored == expected);
        }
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
