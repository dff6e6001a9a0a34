#include "OcrExport/Files/Markup.h"
#include "OcrExport/Word/OdtMarkup.h"
#include "OcrExport/Word/OdtWriter.h"

/// The styles of ODT files: those that people see, and those that things have for their looks.
namespace OcrExport {

std::string COdtWriter::MakeListStyles() const {
    const VObj::CArray<CListItem>& known = GetLists();
    std::string styles;
    for (std::size_t i = 0; i < known.size(); ++i) {
        const CListItem& item = known[i];
        constexpr std::string_view formats[] = {"", "1", "a", "A"};
        const bool isBullet = item.numbering == ENumbering::Bullets;
        const std::string_view element = isBullet ? "text:list-level-style-bullet" : "text:list-level-style-number";
        styles +=
            Markup("<text:list-style style:name='List", i + 1, "'><", element, " text:level='", item.level + 1, "'");
        styles += isBullet ? Markup(" text:bullet-char='", VObj::CUnicodeStringView(item.after), "'")
                           : Markup(" style:num-format='", formats[static_cast<int32_t>(item.numbering)],
                                    "' text:start-value='", item.number, "' style:num-prefix='",
                                    VObj::CUnicodeStringView(item.before), "' style:num-suffix='",
                                    VObj::CUnicodeStringView(item.after), "'");
        // Where it stands is said by its paragraph.
        styles += Markup(
            "><style:list-level-properties text:list-level-position-and-space-mode='label-alignment'>"
            "<style:list-level-label-alignment text:label-followed-by='listtab'/>"
            "</style:list-level-properties></",
            element, "></text:list-style>");
    }
    return styles;
}

std::string COdtWriter::MakeAutomaticStyles() const {
    std::string styles;
    for (const auto& [style, number] : looksStyles) {
        styles += Markup("<style:style style:name='a", number, "'", style);
    }
    return styles;
}

std::string COdtWriter::MakeStyleSheet() {
    TextLayout::CCharParams usual;
    usual.fontName = GetParams().plainTextFont;
    usual.size = 200;
    const VObj::COptional<CLocale> locale = FindLocale();
    const std::string language =
        !locale ? ""
                : Markup(" fo:language='", locale->language, "' fo:country='", locale->country,
                         "' style:language-complex='", locale->language, "' style:country-complex='", locale->country,
                         "' style:language-asian='", locale->language, "' style:country-asian='", locale->country, "'");
    std::string sheet = Markup(XmlHead, "<office:document-styles", OdfNamespaces,
                               "><office:styles><style:default-style style:family='paragraph'>"
                               "<style:paragraph-properties fo:orphans='2' fo:widows='2'/><style:text-properties",
                               MakeTextProperties(usual), language,
                               Has(Kavari::TRtfExportOptions::WordsAutoHyphenation) ? " fo:hyphenate='true'" : "",
                               "/></style:default-style>"
                               "<style:style style:name='Standard' style:family='paragraph' style:class='text'/>"
                               "<style:style style:name='Frame' style:family='graphic'/>"
                               // Programs would else give links looks of their own.
                               "<style:style style:name='Internet_20_link' style:display-name='Internet link' "
                               "style:family='text'/><style:style style:name='Visited_20_Internet_20_Link' "
                               "style:display-name='Visited Internet Link' style:family='text'/>");
    for (int32_t level = 1; level <= 9; ++level) {
        sheet +=
            Markup("<style:style style:name='Heading_20_", level, "' style:display-name='Heading ", level,
                   "' style:family='paragraph' style:parent-style-name='Standard' style:default-outline-level='", level,
                   "' style:class='text'><style:paragraph-properties fo:keep-with-next='always'/></style:style>");
    }
    for (const VObj::CGuid& id : GetNamedStyles()) {
        sheet += Markup("<style:style style:name='Style", GetStyleNumber(id), "' style:display-name='",
                        GetStyleName(id), "' style:family='paragraph' style:parent-style-name='Standard'/>");
    }
    sheet += Markup(
        "<style:style style:name='Footnote_20_Symbol' style:display-name='Footnote Symbol' "
        "style:family='text'><style:text-properties style:text-position='super 58%'/></style:style>"
        "<text:notes-configuration text:note-class='footnote' "
        "text:citation-style-name='Footnote_20_Symbol' style:num-suffix=' ' text:start-value='",
        GetNoteNumbering().first - 1, "' text:start-numbering-at='", GetNoteNumbering().isByPage ? "page" : "document",
        "'/></office:styles><office:automatic-styles>");
    for (std::size_t i = 0; i < pageStyles.size(); ++i) {
        sheet +=
            Markup("<style:page-layout style:name='Layout", i + 1, "'>", pageStyles[i].layout, "</style:page-layout>");
    }
    // Running titles look for theirs here.
    sheet += MakeAutomaticStyles() + "</office:automatic-styles><office:master-styles>";
    for (std::size_t i = 0; i < pageStyles.size(); ++i) {
        const int32_t next = pageStyles[i].next;
        sheet += Markup("<style:master-page style:name='Page", i + 1, "' style:page-layout-name='Layout", i + 1, "'",
                        next > 0 ? Markup(" style:next-style-name='Page", next, "'") : "", ">", pageStyles[i].titles,
                        "</style:master-page>");
    }
    return sheet + "</office:master-styles></office:document-styles>";
}

}  // namespace OcrExport
