#include "OcrExport/Word/DocxMarkup.h"
#include "OcrExport/Word/DocxWriter.h"

#include <ranges>

/// How DOCX files divide a text into sections, which have their paper, columns and running titles.
namespace OcrExport {

using VObj::CRect;

void CDocxWriter::BeginSection(const CSectionLooks& looks) {
    if (GetSection()) {
        CloseSection();
        if (looks.beginsPage) {
            WriteHeldSections();
            const std::string last = MakeSection(*GetSection());
            tail.insert(sectionPlace, last);
        } else {
            heldSections.push_back({held.size() + sectionPlace, *GetSection()});
        }
        BeginNext();
        nextBreak.clear();
    }
    leftMargin = looks.margins.left;
}

void CDocxWriter::WriteHeldSections() {
    CSectionLooks next = *GetSection();
    for (auto& [place, looks] : heldSections | std::views::reverse) {
        // Some programs give all pages that the last section goes on with the room below the first one.
        looks.margins.bottom = looks.overleaf ? looks.margins.bottom : next.margins.bottom;
        const bool hasOwn =
            looks.overleaf || !next.overleaf ||
            (AreAlike(next.overleaf->header, looks.header) && AreAlike(next.overleaf->footer, looks.footer));
        if (!hasOwn) {
            looks.overleaf = next.overleaf;
            looks.alternates = next.alternates;
        }
        next = looks;
    }
    std::size_t begin = 0;
    for (const auto& [place, looks] : std::exchange(heldSections, {})) {
        body << std::string_view(held).substr(begin, place - begin) << MakeSection(looks);
        begin = place;
    }
    body << std::string_view(held).substr(begin);
    held.clear();
}

std::string CDocxWriter::MakeNoteNumbering() const {
    const CNoteNumbering& numbering = GetNoteNumbering();
    return numbering.isByPage    ? "<w:footnotePr><w:numRestart w:val='eachPage'/></w:footnotePr>"
           : numbering.first > 1 ? Markup("<w:footnotePr><w:numStart w:val='", numbering.first, "'/></w:footnotePr>")
                                 : "";
}

/// Only titles can differ on the first page. Where its text begins higher or lower, blank room below the titles of the
/// others, or its own, makes up for it.
std::string CDocxWriter::MakeSection(const CSectionLooks& looks) {
    const CRect& margins = looks.margins;
    const CSectionLooks::CPageLooks first = looks.GetFirstPage();
    const CSectionLooks::CPageLooks others = looks.GetOtherPages();
    constexpr int32_t nearly = 60;
    const bool isDifferent =
        std::abs(first.top - others.top) > nearly ||
        (!looks.alternates && (!AreAlike(first.header, others.header) || !AreAlike(first.footer, others.footer)));
    const int32_t top = isDifferent ? std::min(first.top, others.top) : others.top;
    const auto getDistance = [](const CRunningTitles& own, const CRunningTitles& other) {
        return own.lines.empty()     ? other.distance
               : other.lines.empty() ? own.distance
                                     : std::min(own.distance, other.distance);
    };
    const int32_t above = getDistance(first.header, others.header);
    const int32_t below = getDistance(first.footer, others.footer);
    std::string allTitles;
    if (isDifferent) {
        allTitles = MakeTitles(looks, first.header, true, "first", above, first.top > top ? first.top : 0);
        allTitles += MakeTitles(looks, first.footer, false, "first", below);
    }
    hasFacingPages = hasFacingPages || looks.alternates;
    const int32_t textTop = isDifferent && others.top > top ? others.top : 0;
    for (const std::string_view pages : {"default", "even"}) {
        if (pages == "default" || hasFacingPages) {
            const CSectionLooks::CPageLooks usual =
                isDifferent || looks.alternates ? looks.GetPages(pages == "even") : first;
            allTitles += MakeTitles(looks, usual.header, true, pages, above, textTop);
            allTitles += MakeTitles(looks, usual.footer, false, pages, below);
        }
    }
    std::string written = Markup(
        "<w:sectPr>", allTitles, MakeNoteNumbering(), "<w:type w:val='", looks.beginsPage ? "nextPage" : "continuous",
        "'/><w:pgSz w:w='", looks.paper.width, "' w:h='", looks.paper.height, "'",
        looks.paper.width > looks.paper.height ? " w:orient='landscape'" : "", "/><w:pgMar w:top='", top, "' w:right='",
        margins.right, "' w:bottom='", margins.bottom, "' w:left='", margins.left, "' w:header='", above,
        "' w:footer='", below, "' w:gutter='0'/>", MakeFrameLines(looks.frame, "pgBorders", " w:offsetFrom='text'"));
    const int32_t number = std::max(looks.header.pageNumber, looks.footer.pageNumber);
    if (number >= 0 && looks.beginsPage) {
        written += Markup("<w:pgNumType w:start='", number, "'/>");
    }
    if (!looks.columns.empty()) {
        written += Markup("<w:cols w:num='", looks.columns.size(), "' w:equalWidth='0'>");
        for (const CSectionLooks::CColumn& column : looks.columns) {
            written += Markup("<w:col w:w='", column.width, "' w:space='", column.gap, "'/>");
        }
        written += "</w:cols>";
    }
    return written + (isDifferent ? "<w:titlePg/></w:sectPr>" : "</w:sectPr>");
}

/// A section has the titles of the one before it, unless it names its own: so somebody who changes them does so once.
/// `distance` is the section's. The text begins where the titles end, with the room below them: at `textTop`, unless
/// that is 0.
std::string CDocxWriter::MakeTitles(const CSectionLooks& looks, const CRunningTitles& running, bool isAbove,
                                    std::string_view pages, int32_t distance, int32_t textTop) {
    const int32_t titlesTop = running.lines.empty() ? distance : std::max(running.distance, distance);
    const int32_t room = textTop > 0 ? std::max(textTop - titlesTop - GetHeight(running), 1) : 0;
    const bool isFirst = pages == "first";
    int32_t noLast = 0;
    int32_t& last = isFirst ? noLast : lastTitles[{pages, isAbove}];
    if (running.IsEmpty() && last == 0 && room == 0 && !isFirst) {
        return "";
    }
    const std::string_view kind = isAbove ? "header" : "footer";
    const std::string_view element = isAbove ? "w:hdr" : "w:ftr";
    const auto addRoom = [&](int32_t height) {
        tail += Markup("<w:p><w:pPr><w:spacing w:before='0' w:after='0' w:line='", std::max(height, 20),
                       "' w:lineRule='exact'/></w:pPr></w:p>");
    };
    CRelations own;
    const auto make = [&](const CRunningTitles& lines) {
        CRelations others = std::exchange(relations, {});
        const std::string content = WriteApart([&] {
            if (isAbove && !lines.lines.empty() && lines.distance > distance) {
                addRoom(lines.distance - distance);
            }
            AddTitleLines(looks, lines);
            if (room > 0) {
                addRoom(room);
            } else if (lines.lines.empty()) {
                isFirst || !lines.IsEmpty() ? addRoom(0) : void(tail += "<w:p/>");
            }
        });
        own = std::exchange(relations, std::move(others));
        return Markup(XmlHead, "<", element, WordNamespaces, content, "</", element, ">");
    };
    // Pages that differ in what programs count have the same titles.
    CRunningTitles uncounted = running;
    for (CTitleLine& line : uncounted.lines) {
        std::ranges::for_each(line.runs,
                              [](CRun& run) { run.text = run.counted == ECounted::Nothing ? run.text : u"1"; });
    }
    const auto [known, isNew] = titles.try_emplace(make(uncounted));
    if (isNew) {
        const std::string name = Markup(kind, titles.size(), ".xml");
        known->second = relations.Add(kind, name);
        zip.AddText("word/" + name, make(running));
        if (own.GetCount() > 0) {
            zip.AddText(Markup("word/_rels/", name, ".rels"), own.MakeFile());
        }
        types += Markup("<Override PartName='/word/", name, "' ContentType='", WordType, kind, "+xml'/>");
    }
    const bool isOther = std::exchange(last, known->second) != known->second;
    return isOther ? Markup("<w:", kind, "Reference w:type='", pages, "' r:id='r", known->second, "'/>") : "";
}

}  // namespace OcrExport
