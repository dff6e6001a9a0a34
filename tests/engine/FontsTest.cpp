#include "support/Expect.h"
#include "support/Files.h"

#include <Fonts/IFontServices.h>

#include <VObj/Errors/FontErrors.h>
#include <VObj/Modules/ClassRegistry.h>

#include <numeric>

namespace Fonts {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr CFontStyle Plain{};
constexpr CFontStyle Bold{.isBold = true};
constexpr const char* LiberationFolder = "/usr/share/fonts/truetype/liberation2/";

class FontFiles : public testing::Test {
protected:
    FontFiles() {
        services->SetCacheFolder(folder / u"cache");
        system = services->GetFactory(EBuiltInFonts::OfSystem);
    }
    ~FontFiles() override { services->SetCacheFolder(oldCache); }

    VObj::CPtr<IFontFactory> FontsOf(VObj::CUnicodeStringView name, VObj::CPtr<IFontFactory> base = nullptr) {
        return services->CreateFactory(folder / name, std::move(base));
    }
    /// Puts an installed font, changed or not, into a folder of the test's.
    void AddFont(VObj::CUnicodeStringView to, const std::string& file,
                 const std::function<void(std::string&)>& change = {}) {
        std::string bytes = Tests::ReadText(VObj::FromUtf8(LiberationFolder + file));
        if (change) {
            change(bytes);
        }
        VObj::FileSystem::MakeDir(folder / to);
        Tests::WriteText(VObj::FileSystem::MergePath(folder / to, VObj::FromUtf8(file)), bytes);
    }
    static VObj::CPtr<IFilteredFontFactory> Filter(VObj::CPtr<IFontFactory> source,
                                                   VObj::CArray<VObj::CUnicodeString> names) {
        const auto filter = VObj::CreateObject<IFilteredFontFactory>(u"FontSupport.FilteredFontFactory");
        filter->SetSource(std::move(source));
        filter->SetFontNames(std::move(names));
        return filter;
    }
    static std::string FileName(const VObj::CPtr<IFont>& font) { return font ? font->GetPostScriptName() : "none"; }
    static double Measure(const IFont& font, VObj::CUnicodeStringView text) {
        const auto glyphs = font.Shape(text);
        return std::accumulate(glyphs.begin(), glyphs.end(), 0.0,
                               [](double sum, const CGlyph& glyph) { return sum + glyph.advance; });
    }

    const Tests::CTestFolder folder;
    const VObj::CPtr<ICachedFontServices> services =
        VObj::CreateObject<ICachedFontServices>(u"FontSupport.CacheFontServices");
    const VObj::CUnicodeString oldCache = services->GetCacheFolder();
    VObj::CPtr<IFontFactory> system;
};

TEST_F(FontFiles, StandInOnlyWhereLettersAreAsWide) {
    const struct {
        const char16_t* name;
        CFontStyle style;
        const char* found;
    } cases[] = {
        {u"Arial", Bold, "LiberationSans-Bold"},
        {u"Times New Roman", {.isItalic = true}, "LiberationSerif-Italic"},
        {u"ABCDEF+TimesNewRomanPS-BoldMT", Bold, "LiberationSerif-Bold"},
        {u"Courier New", Plain, "LiberationMono"},
        {u"dejavu sans condensed", Plain, "DejaVuSansCondensed"},
        {u"Verdana", Plain, "DejaVuSans"},
        {u"Nonsense", Plain, "none"},
        {u"", Plain, "none"},
    };
    for (const auto& [name, style, found] : cases) {
        const auto font = system->FindFont(name, style);
        EXPECT_EQ(FileName(font), found);
        EXPECT_TRUE(!font || font->GetName() == name);
    }
    const auto arial = system->FindFont(u"Arial", Plain);
    EXPECT_NEAR(Measure(*arial, u"Wide ij"), 944 + 222 + 556 + 556 + 278 + 222 + 222, 1);
    EXPECT_NEAR(arial->GetMetrics().capHeight, 716, 30);
    EXPECT_EQ(system->FindFont(u"Arial", Plain), arial);
    EXPECT_FALSE(VObj::FileSystem::List(folder / u"cache").empty());

    const auto standard = services->GetFactory(EBuiltInFonts::PdfStandard);
    EXPECT_EQ(FileName(standard->FindFont(u"Helvetica-Bold", Bold)), "LiberationSans-Bold");
    EXPECT_EQ(FileName(standard->FindFont(u"Times", Plain)), "LiberationSerif");
    EXPECT_EQ(FileName(standard->FindFont(u"ZapfDingbats", Plain)), "none");
}

TEST_F(FontFiles, AFolderHasItsFontsAlone) {
    AddFont(u"own", "LiberationSerif-Regular.ttf");
    VObj::FileSystem::MakeDir(folder / u"empty");
    Tests::WriteText(folder / u"empty/Damaged.ttf", std::string(2000, '\1'));

    const auto own = FontsOf(u"own");
    EXPECT_THAT(own->GetFamilies(), testing::Optional(ElementsAre(u"Liberation Serif")));
    EXPECT_EQ(FileName(own->FindFont(u"Liberation Serif", Bold)), "LiberationSerif");  // the nearest that there is
    EXPECT_FALSE(own->FindFont(u"Arial", Plain));
    EXPECT_FALSE(own->FindFontFor(U'\u0531', Plain));
    EXPECT_EQ(FileName(FontsOf(u"own", system)->FindFont(u"Arial", Plain)), "LiberationSans");

    for (const auto& nothing : {FontsOf(u"empty"), FontsOf(u"missing"), services->CreateFactory(u"", nullptr)}) {
        EXPECT_THAT(nothing->GetFamilies(), testing::Optional(IsEmpty()));
        EXPECT_FALSE(nothing->FindFont(u"Arial", Plain));
        EXPECT_FALSE(nothing->FindFontFor(U'a', Plain));
    }

    const auto kept = own->FindFont(u"Liberation Serif", Plain);
    own->CloseFonts();
    services->ReleaseCache();
    EXPECT_GT(Measure(*kept, u"Still here"), 3000);
}

TEST_F(FontFiles, FiltersGoByTheNameAskedFor) {
    const auto arial = Filter(system, {u"Arial"});
    EXPECT_EQ(FileName(arial->FindFont(u"ArialMT", Plain)), "LiberationSans");
    EXPECT_FALSE(arial->FindFont(u"Liberation Sans", Plain));
    EXPECT_EQ(FileName(arial->FindFontFor(U'a', Bold)), "LiberationSans-Bold");
    // Better another font than none.
    EXPECT_TRUE(arial->FindFontFor(U'\u0531', Plain));
    EXPECT_EQ(FileName(Filter(system, {u"Nonsense"})->FindFont(u"Arial", Plain)), "LiberationSans");

    // A font itself goes before a stand-in, wherever it comes from.
    AddFont(u"own", "LiberationSans-Regular.ttf");
    AddFont(u"other", "LiberationSerif-Regular.ttf");
    const auto composite = VObj::CreateObject<ICompositFontFactory>(u"FontSupport.CompositeFontFactory");
    composite->AddFactory(Filter(system, {u"Helvetica", u"Arial"}));
    composite->AddFactory(FontsOf(u"own"));
    EXPECT_EQ(FileName(composite->FindFont(u"Helvetica", Bold)), "LiberationSans-Bold");
    EXPECT_EQ(FileName(composite->FindFont(u"Liberation Sans", Bold)), "LiberationSans");
}

TEST_F(FontFiles, NamesOfPdfFilesAndOfPeopleMeet) {
    const auto filter = Filter(nullptr, {});
    const std::pair<const char16_t*, const char16_t*> cases[] = {
        {u"ABCDEF+TimesNewRomanPS-BoldMT", u"Times New Roman"},
        {u"TimesNewRomanPSMT", u"Times New Roman"},
        {u"ArialMS", u"Arial"},
        {u"TrebuchetMS", u"Trebuchet MS"},
        {u"ABCDEF+SymbolMT-Identity-H", u"Symbol"},
        {u"LinuxLibertineOBold", u"Linux Libertine O"},
        {u"EBGaramond08Regular", u"EB Garamond 08"},
        {u"Arial,Bold", u"Arial"},
        {u"Courier New,Bold", u"Courier New"},
        {u"MS-Gothic", u"MS Gothic"},
        {u"DejaVuSans-Bold", u"DejaVu Sans"},
        {u"Open-Sans-Semi-Bold", u"Open Sans"},
        {u"Gill Sans MT", u"Gill Sans MT"},
        {u"SimSun", u"SimSun"},
    };
    for (const auto& [given, expected] : cases) {
        EXPECT_EQ(filter->GetComparedName(given), expected);
    }
}

TEST_F(FontFiles, PartsKeepTheNumbersOfTheirGlyphs) {
    const auto font = system->FindFont(u"DejaVu Sans", Plain);
    const auto glyphs = font->Shape(u"fi \u0416\u00E4");
    ASSERT_EQ(glyphs.size(), 4u);  // "fi" is one
    EXPECT_EQ(glyphs[1].place, 2);
    std::set<uint32_t> numbers;
    for (const CGlyph& glyph : glyphs) {
        numbers.insert(glyph.number);
    }
    const CFontPart part = font->TakePart(numbers);
    EXPECT_LT(part.file.size(), 60000u);
    EXPECT_EQ(part.outlines, "");
    VObj::FileSystem::MakeDir(folder / u"part");
    Tests::WriteText(folder / u"part/Part.ttf", part.file);
    const auto again = FontsOf(u"part")->FindFontFor(U'\u0416', Plain);
    ASSERT_TRUE(again);
    EXPECT_EQ(again->Shape(u"\u0416").front().number, glyphs[2].number);
    EXPECT_EQ(again->GetWidth(glyphs[0].number), glyphs[0].advance);
    EXPECT_FALSE(again->HasCharacter(U'b'));

    // Whoever shapes texts by himself gets all that letters can become.
    VObj::FileSystem::MakeDir(folder / u"texts");
    Tests::WriteText(folder / u"texts/Part.ttf", font->TakeTextPart({U'f', U'i', U'\u0416'}));
    const auto forTexts = FontsOf(u"texts")->FindFontFor(U'\u0416', Plain);
    ASSERT_TRUE(forTexts);
    EXPECT_EQ(forTexts->Shape(u"fi").size(), 1u);
    EXPECT_FALSE(forTexts->HasCharacter(U'b'));
}

/// The field of the rights lies 8 bytes behind the table's begin.
void SetRights(std::string& font, char high, char low) {
    const std::size_t entry = font.find("OS/2");
    std::size_t table = 0;
    for (std::size_t i = 0; i < 4; ++i) {
        table = table << 8 | static_cast<uint8_t>(font.at(entry + 8 + i));
    }
    font.at(table + 8) = high;
    font.at(table + 9) = low;
}

TEST_F(FontFiles, ObeysTheMakersOfFonts) {
    AddFont(u"never", "LiberationSans-Regular.ttf", [](std::string& font) { SetRights(font, 0, 2); });
    AddFont(u"whole", "LiberationSans-Regular.ttf", [](std::string& font) { SetRights(font, 1, 8); });
    const auto never = FontsOf(u"never")->FindFont(u"Liberation Sans", Plain);
    EXPECT_EQ(never->GetEmbedding(), EEmbedding::Forbidden);
    EXPECT_RAISES(never->TakePart({1}), VObj::ERR_FONT_NOT_EMBEDDABLE);
    const auto whole = FontsOf(u"whole")->FindFont(u"Liberation Sans", Plain);
    EXPECT_EQ(whole->GetEmbedding(), EEmbedding::WholeOnly);
    EXPECT_GT(whole->TakePart({1}).file.size(), 300000u);
}

}  // namespace
}  // namespace Fonts
