#pragma once

#include <Kavari/PageIds.h>
#include <TextLayout/Paragraph.h>

#include <VObj/Undo/Undo.h>

namespace Image {
class IRegion;
}
namespace Synthesis {
enum class TParagraphExtraction : int32_t;
}

/// The text of a page.
namespace TextLayout {

class IStyleCollection;
class ITextStorage;
class ITextVariantsStorage;

enum class EElementKind : int32_t { Text = 0, Table = 1, Picture = 2, Barcode = 3 };
/// What a text is on its page.
enum class ETextKind : int32_t { Body = 0, RunningTitle = 3, Signature = 13 };

/// What a storage has for one block, seen through a small object that keeps the storage alive. Once the storage has
/// nothing under the id any more, or something of another kind, everything but the first four questions is an internal
/// error.
class IPageElement : public virtual VObj::IObject {
public:
    virtual ITextStorage& GetStorage() const = 0;
    virtual VObj::CGuid GetId() const = 0;
    virtual EElementKind GetKind() const = 0;
    virtual bool IsDeleted() const = 0;
};

/// What recognition says of a character that may have been edited since.
struct CRecognizedCharInfo {
    /// Without a text for a character that was not recognised; the rest then says nothing.
    CRecognizedPlace place;
    VObj::CRect rect;
    /// Its name in the language database; empty for blanks.
    VObj::CUnicodeString language;
    bool isWordStart = false;
    bool isInSignature = false;
    /// As far as the page's text variants storage has them. Of a word, where it starts, its own text is the first.
    VObj::CArray<CReading> charReadings;
    VObj::CArray<CReading> wordReadings;
};

class IText : public IPageElement {
public:
    virtual ETextKind GetTextKind() const = 0;
    virtual void SetTextKind(ETextKind kind) = 0;

    /// Whether fonts, sizes, bold and italic are those that the page's own file names. Synthesis then measures none.
    virtual bool HasFileFonts() const = 0;
    virtual void SetHasFileFonts(bool hasFileFonts) = 0;

    /// As they are now; later changes don't reach them.
    virtual CParagraphs GetParagraphs() const = 0;
    virtual CRecognizedCharInfo GetRecognized(int32_t paragraph, int32_t index) const = 0;

    // Changes. A paragraph or a character that is not there is an internal error.

    /// Puts other characters in the place of some. As many as there were keep their places on the page, so a corrected
    /// word stays where it was read. The new ones look like what they replace, or like the one before, and are not
    /// suspicious.
    virtual void Replace(int32_t paragraph, int32_t from, int32_t to, VObj::CUnicodeStringView characters) = 0;
    virtual void InsertParagraph(int32_t index, CParagraph paragraph) = 0;
    virtual void RemoveParagraphs(int32_t from, int32_t to) = 0;
    /// Puts these in the place of all others, as one change.
    virtual void SetParagraphs(CParagraphs paragraphs) = 0;

    // Somebody formats by hand: synthesis will leave alone what he has set.

    virtual void SetParagraphFormat(int32_t paragraph, const CParagraphFormat& format) = 0;
    /// Sets the named fields only.
    virtual void SetCharParams(int32_t paragraph, int32_t from, int32_t to, const CCharParams& params,
                               CCharParamSet fields) = 0;
};

struct CTextTableCell {
    /// Counted in columns and rows; right and bottom lie beyond the cell.
    VObj::CRect grid;
    /// The element that the cell shows. There always is one, and it is no table.
    VObj::CGuid content;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(grid, content); }
    friend bool operator==(const CTextTableCell&, const CTextTableCell&) = default;
};

struct CTextTableGrid {
    /// Where columns and rows end, outer edges included.
    VObj::CArray<int32_t> columns;
    VObj::CArray<int32_t> rows;
    /// They cover the grid without a gap. A storage orders them from top to bottom and from left to right.
    VObj::CArray<CTextTableCell> cells;

    /// The three arrays.
    void Serialize(VObj::CArchive& archive) { archive.Serialize(columns, rows, cells); }
    friend bool operator==(const CTextTableGrid&, const CTextTableGrid&) = default;
};

/// Its changes follow those of the table block, whose separators are the boundaries here. Boundaries between cells, and
/// cells, are named by their place in the grid as it is before the change.
class ITextTable : public IPageElement {
public:
    virtual CTextTableGrid GetGrid() const = 0;
    /// The cell that covers a point of the grid; -1 outside.
    virtual int32_t FindCell(const VObj::CPoint& gridPoint) const = 0;

    /// Adds a boundary behind another one. The cells that it crosses grow by a column.
    virtual void InsertColumnBoundary(int32_t after, int32_t x) = 0;
    virtual void InsertRowBoundary(int32_t after, int32_t y) = 0;
    /// False, and nothing changed, for an outer boundary and one at which a cell ends.
    virtual bool DeleteColumnBoundary(int32_t index) = 0;
    virtual bool DeleteRowBoundary(int32_t index) = 0;

    /// Makes one cell of those in the rectangle, which must not cut any. Their texts become one, under the new id.
    virtual void MergeCells(const VObj::CRect& grid, const VObj::CGuid& id) = 0;
    /// Makes two cells of one, at a boundary inside it. Each line of its text goes to the side where its middle lies.
    virtual void SplitCellByColumn(int32_t cell, int32_t boundary, const VObj::CGuid& first,
                                   const VObj::CGuid& second) = 0;
    virtual void SplitCellByRow(int32_t cell, int32_t boundary, const VObj::CGuid& first,
                                const VObj::CGuid& second) = 0;
    /// Makes the cell show another element, an empty text if there is none under the id yet. What it showed before
    /// stays until it is removed.
    virtual void SetContent(int32_t cell, const VObj::CGuid& id) = 0;
};

class ITextPicture : public IPageElement {
public:
    virtual VObj::CPtr<Image::IRegion> GetRegion() const = 0;
    virtual void SetRegion(const Image::IRegion& region) = 0;
};

class ITextBarcode : public IPageElement {
public:
    virtual VObj::CUnicodeString GetText() const = 0;
};

/// A word that an analysis of the whole document has found on the page.
struct CLexicalToken {
    /// Such as one half of a word that a line's end breaks.
    struct CPart {
        int32_t begin = 0;
        VObj::CArray<VObj::CRect> rects;
        VObj::CPoint center;

        void Serialize(VObj::CArchive& archive) { archive.Serialize(begin, rects, center); }
        friend bool operator==(const CPart&, const CPart&) = default;
    };

    /// The recognised text that it stands in, and where its last part ends there.
    VObj::CGuid text;
    int32_t end = 0;
    VObj::CArray<CPart> parts;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(text, end, parts); }
    friend bool operator==(const CLexicalToken&, const CLexicalToken&) = default;
};

/// Tells listeners what has just changed. Changes that are undone are told like any others.
struct CTextStorageChange {
    enum class EKind {
        /// Everything was loaded or cleared.
        Content,
        ElementAdded,
        ElementRemoved,
        /// A table's grid, a picture's region, a barcode's text or the kind of a text.
        ElementChanged,
        /// Some paragraphs of a text stand in the place of others.
        Paragraphs,
    };

    EKind kind = EKind::Content;
    VObj::CGuid element;
    /// Whether what has changed is a running title, by the kind of its text or by its style.
    bool isRunningTitle = false;
    int32_t firstParagraph = 0;
    int32_t removedParagraphs = 0;
    int32_t insertedParagraphs = 0;
};

class ITextStorageListener {
public:
    virtual ~ITextStorageListener() = default;
    virtual void OnTextStorageChanged(ITextStorage& storage, const CTextStorageChange& change) = 0;
};

/// Leads a text storage to the page's text variants storage, which is loaded only when somebody asks for it.
class ITextVariantsSupplier : public virtual VObj::IObject {
public:
    /// May be null.
    virtual VObj::CPtr<ITextVariantsStorage> GetTextVariantsStorage() = 0;
};

/// "Text.TextStorage": all texts, tables, pictures and barcodes of a page by the ids of their blocks, as one flat list:
/// what stands in a table's cells is in it too. A null id is an internal error.
///
/// Every change can be undone while an undo manager is attached, loading included. Equal contents store equal bytes.
/// One thread at a time uses a storage with its elements; paragraphs and recognised texts are values that any thread
/// may read.
class ITextStorage : public Undo::CUndoableImpl {
public:
    /// Null when there is none.
    virtual VObj::CPtr<IPageElement> FindElement(const VObj::CGuid& id) = 0;
    /// In the order of their ids.
    virtual VObj::CArray<VObj::CPtr<IPageElement>> GetElements() = 0;
    /// Null when no character of any text comes from it.
    virtual std::shared_ptr<const CRecognizedText> GetRecognizedText(const VObj::CGuid& id) const = 0;

    // What stood under the id is replaced.

    /// The next recognition of the page reads a block that it doesn't know yet, over what is put here. So whoever types
    /// into a new block has that read first, and then edits its text.
    virtual void SetRecognizedText(const VObj::CGuid& id, CRecognizedText text,
                                   Synthesis::TParagraphExtraction extraction) = 0;
    /// Cells get empty texts where there are none yet.
    virtual void SetTable(const VObj::CGuid& id, CTextTableGrid grid) = 0;
    virtual void SetBarcodeText(const VObj::CGuid& id, VObj::CUnicodeStringView text) = 0;
    /// Made with an empty region when there is none.
    virtual VObj::CPtr<ITextPicture> GetPicture(const VObj::CGuid& id) = 0;

    /// A table goes with what its cells show. Of a cell's text an empty one is left. Does nothing for an id that is not
    /// there.
    virtual void RemoveElement(const VObj::CGuid& id) = 0;
    /// Removes all elements. The storage keeps its page.
    virtual void Clear() = 0;
    /// Takes back what synthesis has set. Letters, and what somebody has formatted, stay.
    virtual void ResetFormatting() = 0;

    /// Those of a text go when it is recognised anew. Changes are neither told nor undone.
    virtual VObj::CArray<CLexicalToken> GetLexicalTokens() const = 0;
    virtual void SetLexicalTokens(VObj::CArray<CLexicalToken> tokens) = 0;

    /// The page that the text belongs to, and the styles of its document or null. Neither is undone.
    virtual void SetPage(Kavari::CStoredPageId page, VObj::CPtr<IStyleCollection> styles) = 0;
    virtual Kavari::CStoredPageId GetPage() const = 0;
    /// Whether the text has styles that the document has not, as one from another document may.
    virtual bool NeedsStyles() const = 0;
    /// Where other readings of recognised texts are; null for nowhere.
    virtual void SetVariantsSupplier(VObj::CPtr<ITextVariantsSupplier> supplier) = 0;

    /// Listeners are called from the highest priority to the lowest. They are not owned: one that goes first removes
    /// itself. Adding one twice is an internal error.
    virtual void AddListener(ITextStorageListener& listener, int32_t priority) = 0;
    virtual void RemoveListener(ITextStorageListener& listener) = 0;
};

}  // namespace TextLayout
