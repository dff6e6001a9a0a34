/*
 * Checks that options can be changed by textual pairs of key and value, and that changed options
 * can be listed as such pairs again. The first tests send one pair at a time to fresh document
 * options and compare a short text that sums up the outcome. The later ones put a single value of
 * some type into a small object with its own parser, so that the textual form of each type is
 * tried without real options. A listing holds the differences from a default, so applying it to an
 * object that still has the default must give the value back.
 */
#include "OptionKernel/DebugOption/DebugOptionParser.h"
#include "OptionKernel/DebugOption/SettingForm.h"
#include "Options/DocumentOptions.h"
#include "support/DocumentOptions.h"
#include "support/Expect.h"

namespace Kavari {
namespace {

using testing::ElementsAre;

class KeyValues : public testing::Test {
protected:
    /// What a pair does to new document options, as "Key = value" for each change, or "returned".
    static std::string Apply(VObj::CUnicodeStringView key, VObj::CUnicodeStringView value) {
        Tests::ResetDefaultDocumentOptions();
        const auto options = VObj::Make<CDocumentOptions>();
        options->Reset();
        const CKeyValues pairs{{VObj::CUnicodeString(key), VObj::CUnicodeString(value)}};
        const CKeyValues returned = options->ApplyKeyValues(pairs);
        // An empty result is a third outcome: the pair was neither handed back nor did it change
        // anything. This is how pairs for others show up, and also values equal to the default.
        std::string changes = returned == pairs ? "returned" : "";
        for (const CKeyValue& change : options->GetChangedKeyValues()) {
            // Keeps what follows the last dot of the key, so
            // "Kavari.Options.TextDocumentOptions.AlternativesQuality" becomes
            // "AlternativesQuality". Without a dot, rfind gives npos, npos + 1 wraps to 0, and the
            // whole key stays.
            changes += (changes.empty() ? "" : "; ") + VObj::ToUtf8(change.key.substr(change.key.rfind(u'.') + 1)) +
                       " = " + VObj::ToUtf8(change.value);
        }
        return changes;
    }
};

TEST_F(KeyValues, ReachTheFieldThatTheKeyNames) {
    const std::string isSet = "AlternativesQuality = 70";
    EXPECT_EQ(Apply(u"Kavari.Options.TextDocumentOptions.AlternativesQuality", u"70"), isSet);
    // Case is ignored in "Options" and in the field name, but not in "Kavari" or in the name of
    // the type, as the lower-case spellings of those below show.
    EXPECT_EQ(Apply(u"Kavari.OPTIONS.TextDocumentOptions.alternativesquality", u"70"), isSet);
    // Empty parts, between two dots or after the last one, are skipped.
    EXPECT_EQ(Apply(u"Kavari..Options..TextDocumentOptions.AlternativesQuality.", u"70"), isSet);
    // Pairs for others
    EXPECT_EQ(Apply(u"kavari.Options.TextDocumentOptions.AlternativesQuality", u"70"), "");
    EXPECT_EQ(Apply(u"KavariX.Options.TextDocumentOptions.AlternativesQuality", u"70"), "");
    EXPECT_EQ(Apply(u"Kavari.Library.AlternativesQuality", u"70"), "");
    // Pairs for nobody
    EXPECT_EQ(Apply(u"Kavari", u"70"), "returned");
    // From here on the key is known to be meant for these options, so a pair that finds no field,
    // or whose value can't be read, is handed back and not silently dropped.
    EXPECT_EQ(Apply(u"Kavari.Options", u"70"), "returned");
    EXPECT_EQ(Apply(u"Kavari.Options.TextDocumentOptions", u"70"), "returned");
    EXPECT_EQ(Apply(u"Kavari.Options.AlternativesQuality", u"70"), "returned");
    EXPECT_EQ(Apply(u"Kavari.Options.textdocumentoptions.AlternativesQuality", u"70"), "returned");
    EXPECT_EQ(Apply(u"Kavari.Options.TextDocumentOptions.AlternativesQuality", u"much"), "returned");
}

TEST_F(KeyValues, ChangeSetsAsAWholeOrByMembers) {
    const auto apply = [](const char16_t* members, const char16_t* value) {
        return Apply(u"Kavari.Options.BarcodeBlockOptions.AllowedSupplementTypes" + VObj::CUnicodeString(members),
                     value);
    };
    // The default holds all members, as "*" below changes nothing, so a list shows up as the
    // members that it removes. TwoDigit and FiveDigit stay here and only NotFound is reported. An
    // unknown name is skipped as long as a known one stands beside it.
    EXPECT_EQ(apply(u"", u" { twodigit , FiveDigit, Unknown } "), "AllowedSupplementTypes[NotFound] = false");
    EXPECT_EQ(apply(u"", u"TwoDigit"), "AllowedSupplementTypes[NotFound,FiveDigit] = false");
    EXPECT_EQ(apply(u"[NotFound, Unknown]", u"False"), "AllowedSupplementTypes[NotFound] = false");
    EXPECT_EQ(apply(u"[*]", u"false"), "AllowedSupplementTypes[*] = false");
    EXPECT_EQ(apply(u"", u"*"), "");
    // Brackets without a single known name are refused, and so are an unclosed list and two lists
    // in a row. "[1.5]" has a dot inside the brackets, where it must not pass for a separator of
    // the key.
    for (const char16_t* const members : {u"[", u"[]", u"[ , ]", u"[Unknown]", u"[TwoDigit][FiveDigit]", u"[1.5]"}) {
        EXPECT_EQ(apply(members, u"false"), "returned") << VObj::ToUtf8(members);
    }
    // Without brackets the value is a list of names, so "true" is just an unknown name. Neither
    // "{}" nor empty text makes the set empty; "[*]" with "false" does.
    for (const char16_t* const value : {u"", u"{}", u"{TwoDigit", u"Unknown", u"true"}) {
        EXPECT_EQ(apply(u"", value), "returned") << VObj::ToUtf8(value);
    }
    EXPECT_EQ(apply(u"[TwoDigit]", u"maybe"), "returned");
    EXPECT_EQ(apply(u"[TwoDigit]", u"null"), "returned");
}

TEST_F(KeyValues, LetTheSettersRefusalOut) {
    // The text is a readable number, so it gets as far as the setter. The setter's error must come
    // out and not be turned into a returned pair.
    EXPECT_INTERNAL_ERROR(Apply(u"Kavari.Options.BarcodeBlockOptions.TextCodePage", u"3"));
}

/// An object with one setting, "Field".
template <class T>
struct TField final : IDebugOptionObject {
    T value;
    T defaultValue;
    // Together with the field's name this makes the full key "Kavari.Test.Field", which Apply has
    // to spell in the same way.
    CDebugOptionParser parser{*this, u"Test"};

    TField(T fieldValue, T fieldDefault) : value(std::move(fieldValue)), defaultValue(std::move(fieldDefault)) {}
    bool Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output) override {
        // Listing, applying and describing all pass through this one call, which is why it gets
        // both the value and its default.
        return Settings::Process(u"Field", request, depth, output, value, defaultValue);
    }
    bool Apply(VObj::CUnicodeStringView members, VObj::CUnicodeStringView text) {
        return parser.ProcessKeyValue(
            {u"Kavari.Test.Field" + VObj::CUnicodeString(members), VObj::CUnicodeString(text)});
    }
};

/// The changes between any two of the values must turn the one into the other.
template <class T>
void ExpectChangesCarry(const std::vector<T>& values) {
    for (const T& from : values) {
        for (const T& to : values) {
            // The value that is wanted is set against the starting value as default, so the listed
            // changes are just the way from `from` to `to`.
            TField<T> source(to, from);
            TField<T> target(from, from);
            const CKeyValues changes = source.parser.GetChangedKeyValues();
            EXPECT_EQ(changes.empty(), to == from);
            EXPECT_THAT(target.parser.ApplyKeyValues(changes), ElementsAre());
            // With `to` as the default, an empty listing proves that the target has arrived there.
            EXPECT_THAT(TField<T>(target.value, to).parser.GetChangedKeyValues(), ElementsAre());
        }
    }
}

TEST(SettingForm, ListsChangesThatCanBeAppliedAgain) {
    using CTypes = VObj::CEnumSet<TBarcodeSupplementType>;
    using COptionalTypes = COptionalEnumSet<TBarcodeSupplementType>;
    const CTypes all = CTypes::All();
    const CTypes one{TBarcodeSupplementType::TwoDigit};

    // Characters that are easily lost or misread in text: a blank, a digit, separators and a
    // control character.
    ExpectChangesCarry<char16_t>({u'\t', u'5', u';', u'.', 0x4E00, 1});
    ExpectChangesCarry<VObj::CUnicodeString>({u"", u" ", u"a.b[c],{d}", u"true"});
    ExpectChangesCarry<VObj::CInterval>({{}, {-1, 300}});
    ExpectChangesCarry<CColor>({{}, {0xFFFFFFFF}});
    ExpectChangesCarry<VObj::COptional<uint8_t>>({std::nullopt, 0, 255});
    ExpectChangesCarry<VObj::COptional<TBarcodeOrientation>>({std::nullopt, TBarcodeOrientation::DownToTop});
    ExpectChangesCarry<CTypes>({{}, one, all});
    ExpectChangesCarry<VObj::COptional<CTypes>>({std::nullopt, CTypes(), one, all});
    // The first set holds the values and the second tells which of them are specified. {one, all}
    // turns TwoDigit on and the others off, while {{}, one} turns TwoDigit off and leaves the
    // others open.
    ExpectChangesCarry<COptionalTypes>({{}, {one, all}, {all, all}, {{}, one}});
    ExpectChangesCarry<Settings::CNames>({{u"Arial"}, {u"Courier New", u"Arial"}, {u"a.b", u"c[d]", u"{e"}});
}

TEST(SettingForm, LeavesOutWhatNoSettingCanCarry) {
    EXPECT_THAT(TField<TBarcodeBlockOptions>({}, {}).parser.GetChangedKeyValues(), ElementsAre());
    // This value differs from its default and still nothing is listed: a change without a textual
    // form is left out.
    EXPECT_THAT(TField<TBarcodeBlockOptions>(TBarcodeBlockOptions{1}, {}).parser.GetChangedKeyValues(), ElementsAre());
    // The comma in "a,b" would split it into two names on reading, so only "c" is listed.
    TField<Settings::CNames> names({u"a,b", u"c"}, {});
    EXPECT_THAT(names.parser.GetChangedKeyValues(), ElementsAre(CKeyValue{u"Kavari.Test.Field", u"{c}"}));
}

TEST(SettingForm, TellsUnspecifiedFromEmpty) {
    using CModes = VObj::CEnumSet<TSkewSearchMode>;
    TField<VObj::COptional<CModes>> modes({}, {});
    // Naming one member, even with "false", makes the whole set specified. It goes from
    // unspecified to empty, which is not the same.
    EXPECT_TRUE(modes.Apply(u"[ByFFT]", u"false"));
    EXPECT_EQ(modes.value, CModes());
    // This type is unspecified only as a whole, so "null" is refused for a single member. The word
    // must also be in lower case.
    EXPECT_FALSE(modes.Apply(u"[ByFFT]", u"null"));
    EXPECT_FALSE(modes.Apply(u"", u"NULL"));
    EXPECT_TRUE(modes.Apply(u"", u"null"));
    EXPECT_EQ(modes.value, std::nullopt);

    TField<COptionalEnumSet<TImagePreprocessOperations>> operations({}, {});
    EXPECT_TRUE(operations.Apply(u"[OverrideImageSize]", u"true"));
    // The name OverrideImageSize in the key reaches the member SuggestPageSize.
    EXPECT_EQ(operations.value.Get(TImagePreprocessOperations::SuggestPageSize), true);
    EXPECT_EQ(operations.value.Get(TImagePreprocessOperations::Invert), std::nullopt);
    // A list without brackets specifies every member: Invert becomes true, and SuggestPageSize
    // goes from true to false because it isn't named.
    EXPECT_TRUE(operations.Apply(u"", u"{Invert}"));
    EXPECT_EQ(operations.value.Get(TImagePreprocessOperations::SuggestPageSize), false);
    EXPECT_TRUE(operations.Apply(u"[*]", u"null"));
    EXPECT_TRUE(operations.value.specified.IsEmpty());
}

TEST(SettingForm, DescribesTypes) {
    const auto describe = [](auto value) {
        CDebugOptionOutput output;
        // Value and default are equal, so a listing of changes would be empty; a description still
        // has to come out.
        TField(value, value).Process({.mode = TDebugOptionMode::Describe, .value = {}, .path = {}}, 0, output);
        return output;
    };
    const CDebugOptionOutput set = describe(VObj::CEnumSet<TTextDocumentOptions>());
    EXPECT_THAT(set.pairs,
                ElementsAre(CKeyValue{u"Field", u"[TTextDocumentOptions](#ttextdocumentoptions)\\+"},
                            CKeyValue{u"Field[[TTextDocumentOptions](#ttextdocumentoptions)\\+]", u"true | false"}));
    EXPECT_EQ(set.types.at(u"TTextDocumentOptions").size(), 7u);
    EXPECT_THAT(describe(VObj::COptional<CColor>()).pairs, ElementsAre(CKeyValue{u"Field", u"unsigned long | null"}));
    EXPECT_THAT(describe(Settings::CNames()).pairs,
                ElementsAre(CKeyValue{u"Field", u"CUnicodeString\\+"},
                            CKeyValue{u"Field[CUnicodeString\\+]", u"true | false"}));
}

}  // namespace
}  // namespace Kavari
