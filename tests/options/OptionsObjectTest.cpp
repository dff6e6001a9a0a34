#include "OptionKernel/OptionsObject.h"

#include "OptionKernel/SignatureArchive.h"
#include "Options/BarcodeBlockOptions.h"
#include "Options/DocumentOptions.h"
#include "Options/OldVersions/OldVersions.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"
#include "support/Warnings.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using testing::ElementsAre;

/// Writes down the notices of one object.
class CObjectNoticeLog final : public IGenericNotifySink {
public:
    CObjectNoticeLog(std::string objectName, std::vector<std::string>& usedLog)
        : name(std::move(objectName)), log(usedLog) {}

    void OnBeforeChange(VObj::IObject&) override { Write("before " + name); }
    void OnAfterChange(VObj::IObject&) override { Write("after " + name); }
    void OnSourceDestroyed(VObj::IObject&, int32_t) override {}

    /// The notice that this listener cannot stand.
    std::string failure;

private:
    std::string name;
    std::vector<std::string>& log;

    void Write(const std::string& notice) {
        log.push_back(notice);
        VObj::Verify(notice != failure);
    }
};

CNamedValue NamedFormOf(ISerializable& object) {
    CNamedValue tree(u"options");
    CArchiveNode node = CArchiveNode::Storing(tree);
    object.Serialize(node);
    return tree;
}

void Load(ISerializable& object, const CNamedValue& tree) {
    CArchiveNode node = CArchiveNode::Loading(tree);
    object.Serialize(node);
}

class OptionsObject : public testing::Test {
protected:
    IDocumentOptions& defaults = Tests::ResetDefaultDocumentOptions();
    VObj::CPtr<CDocumentOptions> root = VObj::Make<CDocumentOptions>();
    ITextDocumentOptions& text = *root->GetTextDocumentOptions();

    OptionsObject() { root->ResetToDefaults(); }
};

class OptionsNotices : public OptionsObject {
protected:
    std::vector<std::string> log;
    CObjectNoticeLog rootLog{"root", log};
    CObjectNoticeLog textLog{"text", log};

    OptionsNotices() {
        root->AddListener(rootLog, 0);
        dynamic_cast<IGenericNotifySource&>(text).AddListener(textLog, 0);
    }
    ~OptionsNotices() override {
        dynamic_cast<IGenericNotifySource&>(text).RemoveListener(textLog);
        root->RemoveListener(rootLog);
    }
    std::vector<std::string> TakeLog() { return std::exchange(log, {}); }
};

TEST_F(OptionsNotices, GoOutOnceForEachOutermostChange) {
    const auto change = ElementsAre("before root", "before text", "after text", "after root");
    text.SetAlternativesQuality(50);
    EXPECT_THAT(TakeLog(), ElementsAre());
    text.SetAlternativesQuality(70);
    EXPECT_THAT(TakeLog(), change);
    text.ResetToDefaults();
    EXPECT_THAT(TakeLog(), change);

    const VObj::CBytes stored = VObj::StoredBytes(text);
    EXPECT_THAT(TakeLog(), ElementsAre());
    VObj::LoadStoredBytes(text, stored, u"stored");
    EXPECT_THAT(TakeLog(), change);
    const CNamedValue named = NamedFormOf(dynamic_cast<ISerializable&>(text));
    EXPECT_THAT(TakeLog(), change);  // as hosts know it of these options
    Load(dynamic_cast<ISerializable&>(text), named);
    EXPECT_THAT(TakeLog(), change);
}

TEST_F(OptionsNotices, LeaveNothingOpenWhenAListenerFails) {
    textLog.failure = "before text";
    EXPECT_INTERNAL_ERROR(text.SetAlternativesQuality(70));
    EXPECT_EQ(text.GetAlternativesQuality(), 50);
    EXPECT_THAT(TakeLog(), ElementsAre("before root", "before text"));

    textLog.failure = "after text";
    const Tests::CWarnings warnings;
    text.SetAlternativesQuality(70);
    EXPECT_EQ(text.GetAlternativesQuality(), 70);
    EXPECT_EQ(warnings.texts.size(), 1u);
    EXPECT_THAT(TakeLog(), ElementsAre("before root", "before text", "after text", "after root"));
}

TEST_F(OptionsNotices, OfAFailedChangeEndWithTheError) {
    VObj::CBytes stored = VObj::StoredBytes(text);
    stored.pop_back();
    EXPECT_ANY_THROW(VObj::LoadStoredBytes(text, stored, u"cut"));
    EXPECT_THAT(TakeLog(), ElementsAre("before root", "before text"));
}

/// Lets go of its options when they are about to change.
class CLastOwner final : public IGenericNotifySink {
public:
    void OnBeforeChange(VObj::IObject&) override {
        log += "before ";
        options = nullptr;
    }
    void OnAfterChange(VObj::IObject&) override { log += "after "; }
    void OnSourceDestroyed(VObj::IObject&, int32_t) override { log += "end"; }

    VObj::CPtr<CTextDocumentOptions> options = VObj::Make<CTextDocumentOptions>();
    std::string log;
};

TEST_F(OptionsObject, LivesUntilItsChangeEnds) {
    CLastOwner owner;
    owner.options->AddListener(owner, 0);
    owner.options->SetAlternativesQuality(70);
    EXPECT_EQ(owner.log, "before after end");
}

TEST_F(OptionsObject, OutlivesItsParent) {
    const auto child = VObj::Make<CTextDocumentOptions>(VObj::Make<CTextDocumentOptions>().Get());
    EXPECT_EQ(child->GetNotifyParent(), nullptr);
    child->SetAlternativesQuality(1);
}

TEST_F(OptionsObject, TellsBuiltInValuesFromDefaults) {
    defaults.GetTextDocumentOptions()->SetAlternativesQuality(10);
    defaults.GetBarcodeBlockOptions()->SetTextCodePage(1251);
    EXPECT_FALSE(root->IsDefault());
    root->ResetToDefaults();
    EXPECT_TRUE(root->IsDefault());
    EXPECT_EQ(text.GetAlternativesQuality(), 10);
    root->Reset();
    EXPECT_EQ(text.GetAlternativesQuality(), 50);

    const auto byName = VObj::CreateObject<IBarcodeBlockOptions>(u"Kavari.BarcodeBlockOptions");
    EXPECT_EQ(byName->GetTextCodePage(), 1251u);
}

TEST_F(OptionsObject, SurvivesEachStoredForm) {
    text.SetAlternativesQuality(-3);
    text.SetAttributes({TTextDocumentOptions::SaveSymbolRects});
    root->GetBarcodeBlockOptions()->SetAttributes({TBarcodeBlockOptions{1}});
    root->GetSynthesisOptions()->SetFontDetectionMode(TFontDetectionMode::ExactPdf);

    const auto fromBytes = VObj::Make<CDocumentOptions>();
    VObj::CopyObject(*root, *fromBytes);
    EXPECT_TRUE(fromBytes->IsEqual(*root));

    root->GetBarcodeBlockOptions()->SetAttributes({});  // text forms have no name for value 1
    for (const char16_t* const name : {u"Kavari.XmlArchive", u"Kavari.JsonArchive"}) {
        const auto archive = VObj::CreateObject<IArchive>(name);
        const auto fromText = VObj::Make<CDocumentOptions>();
        Load(*fromText, archive->Read(archive->Write(NamedFormOf(*root)), u"options", u"options"));
        EXPECT_TRUE(fromText->IsEqual(*root));
    }
}

TEST_F(OptionsObject, LoadsWhatOlderVersionsStored) {
    text.SetAttributes({});
    VObj::CBytes bytes = VObj::StoredBytes(text);
    bytes.front() = 0;
    VObj::LoadStoredBytes(text, bytes, u"version 0");
    EXPECT_TRUE(text.GetAttributes().Has(TTextDocumentOptions::RunLexicalAnalysis));

    using OldVersions::TSynthesisOptionsV2;
    const VObj::CEnumSet<TSynthesisOptionsV2> old{TSynthesisOptionsV2::FastMode,
                                                  TSynthesisOptionsV2::UseDetectWordBackgroundColor};
    defaults.GetSynthesisOptions()->SetPagePoolSize(7);
    ISynthesisOptions& synthesis = *root->GetSynthesisOptions();
    const auto expectTaken = [&synthesis] {
        EXPECT_EQ(synthesis.GetAttributes(), VObj::CEnumSet<TSynthesisOptions>{TSynthesisOptions::FastMode});
        EXPECT_EQ(synthesis.GetDetectWordBackgroundColor(), TThreeStatePropertyValue::Yes);
        synthesis.ResetToDefaults();
    };
    CNamedValue named(u"synthesis");
    named.version = 2;
    named.Add(u"attributes", old);
    Load(dynamic_cast<ISerializable&>(synthesis), named);
    expectTaken();

    bytes = VObj::StoredBytes(synthesis);
    bytes.front() = 2;
    // After both versions and the width of the set; the word background colour at the end is new.
    std::ranges::copy(std::array<uint8_t, 4>{0x02, 0, 0x40, 0}, &bytes[3]);
    bytes.resize(bytes.size() - sizeof(int32_t));
    VObj::LoadStoredBytes(synthesis, bytes, u"version 2");
    EXPECT_EQ(synthesis.GetPagePoolSize(), 7);
    expectTaken();
}

TEST_F(OptionsObject, ForgetsAStoredCodePageThatIsUnknownHere) {
    const auto options = VObj::Make<CBarcodeBlockOptions>();
    EXPECT_INTERNAL_ERROR(options->SetTextCodePage(3));
    options->SetTextCodePage(1251);
    CNamedValue named = NamedFormOf(*options);
    named.items[2].text = u"3";
    Load(*options, named);
    EXPECT_EQ(options->GetTextCodePage(), 0u);
}

// What no class of the library needs alone: parts, an order of their own, values that are built in, groups and checks.

class ISample : public IOptionsBase<TLayoutOptions> {
public:
    KAVARI_OPTION(int32_t, Number);
    KAVARI_OPTION(int32_t, Count);
    KAVARI_OPTION(TFontDetectionMode, Mode);
    virtual ITextDocumentOptions* GetText() const = 0;
};

struct CGroup {
    int32_t number = 1;
    void Serialize(VObj::CArchive& archive) { archive.Serialize(number); }
    void Serialize(CArchiveNode& node) { node.SerializeValue(u"inner", number); }
    friend bool operator==(const CGroup&, const CGroup&) = default;
};
struct CSampleValues : CGroup {
    VObj::CEnumSet<TLayoutOptions> attributes;
    int32_t count = 2;
    TFontDetectionMode mode{};
};

bool IsCount(int32_t& count) {
    return count >= 0;
}

class CSample final : public TOptions<ISample, CSampleValues> {
public:
    using TOptions::TOptions;
    static constinit inline const CSample* defaultObject = nullptr;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(Number, number)
    KAVARI_OPTION_FIELD(Count, count)
    KAVARI_OPTION_FIELD(Mode, mode)
    ITextDocumentOptions* GetText() const override { return text.Get(); }

private:
    VObj::CPtr<CTextDocumentOptions> text = VObj::Make<CTextDocumentOptions>(this);

    const ISample* Defaults() const override { return defaultObject; }
    CValues BuiltIn() const override {
        CValues builtIn;
        builtIn.count = 3;
        return builtIn;
    }
    const COptionTable& Table() const override {
        static constexpr COptionField fields[] = {
            KAVARI_FIELD(Attributes, attributes),
            KAVARI_FIELD(Number, number).NotStored(),
            CFields::Stored<CGroup>(u"group"),
            KAVARI_FIELD(Mode, mode).Counted().SinceNamed(1, EWhenAbsent::Default),
            CFields::Dropped<int32_t>(0, 1),
            KAVARI_FIELD(Count, count)
                .SinceBinary(1, EWhenAbsent::BuiltIn)
                .OnLoad<IsCount>()
                .Test(EDefaultTest::BuiltIn),
            KAVARI_CHILD(Text, text).Part(1).SinceBinary(1, EWhenAbsent::Default),
        };
        static constexpr uint8_t binaryOrder[] = {0, 3, 2, 4, 5, 6};
        static constexpr COptionTable table(
            {.fields = fields, .binaryVersion = 1, .signedVersion = 0, .binaryOrder = binaryOrder});
        return table;
    }
};

// Tables that would lose values don't compile.

struct CTableValues {
    int32_t first = 0;
    int32_t second = 0;
    CGroup withoutForm;
};

template <auto Member>
constexpr COptionField Row(const char16_t* key) {
    constexpr auto set = [](CTableValues& values, const auto& value) { values.*Member = value; };
    return TOptionFields<CTableValues, CTableValues>::Value<Member, Member, set>(key);
}
constexpr auto First = [] { return Row<&CTableValues::first>(u"First"); };
constexpr auto Second = [] { return Row<&CTableValues::second>(u"Second"); };
constexpr auto WithoutForm = [] { return Row<&CTableValues::withoutForm>(u"WithoutForm").NoKey(); };

template <auto... Rows>
concept IsTable = requires {
    typename std::bool_constant<([]() consteval {
        const COptionField fields[] = {Rows()...};
        return COptionTable({.fields = fields, .binaryVersion = 9}).binaryVersion == 9;
    })()>;
};
static_assert(IsTable<First, Second, WithoutForm>);
static_assert(!IsTable<First, WithoutForm>);
static_assert(!IsTable<First, Second, WithoutForm, [] { return Row<&CTableValues::first>(u"Other"); }>);
static_assert(!IsTable<First, Second, [] { return Row<&CTableValues::withoutForm>(u"WithoutForm"); }>);
static_assert(IsTable<First, [] { return Second().Since(9); }, WithoutForm>);
static_assert(!IsTable<First, [] { return Second().Since(10); }, WithoutForm>);
static_assert(!IsTable<First, [] { return Second().Since(300); }, WithoutForm>);

class OptionRows : public testing::Test {
protected:
    VObj::CPtr<CSample> defaults = VObj::Make<CSample>();
    VObj::CPtr<CSample> sample;

    OptionRows() {
        CSample::defaultObject = defaults.Get();
        sample = VObj::Make<CSample>();
    }
    /// Version, empty set, mode, number, and whatever follows.
    static VObj::CBytes Record(uint8_t version, uint8_t mode, VObj::CBytes rest) {
        VObj::CBytes bytes{version, 0, 4, 0, 0, 0, 0, mode, 0, 0, 0, 9, 0, 0, 0};
        bytes.insert(bytes.end(), rest.begin(), rest.end());
        return bytes;
    }
};

TEST_F(OptionRows, SayWhatAnOldRecordLacks) {
    defaults->GetText()->SetAlternativesQuality(5);
    sample->SetCount(8);
    VObj::LoadStoredBytes(*sample, Record(0, 4, {1, 2, 3, 4}), u"version 0");
    EXPECT_EQ(sample->GetMode(), TFontDetectionMode::ExactPdf);
    EXPECT_EQ(sample->GetNumber(), 9);
    EXPECT_EQ(sample->GetCount(), 3);
    EXPECT_EQ(sample->GetText()->GetAlternativesQuality(), 5);
}

TEST_F(OptionRows, RefuseValuesThatCannotBeRight) {
    EXPECT_RAISES(VObj::LoadStoredBytes(*sample, Record(0, 5, {1, 2, 3, 4}), u"mode"), VObj::ERR_BAD_ARCHIVE);
    EXPECT_RAISES(VObj::LoadStoredBytes(*sample, Record(1, 0, {0, 0, 0, 0x80}), u"count"), VObj::ERR_BAD_ARCHIVE);
    EXPECT_EQ(sample->GetCount(), 2);
    CNamedValue named(u"sample");
    named.Add(u"count", int32_t{-1});
    EXPECT_RAISES(Load(*sample, named), VObj::ERR_BAD_ARCHIVE);
}

/// A digest that an older version has stored stays until somebody uses what is new.
TEST_F(OptionRows, AreSignedAsAnOlderVersionWroteThem) {
    const auto sign = [this] {
        VObj::CMemoryFile file;
        CSignatureArchive archive(file, VObj::CArchive::EDirection::Storing);
        sample->Serialize(archive);
        archive.Close();
        return file.Bytes();
    };
    sample->SetNumber(9);
    sample->SetCount(3);
    Tests::ResetDefaultDocumentOptions().GetTextDocumentOptions()->SetAlternativesQuality(7);  // is the host's matter
    const VObj::CBytes old = sign();
    Tests::ResetDefaultDocumentOptions();
    EXPECT_EQ(old, Record(0, 0, {0, 0, 0, 0}));
    sample->SetCount(4);
    const VObj::CBytes changed = sign();
    EXPECT_NE(changed, old);
    sample->GetText()->SetAlternativesQuality(1);
    EXPECT_NE(sign(), changed);
}

TEST_F(OptionRows, DecideWhatIsDefault) {
    EXPECT_FALSE(sample->IsDefault());  // a new object differs from the built-in count
    defaults->SetCount(100);
    sample->Reset();
    EXPECT_TRUE(sample->IsDefault());
    sample->GetText()->SetAlternativesQuality(1);
    EXPECT_FALSE(sample->IsDefault());
}

TEST_F(OptionRows, KeepPartsApart) {
    sample->SetNumber(6);
    sample->GetText()->SetAlternativesQuality(6);
    CNamedValue named(u"sample");
    CArchiveNode node = CArchiveNode::Storing(named);
    sample->SerializeParts(node, 1u << 1);
    ASSERT_EQ(named.items.size(), 1u);
    EXPECT_EQ(named.items.front().name, u"text");
    sample->CopyParts({.options = static_cast<const ISample*>(defaults.Get())}, 1u << 1);
    EXPECT_EQ(sample->GetNumber(), 6);
    EXPECT_EQ(sample->GetText()->GetAlternativesQuality(), 50);
}

}  // namespace
}  // namespace Kavari
