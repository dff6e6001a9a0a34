#include "Library/KavariOptions.h"

#include "Foundation/DelayLoadProfile.h"
#include "support/Expect.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Modules/Module.h>

#include <functional>

namespace Kavari {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Attributes = VObj::CEnumSet<TKavariOptions>;

/// Writes down the notices and does what a test asks for in them.
class CListener final : public IGenericNotifySink {
public:
    CListener(std::string listenerName, std::vector<std::string>& usedLog)
        : name(std::move(listenerName)), log(usedLog) {}

    void OnBeforeChange(VObj::IObject&) override {
        log.push_back("before " + name);
        std::exchange(onNextChange, [] {})();
    }
    void OnAfterChange(VObj::IObject&) override { log.push_back("after " + name); }
    void OnSourceDestroyed(VObj::IObject&, int32_t index) override {
        log.push_back("end " + name + " " + std::to_string(index));
    }

    std::function<void()> onNextChange = [] {};

private:
    std::string name;
    std::vector<std::string>& log;
};

class KavariOptions : public testing::Test {
protected:
    std::vector<std::string> log;
    CListener first{"1", log};
    CListener second{"2", log};
    VObj::CPtr<CKavariOptions> options = VObj::Make<CKavariOptions>();

    std::vector<std::string> TakeLog() { return std::exchange(log, {}); }

    /// Applies one setting of the engine options; answers whether it was recognised.
    bool Set(VObj::CUnicodeStringView key, VObj::CUnicodeStringView value) {
        const CKeyValue pair{u"Kavari.Library." + VObj::CUnicodeString(key), VObj::CUnicodeString(value)};
        return options->ApplyKeyValues({pair}).empty();
    }
    /// The changed settings but for the names and folders, which always count as changed.
    CKeyValues ListChanges() {
        options->SetUserName(u"");
        options->SetProgramName(u"");
        options->SetAppResourceFolder(u"");
        CKeyValues changes = options->GetChangedKeyValues();
        std::erase_if(changes, [](const CKeyValue& pair) { return pair.key == u"Kavari.Library.WorkstationName"; });
        return changes;
    }
};

TEST_F(KavariOptions, IsOneObjectThatKnowsWhoWorks) {
    EXPECT_EQ(GetKavariOptions(), GetKavariOptions());
    EXPECT_THAT(options->GetUserName(), testing::Not(IsEmpty()));
    EXPECT_THAT(options->GetWorkstationName(), testing::Not(IsEmpty()));
    EXPECT_EQ(options->GetProgramName(), u"Kavari");
    EXPECT_EQ(options->GetAppResourceFolder(), VObj::FileSystem::GetBinariesDir());
    EXPECT_EQ(options->GetAttributes(),
              (Attributes{TKavariOptions::AutomaticallyConvertOldBatches, TKavariOptions::NoLanguageRestrictions}));
}

TEST_F(KavariOptions, AlwaysNamesTheWorkstation) {
    const VObj::CUnicodeString name = options->GetWorkstationName();
    options->SetWorkstationName(u"desk");
    EXPECT_EQ(options->GetWorkstationName(), u"desk");
    options->SetWorkstationName(u"");
    EXPECT_EQ(options->GetWorkstationName(), name);
}

TEST_F(KavariOptions, AnnouncesChangesOnly) {
    options->AddListener(first, 0);
    options->SetUserName(VObj::CUnicodeString(options->GetUserName()));
    options->ResetMemoryConsumptionPolicy();
    EXPECT_THAT(TakeLog(), IsEmpty());

    const std::vector<std::string> once{"before 1", "after 1"};
    options->SetUserName(u"Anna");
    EXPECT_EQ(TakeLog(), once);
    options->SetUserName(u"anna");
    EXPECT_EQ(TakeLog(), once);
    options->SetMemoryConsumptionPolicy(TMemoryConsumptionPolicy::Minimal);
    EXPECT_EQ(TakeLog(), once);
    options->SetMemoryConsumptionPolicy(TMemoryConsumptionPolicy::Minimal);
    EXPECT_THAT(TakeLog(), IsEmpty());

    options->SetStringList({u"b", u"B", u"ab", u"a"}, {});
    options->SetStringList({u"a", u"ab", u"b", u"B"}, {TStringListFlags::GroupLanguages});
    EXPECT_EQ(TakeLog().size(), 4u);
    VObj::CArray<VObj::CUnicodeString> list;
    VObj::CEnumSet<TStringListFlags> flags;
    options->GetStringList(list, flags);
    EXPECT_THAT(list, ElementsAre(u"B", u"a", u"ab", u"b"));
    EXPECT_TRUE(flags.Has(TStringListFlags::GroupLanguages));

    options = nullptr;
    EXPECT_THAT(TakeLog(), ElementsAre("end 1 0"));
}

TEST_F(KavariOptions, TellsEverybodyOfChangesMadeByListeners) {
    options->AddListener(first, 1);
    options->AddListener(second, 0);
    first.onNextChange = [&] { options->SetProgramName(u"Scan"); };
    options->SetUserName(u"Anna");
    EXPECT_THAT(TakeLog(), ElementsAre("before 1", "before 1", "before 2", "after 1", "after 2",  // the program
                                       "before 2", "after 1", "after 2"));

    first.onNextChange = [&] { options->RemoveListener(second); };
    options->SetUserName(u"Bert");
    EXPECT_THAT(TakeLog(), ElementsAre("before 1", "after 1"));
}

TEST_F(KavariOptions, TravelsToAnotherProcessButForWhatBelongsToThisOne) {
    options->SetUserName(u"Anna");
    options->SetWorkstationName(u"desk");
    options->SetProgramName(u"Scan");
    options->SetAttributes({TKavariOptions::BarcodesProhibited});
    options->SetStringList({u"German"}, {TStringListFlags::UserLanguages});
    options->SetParentWindow(0x123456789A);
    options->SetWordCustomDictionaryPath(u"/words");
    options->SetSignificantBlocks({TBlockType::Table});
    options->SetMemoryConsumptionPolicy(TMemoryConsumptionPolicy::Extended);
    options->SetAppResourceFolder(u"/here");

    const auto other = VObj::Make<CKavariOptions>();
    other->AddListener(first, 0);
    const VObj::CBytes stored = VObj::StoredBytes(*options);
    EXPECT_THROW(VObj::LoadStoredBytes(*other, std::span(stored).first(stored.size() - 1), u"cut"),
                 VObj::CFileException);
    EXPECT_THAT(TakeLog(), IsEmpty());
    VObj::LoadStoredBytes(*other, stored, u"task");
    EXPECT_THAT(TakeLog(), ElementsAre("before 1", "after 1"));
    EXPECT_EQ(VObj::StoredBytes(*other), stored);
    EXPECT_EQ(other->GetUserName(), u"Anna");
    EXPECT_EQ(other->GetActiveParentWindow(), 0x123456789Au);
    EXPECT_EQ(other->GetMemoryConsumptionPolicy(), TMemoryConsumptionPolicy::Extended);
    EXPECT_EQ(other->GetAppResourceFolder(), VObj::FileSystem::GetBinariesDir());
}

TEST_F(KavariOptions, LoadTheModulesThatTheHostLists) {
    const auto path = VObj::FileSystem::ReplaceExt(VObj::FileSystem::GetEXEFileName(), u"dlp");
    VObj::FileSystem::RemoveIgnoreErrors(path);  // of a run that was killed
    EXPECT_THROW(options->LoadDelayLoadProfileModules(), VObj::CFileException);
    {
        VObj::CFile file(path, VObj::EOpen::Create);
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        archive.Store(VObj::DelayLoad::CProfile{.modules = {{.name = u"Ordered.so"}}});
        archive.Close();
    }
    options->LoadDelayLoadProfileModules();
    VObj::FileSystem::Remove(path);
    EXPECT_THAT(VObj::GetRegisteredClassesNames(), testing::Contains(u"Ordered.Gamma"));
    VObj::UnloadModule(u"Ordered.so");
}

TEST_F(KavariOptions, AreSetByPairs) {
    using enum TKavariOptions;
    struct {
        VObj::CUnicodeStringView key;
        VObj::CUnicodeStringView value;
        bool isRecognised;
        Attributes attributes;
    } const cases[] = {
        {u"Attributes", u"{SingleUserBatches, barcodesprohibited}", true, {SingleUserBatches, BarcodesProhibited}},
        {u"Attributes", u"{PdfProfileProhibited", false, {SingleUserBatches, BarcodesProhibited}},
        {u"Attributes", u"Nothing", false, {SingleUserBatches, BarcodesProhibited}},
        {u"Attributes", u"Nothing,NoLanguageRestrictions", true, {NoLanguageRestrictions}},
        {u"attributes[SingleUserBatches]", u"true", true, {SingleUserBatches, NoLanguageRestrictions}},
        {u"Attributes[NoLanguageRestrictions]", u"false", true, {SingleUserBatches}},
        {u"Attributes[SingleUserBatches][BarcodesProhibited]", u"false", false, {SingleUserBatches}},
        {u"Attributes.Deeper", u"*", false, {SingleUserBatches}},
    };
    for (const auto& [key, value, isRecognised, attributes] : cases) {
        EXPECT_EQ(Set(key, value), isRecognised) << VObj::ToUtf8(key) << "=" << VObj::ToUtf8(value);
        EXPECT_EQ(options->GetAttributes(), attributes) << VObj::ToUtf8(key) << "=" << VObj::ToUtf8(value);
    }

    EXPECT_TRUE(Set(u"MemoryConsumptionPolicy", u"low"));
    EXPECT_FALSE(Set(u"MemoryConsumptionPolicy", u"NULL"));
    EXPECT_EQ(options->GetMemoryConsumptionPolicy(), TMemoryConsumptionPolicy::Low);
    EXPECT_TRUE(Set(u"MemoryConsumptionPolicy", u"null"));
    EXPECT_EQ(options->GetMemoryConsumptionPolicy(), std::nullopt);
}

TEST_F(KavariOptions, AreSetByTheTextOfATask) {
    const CKeyValues unrecognised = options->ApplyTaskOptionsText(
        u"Kavari.Library.UserName= Anna=1 \r\n"
        u" Kavari.Library.ProgramName =first\n\n"
        u"Kavari.Library.Colour=red\n"
        u"Kavari.Options.Attributes=*\n"
        u"no option\n"
        u"Kavari.Library.ProgramName=last");
    EXPECT_THAT(unrecognised, ElementsAre(CKeyValue{u"Kavari.Library.Colour", u"red"}));
    EXPECT_EQ(options->GetUserName(), u" Anna=1 ");
    EXPECT_EQ(options->GetProgramName(), u"last");
    EXPECT_THAT(options->ApplyHostKeyValues(), IsEmpty());
}

TEST_F(KavariOptions, ListWhatChanged) {
    EXPECT_THAT(ListChanges(), IsEmpty());
    EXPECT_TRUE(Set(u"SignificantBlocks", u"*"));
    options->SetMemoryConsumptionPolicy(TMemoryConsumptionPolicy::Normal);
    const CKeyValues changes = ListChanges();
    EXPECT_THAT(
        changes,
        ElementsAre(CKeyValue{u"Kavari.Library.SignificantBlocks[Container,CheckmarkGroup,SeparatorGroup]", u"true"},
                    CKeyValue{u"Kavari.Library.MemoryConsumptionPolicy", u"Normal"}));

    options = VObj::Make<CKavariOptions>();
    EXPECT_THAT(options->ApplyKeyValues(changes), IsEmpty());
    EXPECT_EQ(ListChanges(), changes);
}

}  // namespace
}  // namespace Kavari
