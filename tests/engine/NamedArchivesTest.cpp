#include "support/Damage.h"
#include "support/Expect.h"

#include <Kavari/NamedArchive.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using VObj::CUnicodeString;
using VObj::CUnicodeStringView;

CUnicodeString Write(CUnicodeStringView archive, const CNamedValue& root) {
    return VObj::CreateObject<IArchive>(archive)->Write(root);
}
CNamedValue Read(CUnicodeStringView archive, CUnicodeStringView text) {
    return VObj::CreateObject<IArchive>(archive)->Read(text, u"options", u"file");
}

VOBJ_ENUM(TColour, 4, Red, Green, Blue = 3);

/// A record with a field of every kind.
struct CSample {
    int32_t number{};
    uint32_t large{};
    bool isOn = false;
    TColour colour = TColour::Red;
    VObj::CSize size{};
    CUnicodeString text{};
    VObj::CArray<CUnicodeString> texts{};
    VObj::CEnumSet<TColour> colours{};
    VObj::COptional<VObj::CEnumSet<TColour>> override{};
    VObj::CMap<CUnicodeString, int32_t> numbers{};
    VObj::CArray<CSample> nested{};

    void Serialize(CArchiveNode& node) {
        node.SerializeVersion(3);
        node.SerializeValue(u"number", number);
        node.SerializeValue(u"large", large);
        node.SerializeValue(u"isOn", isOn);
        node.SerializeValue(u"colour", colour);
        node.SerializeValue(u"size", size);
        node.SerializeValue(u"text", text);
        node.SerializeValue(u"texts", texts);
        node.SerializeValue(u"colours", colours);
        node.SerializeValue(u"override", override);
        node.SerializeValue(u"numbers", numbers);
        node.SerializeValue(u"nested", nested);
    }
    friend bool operator==(const CSample&, const CSample&) = default;
};

CNamedValue Tree(const CSample& sample) {
    CNamedValue root(u"options");
    TNamedForm<CSample>::Write(sample, root);
    return root;
}
CSample Load(const CNamedValue& root, CSample sample = {}) {
    EXPECT_TRUE(TNamedForm<CSample>::Read(root, sample));
    return sample;
}

class NamedArchives : public testing::TestWithParam<const char16_t*> {
protected:
    CSample Reload(const CSample& sample) const { return Load(Read(GetParam(), Write(GetParam(), Tree(sample)))); }
};
INSTANTIATE_TEST_SUITE_P(, NamedArchives, testing::Values(u"Kavari.XmlArchive", u"Kavari.JsonArchive"),
                         [](const auto& test) { return test.index == 0 ? "Xml" : "Json"; });

TEST_P(NamedArchives, KeepEveryValue) {
    CSample sample{-5, 0xFFFFFFFF, true, TColour::Blue, {10, -20}, u"text", {u"", u"a", u" "}, {}, {}, {}, {}};
    sample.colours = {TColour::Red, TColour::Blue};
    sample.override = VObj::CEnumSet<TColour>();
    sample.numbers = {{u"", 1}, {u"key", 2}};
    sample.nested = {CSample{}, sample};
    EXPECT_EQ(Reload(sample), sample);
}

TEST_P(NamedArchives, KeepEveryText) {
    CSample sample;
    for (int unit = 0; unit <= 0xFFFF; ++unit) {
        sample.text += static_cast<char16_t>(unit);
    }
    sample.texts = {u"\t",
                    u" \n ",
                    u"\r\n",
                    CUnicodeString(1, u'\0'),
                    {0xD800},
                    {0xDC00, 0xD800},
                    u"\u241B",
                    u"\u241B0041",
                    u"]]>",
                    u"<a>&amp;</a>",
                    u"\U0001F600",
                    u"\\u0041\"",
                    u"version",
                    u"@version",
                    {0xD83D, 0xD83D, 0xDE00}};
    EXPECT_EQ(Reload(sample), sample);
}

TEST_P(NamedArchives, KeepLargeOnes) {
    CSample sample;
    sample.text = u"a" + CUnicodeString(1'500'000, u'\u0434');
    sample.texts.assign(20'000, u"text");
    EXPECT_TRUE(Reload(sample) == sample);
}

TEST_P(NamedArchives, WriteNothingThatIsTooDeepToRead) {
    const auto nest = [](int depth) {
        CNamedValue tree(u"options");
        tree.kind = EValueKind::Text;
        tree.text = u"innermost";
        for (int i = 1; i < depth; ++i) {
            CNamedValue outer(u"options");
            outer.items.push_back(std::move(tree));
            tree = std::move(outer);
        }
        return tree;
    };
    EXPECT_TRUE(Read(GetParam(), Write(GetParam(), nest(1000))) == nest(1000));
    EXPECT_INTERNAL_ERROR(Write(GetParam(), nest(1001)));
}

TEST_P(NamedArchives, SurviveDamage) {
    CSample sample{1,  2,           true, TColour::Green, {3, 4}, u"\u241B\U0001F600\t", {u"a"}, {TColour::Red},
                   {}, {{u"k", 5}}, {}};
    sample.nested = {CSample{}};
    const VObj::CString text = VObj::ToUtf8(Write(GetParam(), Tree(sample)));
    Tests::ExpectSurvivesDamage(VObj::CBytes(text.begin(), text.end()), [&](VObj::CArchive& archive) {
        const VObj::CBytes bytes = archive.ReadBytes(archive.Remaining());
        const CNamedValue root =
            Read(GetParam(), VObj::FromUtf8({reinterpret_cast<const char*>(bytes.data()), bytes.size()}));
        CSample loaded;
        TNamedForm<CSample>::Read(root, loaded);
    });
}

TEST(XmlArchive, ReadsWhatPeopleWrite) {
    const CNamedValue root = Read(u"Kavari.XmlArchive",
                                  u"\uFEFF<?xml version='1.0' encoding='windows-1251'?>\r\n"
                                  u"<!-- mine --><options user='me'>\r\n"
                                  u"  <unknown><item/><deeper>x</deeper></unknown>\r\n"
                                  u"  <isOn>1</isOn><text><![CDATA[a < b]]> &#x434;</text>\r\n"
                                  u"  <texts>\r\n  <!-- none --></texts>\r\n"
                                  u"  <colours><clear><item>red</item></clear>"
                                  u"<set><item>Blue</item></set></colours>\r\n"
                                  u"</options>\r\n");
    const CSample sample = Load(root, {.number = 7, .texts = {u"old"}, .colours = {TColour::Red, TColour::Green}});
    EXPECT_EQ(sample,
              (CSample{.number = 7, .isOn = true, .text = u"a < b д", .colours = {TColour::Green, TColour::Blue}}));
}

TEST(JsonArchive, ReadsWhatPeopleWrite) {
    const CNamedValue root = Read(u"Kavari.JsonArchive",
                                  uR"({"unknown": [null, 1e99, {"a": 12345678901234567890}],
        "isOn": true, "text": "a \u0434", "large": 4294967295, "texts": [], "override": {},
        "colours": {"clear": ["red", "Blue"], "set": ["Blue"]}})");
    const CSample sample = Load(root, {.number = 7,
                                       .texts = {u"old"},
                                       .colours = {TColour::Red, TColour::Green},
                                       .override = VObj::CEnumSet<TColour>()});
    EXPECT_EQ(sample, (CSample{.number = 7,
                               .large = 0xFFFFFFFF,
                               .isOn = true,
                               .text = u"a д",
                               .colours = {TColour::Green, TColour::Blue}}));
}

TEST(NamedForms, LeaveOutWhatHasNoName) {
    CSample sample{.colour = static_cast<TColour>(2),
                   .colours = {TColour::Blue, static_cast<TColour>(1), static_cast<TColour>(2)}};
    const CSample loaded = Load(Tree(sample), {.colour = TColour::Green});
    EXPECT_EQ(loaded, (CSample{.colour = TColour::Green, .colours = {TColour::Green, TColour::Blue}}));
}

TEST(NamedForms, WithAnEmptyNameStandInTheSameNode) {
    CSample sample{.number = 5};
    CNamedValue root(u"options");
    EXPECT_TRUE(CArchiveNode::Storing(root).SerializeValue(u"", sample));
    EXPECT_EQ(root, Tree(sample));
    CSample loaded;
    EXPECT_TRUE(CArchiveNode::Loading(root).SerializeValue(u"", loaded));
    EXPECT_EQ(loaded, sample);
}

/// The name that a refused text is reported under.
CUnicodeString RefusedName(CUnicodeStringView archive, CUnicodeStringView text) {
    try {
        Load(Read(archive, text));
    } catch (const VObj::CCheckException& exception) {
        EXPECT_TRUE(exception.Is(VObj::ERR_BAD_ARCHIVE));
        return exception.Parameters()[0];
    }
    return u"nothing";
}

TEST(NamedForms, NameTheItemThatIsRefused) {
    for (const auto& [value, name] : std::initializer_list<std::pair<CUnicodeStringView, CUnicodeStringView>>{
             {u"\"number\": 2147483648", u"number"},
             {u"\"number\": 1.5", u"number"},
             {u"\"number\": true", u"number"},
             {u"\"isOn\": 2", u"isOn"},
             {u"\"colour\": \"Black\"", u"colour"},
             {u"\"size\": \"[1]\"", u"size"},
             {u"\"text\": []", u"text"},
             {u"\"texts\": \"text\"", u"texts"},
             {u"\"texts\": {\"a\": \"b\"}", u"texts"},
             {u"\"colours\": [\"Red\", \"Black\"]", u"colours"},
             {u"\"numbers\": [{\"key\": \"a\"}]", u"numbers"},
             {u"\"nested\": [[1]]", u"nested"},
             {u"\"@version\": -1", u"options"}}) {
        EXPECT_EQ(RefusedName(u"Kavari.JsonArchive", u"{" + CUnicodeString(value) + u"}"), name) << VObj::ToUtf8(value);
    }
    EXPECT_RAISES(Load(Read(u"Kavari.JsonArchive", u"{\"@version\": 4}")), VObj::ERR_BAD_ARCHIVE_VERSION);
}

TEST(NamedForms, RefuseTextsThatAreNotWellFormed) {
    const auto repeat = [](CUnicodeStringView text, int count) {
        CUnicodeString result;
        for (int i = 0; i < count; ++i) {
            result += text;
        }
        return result;
    };
    for (const CUnicodeString& text : std::initializer_list<CUnicodeString>{
             u"", u"text", u"<other/>", u"<options>", u"<options/><options/>", u"<options>a<b/></options>",
             u"<options version='x'/>", u"<options>&a;</options>", u"<options>\u0001</options>",
             u"<!DOCTYPE options [<!ENTITY a SYSTEM 'file:///etc/passwd'>]><options><text>&a;</text></options>",
             u"<!DOCTYPE options [<!ENTITY a 'aa'><!ENTITY b '&a;&a;'>]><options><text>&b;</text></options>",
             u"<options>" + repeat(u"<a>", 1'000'000)}) {
        EXPECT_EQ(RefusedName(u"Kavari.XmlArchive", text), u"file") << VObj::ToUtf8(text.substr(0, 80));
    }
    for (const CUnicodeString& text : std::initializer_list<CUnicodeString>{
             u"", u"{", u"{}{}", u"{\"a\":}", u"{\"a\":1,}", u"{'a':1}", u"\"\\ud800\"", u"{\"@version\":1.5}",
             repeat(u"[", 1'000'000), repeat(u"{\"a\":", 1'000'000)}) {
        EXPECT_EQ(RefusedName(u"Kavari.JsonArchive", text), u"file") << VObj::ToUtf8(text.substr(0, 80));
    }
}

}  // namespace
}  // namespace Kavari
