/*
 * Tests the loaders for layouts of older products on records that are put together field by field.
 * The writers nest: WriteLayout wraps a group, the group wraps its children, and each child holds
 * the part common to all blocks. A version number in each writer decides which fields are present,
 * so one writer serves many ages of the format. The fixtures feed the bytes to a loader and note
 * how much was left unread, and the tests then look at the resulting blocks. Later tests turn to
 * records that must be refused, to damaged ones, and to the second loader with its own form of
 * record.
 */
#include "Foundation/Interfaces/PropertySetImpl.h"
#include "Layout/Layout.h"
#include "Layout/OldVersions/PLLayoutLoader.h"
#include "Layout/OldVersions/RegionTemplateProperties.h"
#include "Layout/Regions.h"
#include "Layout/Tables/TableBlock.h"
#include "support/AllocationLimit.h"
#include "support/Expect.h"
#include "support/RecordWriter.h"
#include "support/RegisteredClass.h"
#include "support/Warnings.h"

#include <DocumentProcessing/Blocks.h>
#include <Kavari/IOcrLanguage.h>
#include <Kavari/Layout/IBarcodeBlock.h>
#include <Kavari/Layout/IBlockFactory.h>
#include <Kavari/Layout/ICheckmarkBlock.h>
#include <Kavari/Layout/IOldLayoutLoaders.h>
#include <Kavari/Layout/ITextBlock.h>
#include <Ocr/IAutoCheckmarkSerializableData.h>
#include <OldTextLayout/IOldBlackSeparators.h>

#include <VObj/Archive/StoredObjects.h>

/// Layouts of older products. No files of theirs are at hand, so the tests write them.
namespace Kavari {
namespace {

using Tests::CRecordWriter;
using VObj::CBytes;
using VObj::CRect;

// The marks enclose a layout, and End is the bitwise complement of Start. A wrong Start means that
// the data is no such layout, and the loader returns null; a wrong End means damage, and it
// throws.
constexpr uint32_t Start = 0x47F78A43;
constexpr uint32_t End = 0xB80875BC;

/// The part that all blocks have.
struct CCommon {
    // Decides which fields Write puts out. The other members are ignored where the version has no
    // place for them, e.g. a color in version 7 or an id in version 9.
    int version = 15;
    uint32_t flags = 0;
    uint32_t color = 0;
    CRect rect{0, 0, 100, 100};
    VObj::CUnicodeString id = {};
    VObj::CPtr<CPropertySetImpl> properties = VObj::Make<CPropertySetImpl>();

    // The order of the fields is the format itself. As an example, version 9 gives the properties,
    // the flags, one signature, the color, a list of rectangles and an empty object, but no id.
    CBytes Write() const {
        CRecordWriter record;
        record.Small(version).Put(*properties, flags);
        for (int count = version >= 11 ? 2 : version >= 1 ? 1 : 0; count > 0; --count) {
            record.Put(CBlockSignature{{7}});
        }
        // Version 7 is a gap: 6 and 8 have the color, 7 doesn't, and the loader has to supply one.
        if (version >= 3 && version != 7) {
            record.Put(color);
        }
        if (version <= 6) {
            record.Put(uint16_t{0});
        }
        // From version 12 on the area is a region object, before that a plain list of rectangles.
        if (version >= 12) {
            const auto region = CreateRegion();
            region->SetRect(rect);
            record.Put(*region);
        } else {
            record.Put(VObj::CArray<CRect>{rect});
        }
        if (version >= 9 && version <= 11) {
            record.NoObject();
        }
        if (version >= 10) {
            record.Text(id);
        }
        if (version >= 13) {
            record.Put(uint8_t{0});
        }
        return record.Finish();
    }
    /// As most kinds have it.
    CBytes WriteRecord() const { return CRecordWriter().Small(0).Add(Write()).Put(uint32_t{0}).Finish(); }
};

// A child of a group. The kinds used here are 0 for text, 1 and 2 for pictures, 3 for a table, 4
// for a barcode, 5 for an area to be analysed and 6 for a group.
struct CChild {
    uint8_t kind;
    CBytes body;
};

// The kinds of all children come first, in one run, and their bodies follow in the same order.
// Version 1 has no common part for the group itself, so its region has to come from elsewhere.
CBytes WriteGroup(const std::vector<CChild>& children, const CCommon& common = {}, int version = 4) {
    CRecordWriter record;
    record.Small(version);
    if (version >= 2) {
        record.Add(common.WriteRecord());
    }
    record.Small(static_cast<int>(children.size()));
    for (const CChild& child : children) {
        record.Put(child.kind);
    }
    for (const CChild& child : children) {
        record.Add(child.body);
    }
    if (version >= 2) {
        // Version 2 ends with a number in the small form, later versions with a full integer.
        version == 2 ? record.Small(0) : record.Put(0);
    }
    return record.Finish();
}

// A text block. Unlike most kinds it holds the common part directly, without the wrapper that
// WriteRecord adds.
struct CText {
    int version = 12;
    CCommon common = {};
    uint32_t flags = 0;
    VObj::CUnicodeString language = {};
    /// The text type's record.
    CBytes type = {1};
    uint8_t marking = 0;
    uint32_t paragraphTypes = 3;

    // The fields at the end came one after another: one byte from version 9, the paragraph types
    // from 11, a boolean from 12. A record of version 10 therefore ends after that one byte.
    CBytes Write() const {
        CRecordWriter record;
        record.Small(version, 0).Add(common.Write()).Put(flags).Text(language).Add(type).Put(uint8_t{2}).Text(u"");
        record.Put(marking, uint8_t{1});
        if (version >= 9) {
            record.Put(uint8_t{1});
        }
        if (version >= 11) {
            record.Put(paragraphTypes);
        }
        if (version >= 12) {
            record.Put(false);
        }
        return record.Finish();
    }
};

// The two colors after the root differ in each byte, so a swap of colors or of their components
// would show in the test.
CBytes WriteLayout(const CBytes& root, int version = 12, uint32_t flags = 0) {
    CRecordWriter record;
    record.Small(version).Put(Start, flags);
    // Only version 11 has these 12 bytes between the flags and the root.
    if (version == 11) {
        record.Add(CBytes(12));
    }
    return record.Add(root).Put(uint32_t{0x010203}, uint32_t{0x040506}, true, End).Finish();
}

// Loads from memory and keeps the number of unread bytes, so that tests can tell whether the
// loader stopped exactly at the end of the layout. When loading throws, the number stays as it
// was.
class OldLayout : public testing::Test {
protected:
    /// Not that of the process, which would keep the settings.
    const VObj::CPtr<IPalomirLayoutLoader> loader = VObj::Make<OldVersions::PL::CLayoutLoader>();
    int64_t remaining = 0;

    // The page is an object that stands in front of the layout in the earlier form; the later form
    // doesn't need it. A null result of the loader stays null.
    VObj::CPtr<CLayout> Load(const CBytes& bytes, VObj::IObject* page = nullptr) {
        VObj::CMemoryFile file(bytes, u"old.layout");
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        const auto layout = loader->Load(archive, page);
        remaining = archive.Remaining();
        return VObj::As<CLayout>(layout);
    }
    VObj::CPtr<CLayout> LoadRoot(const std::vector<CChild>& children) {
        return Load(WriteLayout(WriteGroup(children)));
    }
};

// One block of each kind except the table, with values chosen to differ from the defaults, so that
// a field read from the wrong place would show.
TEST_F(OldLayout, HasItsBlocks) {
    const VObj::CUnicodeString id = VObj::CGuid::Create().UnicodeStr();
    const CBytes text = CText{.common = {.flags = 2, .color = 0x123456, .rect = {10, 10, 20, 20}, .id = id},
                              .flags = 16,
                              .language = u"German, French",
                              .marking = 6}
                            .Write();
    // The picture has the same id as the text and is used for two children. Ids must be unique
    // within a layout, so the text, which comes first, keeps it and the pictures get others.
    const CBytes picture = CRecordWriter().Small(7).Add(CCommon{.id = id}.WriteRecord()).Finish();
    const CBytes barcode =
        CRecordWriter().Small(1).Add(CCommon{}.WriteRecord()).Put(uint8_t{100}, uint8_t{22}).Finish();
    const CBytes area = CRecordWriter().Small(0).Add(CCommon{}.WriteRecord()).Finish();
    // Only this group lies beyond (100, 100). The root's own record says 100 by 100, so the 300
    // expected below shows that its region takes in its children.
    const CBytes group = WriteGroup({{0, CText{}.Write()}}, {.rect = {200, 200, 300, 300}});
    const auto layout = LoadRoot({{0, text}, {1, picture}, {2, picture}, {4, barcode}, {5, area}, {6, group}});
    ASSERT_TRUE(layout);
    EXPECT_EQ(remaining, 0);
    EXPECT_EQ(layout->GetColors(), std::pair(CBlockColor{0x010203}, CBlockColor{0x040506}));
    CContainerBlock& root = layout->GetRootContainer();
    EXPECT_EQ(root.GetRegion().GetBoundingRect(), CRect({0, 0, 300, 300}));
    // Kinds 1 and 2 both turn into raster pictures.
    constexpr TBlockType types[] = {TBlockType::Text,    TBlockType::RasterPicture, TBlockType::RasterPicture,
                                    TBlockType::Barcode, TBlockType::AutoAnalysis,  TBlockType::Container};
    ASSERT_EQ(root.GetCount(), std::ssize(types));
    for (int32_t i = 0; i < root.GetCount(); ++i) {
        EXPECT_EQ(root.GetAt(i)->GetType(), types[i]);
    }

    IBlock& first = *root.GetAt(0);
    EXPECT_EQ(first.GetId().Guid().UnicodeStr(), id);
    EXPECT_NE(root.GetAt(1)->GetId(), first.GetId());
    EXPECT_TRUE(first.IsRecognized() && !root.GetAt(1)->IsRecognized());
    EXPECT_EQ(first.GetColor(), CBlockColor{0x123456});
    EXPECT_EQ(first.GetLayer(), TBlockLayer::Background);
    ITextBlock& block = first.AsTextBlock();
    EXPECT_TRUE(block.GetLegacyFlag());
    EXPECT_EQ(block.GetFieldMarkingType(), TFieldMarkingType::CombInFrame);
    EXPECT_EQ(block.GetOrientationTriState(), TBlockTriState::Yes);
    EXPECT_EQ(block.GetGraphicParams().GetRotation(), TRotationType::UpsideDown);
    EXPECT_EQ(block.GetGraphicParams().GetInversion(), TBlockTriState::Yes);
    // The names are separated by a comma, and each one becomes a language of its own.
    EXPECT_EQ(block.GetOcrOptions().GetLanguage()->GetLanguageCount(), 2);
    using enum TAllowedParagraphType;
    EXPECT_EQ(block.GetTextBlockOptions().GetAllowedParagraphTypes(),
              VObj::CEnumSet<TAllowedParagraphType>({BodyText, Heading, Caption, RunningTitle}));

    IBarcodeBlock& code = root.GetAt(3)->AsBarcodeBlock();
    EXPECT_EQ(code.GetBarcodeType(), TBarcodeType::QRCode);
    EXPECT_EQ(code.GetBarcodeBlockOptions().GetAllowedTypes()->Size(), 11);
    EXPECT_EQ(root.GetAt(5)->AsBlockCollection().GetCount(), 1);
}

// Old flags are dropped unless the host names a new flag for them. The layout flag 512 is bit 9
// and becomes 0x30. The block flags 0x60 are bits 5 and 6; bit 5 becomes 0x20, and bit 6 is lost,
// as nothing maps it.
TEST_F(OldLayout, KeepsFlagsThatHostsMap) {
    loader->MapOldLayoutFlag9(0x30);
    loader->MapOldBlockFlag5(0x20);
    const auto flagsOf = [&](int commonVersion) {
        const CBytes area =
            CRecordWriter().Small(0).Add(CCommon{.version = commonVersion, .flags = 0x60}.WriteRecord()).Finish();
        return LoadRoot({{5, area}})->GetRootContainer().GetAt(0)->GetFlags();
    };
    EXPECT_EQ(flagsOf(15), 0x20u);
    // The same bits in records one version older are not mapped: 14 for blocks, 11 for the layout.
    EXPECT_EQ(flagsOf(14), 0u);
    EXPECT_EQ(Load(WriteLayout(WriteGroup({}), 12, 512))->GetFlags(), 0x30u);
    EXPECT_EQ(Load(WriteLayout(WriteGroup({}), 11, 512))->GetFlags(), 0u);
}

// Versions 0, 1 and 7 have no color in the record, which gives black. The value 0xFEFEFE stands
// for no color in version 12 but is an ordinary color in version 15. Blocks of versions 0 and 1
// count as recognized.
TEST_F(OldLayout, KeepsColorsAndRecognitionOfOldBlocks) {
    const struct {
        int version;
        uint32_t color;
        CBlockColor expected;
        bool isRecognized;
    } cases[] = {{0, 0, BlackColor, true},
                 {1, 0, BlackColor, true},
                 {6, 5, CBlockColor{5}, false},
                 {7, 0, BlackColor, false},
                 {11, 5, CBlockColor{5}, false},
                 {12, 0xFEFEFE, NoColor, false},
                 {15, 0xFEFEFE, CBlockColor{0xFEFEFE}, false}};
    for (const auto& [version, color, expected, isRecognized] : cases) {
        const CCommon common{.version = version, .color = color};
        const auto layout = LoadRoot({{5, CRecordWriter().Small(0).Add(common.WriteRecord()).Finish()}});
        const IBlock& block = *layout->GetRootContainer().GetAt(0);
        EXPECT_EQ(block.GetColor(), expected) << version;
        EXPECT_EQ(block.IsRecognized(), isRecognized) << version;
        // Holds for the list of rectangles up to version 11 and for the region object after it.
        EXPECT_EQ(block.GetRegion().GetBoundingRect(), common.rect);
    }
}

TEST_F(OldLayout, KnowsTextTypesOfAllTimes) {
    using enum TTextType;
    using Set = VObj::CEnumSet<TTextType>;
    // No record below names both of these types itself, so a result with both shows that the
    // defaults were used.
    loader->SetDefaultTextTypes({Fax, Gothic});
    // A set of types begins with 0xFFFE.
    const auto setOf = [](uint32_t types) { return CRecordWriter().Small(0xFFFE).Put(false, types).Finish(); };
    // The meaning of a single byte depends on the version of the text block: 3 is Normal in
    // version 9 but Matrix in version 10. In a set, one bit gives one type, while none or several
    // give the defaults, e.g. 3, which is bits 0 and 1. A set that begins with true has no bits
    // after it.
    const struct {
        int version;
        CBytes type;
        Set expected;
    } cases[] = {{9, {3}, {Normal}},
                 {10, {3}, {Matrix}},
                 {12, {11}, {Fax}},
                 {12, setOf(1 << 4), {HandWritten}},
                 {12, setOf(1 << 3), {Index}},
                 {12, setOf(3), {Fax, Gothic}},
                 {12, setOf(0), {Fax, Gothic}},
                 {12, CRecordWriter().Small(0xFFFE).Put(true).Finish(), {Fax, Gothic}}};
    for (const auto& [version, type, expected] : cases) {
        const auto layout = LoadRoot({{0, CText{.version = version, .type = type}.Write()}});
        INullableOcrOptions& options = layout->GetRootContainer().GetAt(0)->AsTextBlock().GetOcrOptions();
        EXPECT_EQ(options.GetTextTypes(), expected);
        // The recognizer for handwriting is set only if handwriting is the sole type.
        EXPECT_EQ(options.GetHandwritingRecognizer().has_value(), expected == Set{HandWritten});
    }
    // Bit 9 belongs to no known type, and the record is refused instead of falling back to the
    // defaults.
    EXPECT_RAISES(LoadRoot({{0, CText{.type = setOf(1 << 9)}.Write()}}), VObj::ERR_BAD_ARCHIVE);
}

/// Three columns, two rows. The cells of the first row are one.
CBytes WriteTable(int cellCount, const std::vector<CRect>& places) {
    CRecordWriter record;
    // Three rows of separators and four columns enclose two rows and three columns of cells. The
    // number of cells is given apart from the places, but the callers here keep the two equal.
    record.Small(4).Add(CCommon{.rect = {0, 0, 90, 60}}.WriteRecord()).Small(3, 4, cellCount);
    for (const int32_t y : {0, 30, 60}) {
        record.Small(0).Put(uint32_t{0}, y, uint8_t{2}, uint8_t{0}, uint8_t{3});
    }
    for (const int32_t x : {0, 30, 60, 90}) {
        record.Small(0).Put(uint32_t{0}, x, uint8_t{1}, uint8_t{2});
    }
    uint8_t kind = 0;
    // Places count columns and rows, not pixels: {0, 0, 3, 1} spans columns 0 to 2 of row 0. The
    // first cell holds a text, the others pictures.
    for (const CRect& place : places) {
        record.Small(9).Put(place, kind, uint32_t{0});
        kind == 0 ? record.Add(CText{}.Write()) : record.Small(7).Add(CCommon{}.WriteRecord());
        kind = 1;
    }
    return record.Put(uint32_t{0}).Finish();
}

TEST_F(OldLayout, HasItsTables) {
    const auto layout = LoadRoot({{3, WriteTable(4, {{0, 0, 3, 1}, {0, 1, 1, 2}, {1, 1, 2, 2}, {2, 1, 3, 2}})}});
    auto& table = dynamic_cast<CTableBlock&>(*layout->GetRootContainer().GetAt(0));
    EXPECT_TRUE(table.IsValid());
    EXPECT_EQ(table.GetVerticalSeparators().GetPositions(), VObj::CArray<int32_t>({0, 30, 60, 90}));
    EXPECT_EQ(table.GetHorizontalSeparators().GetPositions(), VObj::CArray<int32_t>({0, 30, 60}));
    // A horizontal separator has one segment for each of the three columns, a vertical one for
    // each of the two rows. The vertical one at 30 runs through the joined cell in the first row
    // and between two cells in the second.
    EXPECT_EQ(table.GetHorizontalSeparators().GetAt(1)->GetSegments(), VObj::CArray<int32_t>({3, 2, 2}));
    EXPECT_EQ(table.GetVerticalSeparators().GetAt(1)->GetSegments(), VObj::CArray<int32_t>({1, 3}));
    ASSERT_EQ(table.GetCells().GetCount(), 4);
    EXPECT_EQ(table.GetCells().GetAt(0)->GetBlock().AsTextBlock().GetOrientationTriState(), TBlockTriState::Yes);
    EXPECT_EQ(table.GetCells().GetAt(3)->GetBlock().GetType(), TBlockType::RasterPicture);
    // The record of the picture says 100 by 100, but the cell decides: columns 2 to 3 and rows 1
    // to 2 lie between the separators at 60 and 90, and at 30 and 60.
    EXPECT_EQ(table.GetCells().GetAt(3)->GetBlock().GetRegion().GetBoundingRect(), CRect({60, 30, 90, 60}));

    // The cells must cover the grid exactly once. In turn, these leave the last place empty, reach
    // into a fourth column, begin at column -1, and overlap in column 1.
    const CBytes damaged[] = {
        WriteTable(3, {{0, 0, 3, 1}, {0, 1, 1, 2}, {1, 1, 2, 2}}),
        WriteTable(1, {{0, 0, 4, 2}}),
        WriteTable(1, {{-1, 0, 3, 2}}),
        WriteTable(2, {{0, 0, 2, 2}, {1, 0, 3, 2}}),
    };
    for (const CBytes& bytes : damaged) {
        EXPECT_RAISES(LoadRoot({{3, bytes}}), VObj::ERR_BAD_ARCHIVE);
    }
}

// The same template is stored under two property names. Without a name from the host to keep its
// text under, it is dropped with one warning, not two; with a name, the text becomes a string
// property and there is no warning.
TEST_F(OldLayout, KeepsTemplatesAsText) {
    const auto properties = VObj::Make<CPropertySetImpl>();
    const auto blockTemplate = VObj::Make<OldVersions::PL::CRegionTemplateBlockProperties>();
    blockTemplate->text = u"invoice";
    properties->SetProperty(u"HxLayout.RegionTemplateBlockPropertiesClass", blockTemplate);
    properties->SetProperty(u"Engine::StdBlockReference", blockTemplate);
    const CBytes area =
        CRecordWriter().Small(0).Add(CCommon{.version = 13, .properties = properties}.WriteRecord()).Finish();
    {
        const Tests::CWarnings warnings;
        EXPECT_TRUE(LoadRoot({{5, area}}));
        // Nobody wants it.
        EXPECT_EQ(warnings.texts.size(), 1u);
    }
    loader->SetBlockTemplatePropertyName(u"template");
    const Tests::CWarnings warnings;
    EXPECT_EQ(LoadRoot({{5, area}})->GetRootContainer().GetAt(0)->GetStringProperty(u"template"), u"invoice");
    EXPECT_TRUE(warnings.texts.empty());
}

// The earlier form

/// Stands for what hosts have in front of a layout.
class CPageNumber final : public virtual VObj::IObject {
public:
    // Read by the loader before the layout proper, so a test can see that the object was filled in
    // its turn.
    int32_t value = 0;
    void Serialize(VObj::CArchive& archive) override { archive.Serialize(value); }
};

/// As a host that still has the old program's class would provide them.
class CBlackSeparators final : public OldTextLayout::IOldBlackSeparators {
    class CSeparator final : public OldTextLayout::IOldBlackSeparator {
    public:
        int32_t direction = 0;
        CRect rect;

        // Direction and rectangle come from the record. Kind and thickness aren't stored and are
        // fixed values.
        int32_t GetDirection() const override { return direction; }
        int32_t GetKind() const override { return 1; }
        CRect GetRect() const override { return rect; }
        int32_t GetThickness() const override { return 4; }
    };
    VObj::CArray<VObj::CPtr<CSeparator>> separators;

public:
    int32_t GetCount() const override { return static_cast<int32_t>(separators.size()); }
    VObj::CPtr<OldTextLayout::IOldBlackSeparator> GetAt(int32_t index) const override {
        return separators.at(static_cast<std::size_t>(index));
    }
    void Serialize(VObj::CArchive& archive) override {
        // The count comes first, then direction and rectangle for each separator. With a count of
        // zero or less nothing more is read.
        for (int32_t left = archive.Load<int32_t>(); left > 0; --left) {
            separators.push_back(VObj::Make<CSeparator>());
            archive.Serialize(separators.back()->direction, separators.back()->rect);
        }
    }
};

CBytes WriteEarlierLayout(int version, const CRect& rootRect) {
    CRecordWriter record;
    // The 17 is for the page object that the host passes in; it lies between Start and the fields
    // of the layout.
    record.Small(version).Put(Start, 17, uint32_t{0}).Add(CBytes(12));
    if (version >= 1) {
        record.Put(uint32_t{0x55});
    }
    // Version 0 uses a group of version 1, which has no common part. Neither this nor a later
    // field then gives the root a rectangle.
    record.Add(WriteGroup({{0, CText{.version = 9, .common = {.version = 9}}.Write()}}, {}, version == 0 ? 1 : 4));
    // Two separators: one of direction 0, tall and 4 wide, and one of direction 1, wide and 2
    // high.
    record.Put(2, 0, CRect{10, 20, 14, 220}, 1, CRect{0, 300, 400, 302});
    if (version >= 2) {
        record.Put(rootRect);
    }
    if (version >= 3) {
        record.Small(0x80, -1);
    }
    if (version >= 9) {
        record.NoObject();
    }
    if (version == 10) {
        record.Put(true);
    }
    // The byte after End belongs to whatever follows the layout. The loader must leave it alone,
    // which is why tests expect one byte to remain.
    return record.Put(End, uint8_t{99}).Finish();
}

TEST_F(OldLayout, HasSeparatorsIfTheHostCanReadThem) {
    CPageNumber page;
    // Registers the class under the name that the loader looks for, for the length of this test.
    // The next test does without it.
    const Tests::CRegisteredClass registered(VObj::Creatable<CBlackSeparators>(u"BlackSeparators"));
    for (const int version : {0, 2, 3, 9, 10}) {
        const auto layout = Load(WriteEarlierLayout(version, {0, 0, 500, 500}), &page);
        EXPECT_EQ(remaining, 1) << version;
        EXPECT_EQ(page.value, 17);
        CContainerBlock& root = layout->GetRootContainer();
        // In version 0 the region of the root comes from its blocks: the text reaches to (100,
        // 100), the separators to x = 400 and y = 302. Later versions have a rectangle in the
        // record.
        EXPECT_EQ(root.GetRegion().GetBoundingRect(), version == 0 ? CRect({0, 0, 400, 302}) : CRect({0, 0, 500, 500}));
        ASSERT_EQ(root.GetCount(), 3);
        const ISeparatorBlock& vertical = root.GetAt(1)->AsSeparatorBlock();
        // A separator block is a line along the middle of the old rectangle: x is 12, halfway
        // between 10 and 14, and the line runs from the bottom up. For the horizontal one, y is
        // 301, between 300 and 302.
        EXPECT_EQ(vertical.GetStartPoint(), VObj::CPoint({12, 220}));
        EXPECT_EQ(vertical.GetEndPoint(), VObj::CPoint({12, 20}));
        EXPECT_EQ(vertical.GetSeparatorAttribute1(), 2);
        EXPECT_EQ(vertical.GetSeparatorAttribute2(), 4);
        EXPECT_EQ(root.GetAt(2)->AsSeparatorBlock().GetEndPoint(), VObj::CPoint({400, 301}));
        // Before version 3 there are no colors in the record, and both are black. From then on
        // 0x80 is a gray level, and -1 gives black.
        EXPECT_EQ(layout->GetColors(),
                  version < 3 ? std::pair(BlackColor, BlackColor) : std::pair(CBlockColor::FromGray(0x80), BlackColor));
    }
}

// If nobody provides the class for the separators, their data can't be interpreted, yet the loader
// must find the end of the layout behind it. One remaining byte shows that it did; the text block
// is kept, and one warning names the class.
TEST_F(OldLayout, HasItsBlocksWithoutSeparatorsThatNobodyCanRead) {
    CPageNumber page;
    const Tests::CWarnings warnings;
    const auto layout = Load(WriteEarlierLayout(3, {0, 0, 500, 500}), &page);
    ASSERT_TRUE(layout);
    EXPECT_EQ(remaining, 1);
    EXPECT_EQ(layout->GetRootContainer().GetCount(), 1);
    ASSERT_EQ(warnings.texts.size(), 1u);
    EXPECT_NE(warnings.texts[0].find("BlackSeparators"), std::string::npos);
}

// What is refused

TEST_F(OldLayout, RefusesWhatItCannotRead) {
    CBytes other = WriteLayout(WriteGroup({}));
    // Byte 0 is the version and byte 1 the first of Start. Without the mark this is no layout of
    // that kind: the result is null, and the archive is back where it began, so that the caller
    // may try another loader.
    other[1] ^= 1;
    EXPECT_EQ(Load(other), nullptr);
    EXPECT_EQ(remaining, std::ssize(other));
    // With the mark in place, an unknown version is an error, not a null result.
    EXPECT_RAISES(Load(CRecordWriter().Small(5).Put(Start).Finish()), VObj::ERR_BAD_ARCHIVE_VERSION);

    // Caught by hand because the text counts too: it has to name the class whose version was
    // refused.
    try {
        LoadRoot({{1, CRecordWriter().Small(3, 0).Finish()}});
        ADD_FAILURE();
    } catch (const VObj::CCheckException& refusal) {
        EXPECT_NE(std::string(refusal.what()).find("LVRasterPicture"), std::string::npos) << refusal.what();
    }

    // Groups within groups.
    CBytes deep = WriteGroup({});
    // Loading nested groups calls itself, so the depth must have a bound well before the stack
    // ends; 70 levels are refused.
    for (int i = 0; i < 70; ++i) {
        deep = WriteGroup({{6, deep}});
    }
    // Columns beside rows, whose pieces would fill the memory.
    VObj::CArray<CRect> comb;
    // 4000 columns stand at x = 0, 2, 4 and so on, and 4000 small squares beside them at y = 0, 2,
    // 4 and so on. The squares divide the height into 8000 bands; cut along these, the columns
    // would give 8000 * 4000, or 32 million, pieces.
    for (int32_t i = 0; i < 4000; ++i) {
        comb.push_back({2 * i, 0, 2 * i + 1, 1000000});
        comb.push_back({10000, 2 * i, 10001, 2 * i + 1});
    }
    // Written out because CCommon has only one rectangle. The fields are those of version 5, where
    // the area is still a list of rectangles.
    const CBytes hugeRegion =
        CRecordWriter()
            .Small(0, 0, 5)
            .Put(CPropertySetImpl(), uint32_t{0}, CBlockSignature(), uint32_t{0}, uint16_t{0}, comb)
            .Finish();
    // In turn: groups too deep, a kind past the last known one, the region from above, a marking
    // of 7, just above the 6 that is accepted, and zeros where End should be.
    const CBytes damaged[] = {
        WriteLayout(deep),
        WriteLayout(WriteGroup({{7, {}}})),
        WriteLayout(WriteGroup({{5, hugeRegion}})),
        WriteLayout(WriteGroup({{0, CText{.marking = 7}.Write()}})),
        CRecordWriter().Small(12).Put(Start, uint32_t{0}).Add(WriteGroup({})).Add(CBytes(20)).Finish(),
    };
    for (const CBytes& bytes : damaged) {
        EXPECT_RAISES(Load(bytes), VObj::ERR_BAD_ARCHIVE);
    }
}

/// Whatever a record says, it is read or refused.
TEST_F(OldLayout, SurvivesAnyDamage) {
    const Tests::CWarnings warnings;
    const CBytes bytes = WriteLayout(WriteGroup(
        {{0, CText{}.Write()}, {3, WriteTable(4, {{0, 0, 3, 1}, {0, 1, 1, 2}, {1, 1, 2, 2}, {2, 1, 3, 2}})}}));
    // Each byte is changed in three ways: lowest bit, highest bit, all bits. Then the record is
    // cut off before that byte, starting with an empty one. Only exceptions of the library count
    // as a refusal; anything else that is thrown fails the test.
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        for (const int change : {1, 0x80, 0xFF}) {
            CBytes damaged = bytes;
            damaged[i] ^= static_cast<uint8_t>(change);
            // A damaged count must not lead to a huge allocation before the data is found to be
            // missing. The limit is 64 << 20, or 67108864, and holds for one load.
            const Tests::CAllocationLimit limit(64 << 20);
            VObj::Swallow<VObj::CException>([&] { Load(damaged); });
        }
        VObj::Swallow<VObj::CException>([&] { Load({bytes.begin(), bytes.begin() + static_cast<int64_t>(i)}); });
    }
}

// The SDK product

namespace DP = DocumentProcessing;

class COldArea final : public virtual VObj::IObject {
public:
    VObj::CPtr<Image::IRegion> region;

    // Used to write the record, so the fields are stored in the order in which the old class had
    // them. The region may be null.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(1);
        archive.Store(true);
        archive.Serialize(region);
        archive.Store(CGuidBasedIdentifier());
        archive.Store(CPropertySetImpl());
    }
};

// Unlike the other loader, this one takes five objects of the host, which stand in front of the
// rest of the blocks.
class OldSdkLayout : public testing::Test {
protected:
    const VObj::CPtr<IPalomirEngineLayoutLoader> loader =
        VObj::CreateObject<IPalomirEngineLayoutLoader>(u"Kavari.PalomirEngineLayoutLoader");
    VObj::CPtr<DP::ILayout> source = VObj::CreateObject<DP::ILayout>(u"DocumentProcessing.Layout");
    CPageNumber objects[5];

    VObj::CPtr<ILayout> Load(const CBytes& bytes) {
        VObj::CMemoryFile file(bytes);
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        const auto layout = loader->Load(archive, {&objects[0], &objects[1], &objects[2], &objects[3], &objects[4]});
        // A layout must have used up the whole record, and a null result must have left the
        // archive at its beginning.
        EXPECT_EQ(archive.Remaining(), layout ? 0 : std::ssize(bytes));
        return layout;
    }
};

TEST_F(OldSdkLayout, HasItsBlocksWithTheirParameters) {
    const auto text = VObj::CreateObject<DP::ITextBlock>(u"DocumentProcessing.TextBlock");
    text->id = VObj::CGuid::Create();
    text->region->SetRect({0, 0, 10, 10});
    // The old parameters are translated below: Middle becomes Normal, the flag against built-in
    // patterns becomes a pattern mode, and one word per line stays an attribute.
    text->recognizerParams.speed = Recognizer::TRecognizerSpeed::Middle;
    text->recognizerParams.flags.Add(Recognizer::TRecognizerFlag::OneWordPerLine)
        .Add(Recognizer::TRecognizerFlag::DoNotUseBuiltInPatterns);
    const auto barcode = VObj::CreateObject<DP::IBarcodeBlock>(u"DocumentProcessing.BarcodeBlock");
    barcode->id = VObj::CGuid::Create();
    barcode->region->SetRect({10, 10, 20, 20});
    // The old list mixes barcodes and supplements. The loader must sort them into two sets, Code39
    // into one and TwoDigitSupplement into the other.
    barcode->params.kinds = {Barcodes::TBarcodeKind::Code39, Barcodes::TBarcodeKind::TwoDigitSupplement};
    source->root->children = {text, barcode};
    source->root->region->SetRect({0, 0, 20, 20});

    // The areas are stored as objects with the name of their class, so the loader can create them
    // only while a class is registered under this name.
    const Tests::CRegisteredClass registered(VObj::Creatable<COldArea>(u"DAVovuvo.LVBlockEmulator"));
    COldArea area;
    area.region = CreateRegion();
    area.region->SetRect({100, 0, 110, 10});
    CRecordWriter record;
    record.Small(6001).Put(*source, 1, 2, 3, 4, 5, 0, 2, 7).Object(&area);
    // The same object is stored a second time, now without a region. Such an area gives no block,
    // so the root has three: text, barcode and the first area. This relies on Object having stored
    // the first state at once.
    area.region = nullptr;
    const auto layout = Load(record.Put(8).Object(&area).Finish());
    ASSERT_TRUE(layout);
    EXPECT_EQ(objects[4].value, 5);
    IContainerBlock& root = layout->GetRootContainer();
    ASSERT_EQ(root.GetCount(), 3);
    INullableOcrOptions& options = root.GetAt(0)->AsTextBlock().GetOcrOptions();
    EXPECT_TRUE(options.IsComplete());
    EXPECT_EQ(options.GetSpeedQualityMode(), TOcrSpeedQualityMode::Normal);
    EXPECT_EQ(options.GetPatternMode(), TUserPatternMode::ReadWithUserPattern);
    EXPECT_EQ(options.GetAttributes().Get(TOcrOptions::OneWordPerLine), true);
    INullableBarcodeBlockOptions& codes = root.GetAt(1)->AsBarcodeBlock().GetBarcodeBlockOptions();
    EXPECT_EQ(codes.GetAllowedTypes(), VObj::CEnumSet<TBarcodeType>{TBarcodeType::Code39});
    EXPECT_EQ(codes.GetAllowedSupplementTypes(),
              VObj::CEnumSet<TBarcodeSupplementType>{TBarcodeSupplementType::TwoDigit});
    EXPECT_EQ(root.GetAt(2)->GetType(), TBlockType::AutoAnalysis);
    EXPECT_EQ(root.GetRegion().GetRects().size(), 3u);
    // A record that begins with 5999 isn't refused with an error but gives null; Load also checks
    // that nothing was consumed.
    EXPECT_EQ(Load(CRecordWriter().Small(5999).Finish()), nullptr);
}

TEST_F(OldSdkLayout, HasWhatWasLearntOfCheckmarks) {
    const auto block = VObj::CreateObject<IBlockFactory>(u"Kavari.BlockFactory")->CreateNewBlock(TBlockType::Checkmark);
    const auto data = VObj::CreateObject<Ocr::IAutoCheckmarkSerializableData>(u"AutoCheckmarkProperties");
    // The seven numbers all differ, so the 7 read back below shows which of them became the first
    // value.
    data->SetRecord({{1, 2, 3, 4, 5, 6, 7}, nullptr});
    VObj::CMemoryFile file(VObj::StoredBytes(*data));
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    loader->LoadCheckmarkTrainingData(archive, block->AsCheckmarkBlock());
    EXPECT_EQ(block->AsCheckmarkBlock().GetTrainingData().GetValue0(), 7);
}

}  // namespace
}  // namespace Kavari
