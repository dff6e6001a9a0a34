#pragma once

#include "OcrExport/Files/PackedPicture.h"
#include "OcrExport/Page/Lists.h"
#include "OcrExport/Page/PageModel.h"

#include <map>

/// Texts as browsers know them: what HTML files and the chapters of books share. The syntax is that of XML, too.
namespace OcrExport {

struct CHtmlRules {
    /// How looks are written: not at all, as HTML 3.2 did, beside each text, or as classes of a style sheet.
    enum class EStyling { None, Elements, Attributes, Sheet };
    /// How large letters are: in the seven steps of browsers, in points, or beside those that the reader has chosen.
    enum class ESizes { Steps, Points, Relative };

    EStyling styling = EStyling::Sheet;
    /// None: neither names nor sizes of fonts are written.
    VObj::COptional<ESizes> fonts = ESizes::Steps;
    // Whether headings, and lists and notes, are written as such.
    bool hasHeadings = true;
    bool hasStructure = true;
    /// EPUB 3 has words for notes; EPUB 2 can't begin a list with another number than 1.
    bool namesNotes = false;
    bool countsFromAny = true;
    /// None: pictures are left out.
    VObj::COptional<Export::CPictureParams> pictures;
};

/// What markup needs of the file that it goes into.
class IHtmlFile {
public:
    /// Called before anything of the heading is written; answers the id that it gets.
    virtual std::string BeginHeading(int32_t level, VObj::CUnicodeString text) = 0;
    /// Answers how texts refer to the picture.
    virtual std::string KeepPicture(const CPackedPicture& picture) = 0;

protected:
    ~IHtmlFile() = default;
};

class CHtmlMarkup {
public:
    CHtmlMarkup(CHtmlRules markupRules, IHtmlFile& markupFile) : rules(std::move(markupRules)), file(markupFile) {}

    void AddBlock(const CPage& page, const CBlock& block);
    void AddParagraph(const CParagraph& paragraph);
    /// As large as on its page, with further attributes.
    void AddPicture(const CPage& page, const CBlock& block, std::string_view attributes = {});
    /// Any other markup. It ends the lists before it.
    void Add(std::string_view markup);

    std::string MakeRun(const CRun& run);

    std::size_t GetLength() const noexcept { return text.size(); }
    /// What was written since it was last taken. A list may go on behind it.
    std::string Take() { return std::exchange(text, {}); }
    /// The same with all that must stand in one file with it: the ends of lists, and notes.
    std::string TakeWhole();
    /// The classes of all texts, as the lines of a style sheet.
    std::string MakeSheet() const;

private:
    const CHtmlRules rules;
    IHtmlFile& file;
    std::string text;
    std::string notes;
    int32_t noteCount = 0;
    CListReader lists;
    /// Those that are open, each inside the one before it.
    VObj::CArray<CListItem> items;
    /// Classes of the style sheet by what they say.
    std::map<std::string, int32_t> classes;

    using EStyling = CHtmlRules::EStyling;
    bool HasStyles() const { return rules.styling == EStyling::Attributes || rules.styling == EStyling::Sheet; }

    void AddTable(const CPage& page, const CBlock& table);
    void AddTextElement(const CParagraph& paragraph, std::string_view name, std::string_view attributes);
    bool IsListWritten(const CListItem& item) const;
    void BeginItem(const CListItem& item);
    void EndItems(int32_t level);
    std::string MakeLooks(std::string_view style);
    std::string MakeAlignment(const CParagraph& paragraph);
    std::string MakeFont(const TextLayout::CCharParams& looks, const std::string& text) const;
    std::string MakeStyle(const TextLayout::CCharParams& looks) const;
    std::string MakeReference(std::string mark, const CNote& note);
};

/// A text for style sheets, without what would end it there, or in an attribute.
std::string MakeCssText(VObj::CUnicodeStringView text);

}  // namespace OcrExport
