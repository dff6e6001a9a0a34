#pragma once

#include <Barcodes/Params.h>
#include <DocumentProcessing/TextBlockParams.h>
#include <Image/IRegion.h>
#include <Kavari/BlockColor.h>
#include <Kavari/PropertySet.h>
#include <Lorvane/Params.h>
#include <Ocr/IRecognizerText.h>
#include <Recognizer/Params.h>

#include <VObj/Modules/ClassRegistry.h>

/// What analysis finds on a page: a tree of blocks. They are data, made by name ("DocumentProcessing.TextBlock" and so
/// on) and used by one thread at a time. Places are those of the page's image. Objects that a block holds are never
/// null and its own, unless it says so.
namespace DocumentProcessing {

enum class EBlockKind : int32_t {
    Container = 0,
    Text = 1,
    Table = 2,
    RasterPicture = 3,
    VectorPicture = 4,
    Separator = 5,
    SeparatorsBox = 6,
    Barcode = 7,
    Checkmark = 8,
    GroupCheckmark = 9,
};

/// How a picture or a text is turned to stand upright.
enum class ETurn : int32_t { Unknown = -1, None = 0, CounterClockwise = 1, Clockwise = 2, UpsideDown = 3 };

/// Reads or writes a number that stored data may have between two bounds.
template <class T>
void SerializeNumber(VObj::CArchive& archive, T& value, int32_t least, int32_t greatest) {
    auto number = static_cast<int32_t>(value);
    archive.Serialize(number);
    archive.Check(number >= least && number <= greatest);
    value = static_cast<T>(number);
}

class IBlock : public virtual VObj::IObject {
public:
    virtual EBlockKind GetKind() const = 0;

    /// Texts are kept under it, so every block that analysis makes has one. A block made by name has none yet.
    VObj::CGuid id;
    /// Empty in a new block.
    VObj::CPtr<Image::IRegion> region = VObj::CreateObject<Image::IRegion>(u"Image.Region");
    /// 0 background, 1 foreground, 2 hidden; -1 when nobody has said.
    int32_t layer = -1;
    Kavari::CBlockColor color = Kavari::NoColor;
    /// The place in an order that the user gave; -1 for none.
    int32_t order = -1;
    bool attribute = false;
    /// What others keep with the block. Null until somebody brings a set.
    VObj::CPtr<Kavari::IPropertySet> properties;

    /// Version 0, the fields in this order; the fields of the kind follow.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(id, region);
        archive.Check(region != nullptr);
        SerializeNumber(archive, layer, -1, 2);
        archive.Serialize(color, order, attribute, properties);
    }
};

template <EBlockKind Kind>
class TBlock : public IBlock {
public:
    EBlockKind GetKind() const override { return Kind; }
};

/// A block that consists of others, in reading order. None of them is null.
class IBlockGroup : public virtual VObj::IObject {
public:
    VObj::CArray<VObj::CPtr<IBlock>> children;
};

template <EBlockKind Kind>
class TBlockGroup : public TBlock<Kind>, public IBlockGroup {
public:
    void Serialize(VObj::CArchive& archive) override {
        TBlock<Kind>::Serialize(archive);
        archive.Serialize(children);
        archive.Check(std::ranges::find(children, nullptr) == children.end());
    }
};

/// "DocumentProcessing.ContainerBlock"
using IContainerBlock = TBlockGroup<EBlockKind::Container>;
/// "DocumentProcessing.SeparatorsBoxBlock"
using ISeparatorsBoxBlock = TBlockGroup<EBlockKind::SeparatorsBox>;
/// "DocumentProcessing.VectorPictureBlock"
using IVectorPictureBlock = TBlock<EBlockKind::VectorPicture>;

/// "DocumentProcessing.GroupCheckmarkBlock"
class IGroupCheckmarkBlock : public TBlockGroup<EBlockKind::GroupCheckmark> {
public:
    /// How many marks may be set; the second is -1 for any number.
    int32_t minCount = 0;
    int32_t maxCount = -1;

    void Serialize(VObj::CArchive& archive) override {
        TBlockGroup::Serialize(archive);
        archive.Serialize(minCount, maxCount);
    }
};

/// How letters or marks stand on their ground.
struct CGraphicParams {
    /// 0 dark on light, 1 light on dark, -1 unknown.
    int32_t inversion = -1;
    ETurn turn = ETurn::Unknown;
    bool flag = false;

    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        SerializeNumber(archive, inversion, -1, 1);
        SerializeNumber(archive, turn, -1, 3);
        archive.Serialize(flag);
    }
    friend bool operator==(const CGraphicParams&, const CGraphicParams&) = default;
};

/// A part of a text block that was written by hand.
struct CHandwrittenItem {
    VObj::CPtr<Image::IRegion> region;
    VObj::CPtr<Ocr::IRecognizerText> text;

    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.Serialize(region, text);
        archive.Check(region && text);
    }
};

/// "DocumentProcessing.TextBlock"
class ITextBlock : public TBlock<EBlockKind::Text> {
public:
    /// From 0, plain text, to 7.
    int32_t fieldMarking = 0;
    CGraphicParams graphic;
    /// The direction of the lines: 0 horizontal, 1 vertical, -1 unknown.
    int32_t direction = -1;
    bool attributeB = false;
    VObj::COptional<uint8_t> attributeC;
    /// 0 to 2.
    int32_t attributeF = 0;

    VObj::CEnumSet<Kavari::TAllowedParagraphType> paragraphTypes = VObj::CEnumSet<Kavari::TAllowedParagraphType>::All();

    // With what the block is read.
    Recognizer::CRecognizerParams recognizerParams;
    Lorvane::CObjectsExtractionParams extractionParams;
    CTextBlockParams textParams;
    /// Whether the block was read, and where its text is.
    VObj::CPtr<Ocr::IRecognizerText> text = VObj::CreateObject<Ocr::IRecognizerText>(u"RecognizerText");
    VObj::CArray<CHandwrittenItem> handwritten;
    /// Whether a cell shows the block, so that the lines around it are none of its letters. Not stored.
    bool isInCell = false;

    void Serialize(VObj::CArchive& archive) override {
        TBlock::Serialize(archive);
        SerializeNumber(archive, fieldMarking, 0, 7);
        archive.Serialize(graphic);
        SerializeNumber(archive, direction, -1, 1);
        archive.Serialize(attributeB, attributeC);
        SerializeNumber(archive, attributeF, 0, 2);
        archive.Serialize(paragraphTypes, recognizerParams, extractionParams, textParams, text, handwritten);
        archive.Check(text != nullptr);
    }
};

struct CTableCell {
    /// Counted in columns and rows; right and bottom lie beyond the cell.
    VObj::CRect place;
    /// 0 to 3.
    int32_t segmentation = 0;
    int32_t value = -1;
    /// Never null.
    VObj::CPtr<IBlock> content;

    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.Serialize(place);
        SerializeNumber(archive, segmentation, 0, 3);
        archive.Serialize(value, content);
        archive.Check(content != nullptr);
    }
};

/// "DocumentProcessing.TableBlock": a grid of cells. Lines are counted from the left and from the top. The outer ones
/// are the edges of the region, which must be set first. A new table has one cell; what a new cell holds is a text
/// block with an id of its own, which covers the cell.
class ITableBlock : public TBlock<EBlockKind::Table> {
public:
    virtual int32_t GetColumnCount() const = 0;
    virtual int32_t GetRowCount() const = 0;
    /// The x of a line between columns; there is one more than there are columns.
    virtual int32_t GetColumnLine(int32_t index) const = 0;
    virtual int32_t GetRowLine(int32_t index) const = 0;

    /// How a line looks beside one row or column: -1 unknown, 0 plain, up to 3.
    virtual int32_t GetColumnLineKind(int32_t index, int32_t row) const = 0;
    virtual int32_t GetRowLineKind(int32_t index, int32_t column) const = 0;
    virtual void SetColumnLineKind(int32_t index, int32_t row, int32_t kind) = 0;
    virtual void SetRowLineKind(int32_t index, int32_t column, int32_t kind) = 0;

    /// Adds a line between two others. The cells that it crosses are divided: the first part keeps what was there.
    virtual void AddColumnLine(int32_t x) = 0;
    virtual void AddRowLine(int32_t y) = 0;
    /// Makes one cell of all that lie in the rectangle, which must not cut any. It keeps what the first one held.
    virtual void MergeCells(const VObj::CRect& place) = 0;
    /// Begins anew with these lines between the outer ones; no cell is left.
    virtual void SetGrid(const VObj::CArray<int32_t>& columnLines, const VObj::CArray<int32_t>& rowLines) = 0;

    /// From top to bottom and from left to right.
    virtual const VObj::CArray<CTableCell>& GetCells() const = 0;
    /// The cell that covers a point of the grid, which must lie inside. Its place is not to be changed.
    virtual CTableCell& GetCell(int32_t column, int32_t row) = 0;
    /// Where the cell lies on the page.
    VObj::CRect GetCellRect(const CTableCell& cell) const {
        return {GetColumnLine(cell.place.left), GetRowLine(cell.place.top), GetColumnLine(cell.place.right),
                GetRowLine(cell.place.bottom)};
    }
};

/// "DocumentProcessing.RasterPictureBlock"
class IRasterPictureBlock : public TBlock<EBlockKind::RasterPicture> {
public:
    /// 0 to 2, -1 to 1 and -1 to 7.
    int32_t attributeA = 0;
    int32_t attributeB = -1;
    int32_t attributeC = -1;

    void Serialize(VObj::CArchive& archive) override {
        TBlock::Serialize(archive);
        SerializeNumber(archive, attributeA, 0, 2);
        SerializeNumber(archive, attributeB, -1, 1);
        SerializeNumber(archive, attributeC, -1, 7);
    }
};

/// "DocumentProcessing.SeparatorBlock"
class ISeparatorBlock : public TBlock<EBlockKind::Separator> {
public:
    VObj::CPoint start;
    VObj::CPoint end;
    int32_t thickness = 0;
    /// -1 unknown, 0 plain, 1.
    int32_t kind = -1;
    int32_t value = 0;

    void Serialize(VObj::CArchive& archive) override {
        TBlock::Serialize(archive);
        archive.Serialize(start, end, thickness);
        archive.Check(thickness >= 0);
        SerializeNumber(archive, kind, -1, 1);
        archive.Serialize(value);
    }
};

struct CBarcodeSymbol {
    char16_t character = 0;
    uint16_t value = 0;
    /// Bits 0 to 2.
    uint32_t flags = 0;

    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.Serialize(character, value, flags);
    }
    friend bool operator==(const CBarcodeSymbol&, const CBarcodeSymbol&) = default;
};

/// "DocumentProcessing.BarcodeBlock"
class IBarcodeBlock : public TBlock<EBlockKind::Barcode> {
public:
    Barcodes::TBarcodeKind kind = Barcodes::TBarcodeKind::NotFound;
    Barcodes::TBarcodeKind supplement = Barcodes::TBarcodeKind::NoSupplement;
    uint16_t valueA = 0;
    uint16_t valueB = 0;
    uint8_t valueC = 0;
    /// None for a code that was found and not read.
    VObj::CArray<CBarcodeSymbol> symbols;
    CGraphicParams graphic;
    double number = 0;
    /// May be null.
    VObj::CPtr<VObj::IObject> attached;
    /// With what the block is read.
    Barcodes::CBarcodeParameters params;

    void Serialize(VObj::CArchive& archive) override {
        TBlock::Serialize(archive);
        archive.Serialize(kind, supplement, valueA, valueB, valueC, symbols, graphic, number, attached, params);
    }
};

/// "DocumentProcessing.CheckmarkBlock"
class ICheckmarkBlock : public TBlock<EBlockKind::Checkmark> {
public:
    /// 0 not set, 1 set, 2 corrected, 3 not recognised.
    int32_t state = 3;
    /// 0 found by its looks, 1 square, 2 without a frame, 3 circle.
    int32_t type = 0;
    bool flagA = false;
    bool flagB = false;
    int32_t value = 0;
    /// How likely the first three states are.
    std::array<double, 3> probabilities{};
    /// What was learnt of a mark of type 0. May be null.
    VObj::CPtr<VObj::IObject> trainingData;
    CGraphicParams graphic;

    void Serialize(VObj::CArchive& archive) override {
        TBlock::Serialize(archive);
        SerializeNumber(archive, state, 0, 3);
        SerializeNumber(archive, type, 0, 3);
        archive.Serialize(flagA, flagB, value, probabilities[0], probabilities[1], probabilities[2], trainingData,
                          graphic);
    }
};

/// "DocumentProcessing.Layout": the blocks of one page.
class ILayout : public virtual VObj::IObject {
public:
    VObj::CPtr<IContainerBlock> root = VObj::CreateObject<IContainerBlock>(u"DocumentProcessing.ContainerBlock");
    Kavari::CBlockColor firstColor = Kavari::WhiteColor;
    Kavari::CBlockColor secondColor = Kavari::BlackColor;
    bool attribute = false;
    /// What others keep with the layout. Null until somebody brings a set.
    VObj::CPtr<Kavari::IPropertySet> properties;

    /// Version 0, the fields in this order.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(root, firstColor, secondColor, attribute, properties);
        archive.Check(root != nullptr);
    }
};

}  // namespace DocumentProcessing
