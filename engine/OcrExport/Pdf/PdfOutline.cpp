#include "OcrExport/Pdf/PdfOutline.h"

#include <VObj/Files/FileSystem.h>

namespace OcrExport {

namespace {

using Mode = Kavari::TPdfExportOutlineCreationMode;

std::string MakeTarget(int32_t pageId, std::string_view left, double top) {
    return PdfText("/Dest[", pageId, " 0 R/XYZ ", left, " ", top, " null]");
}

}  // namespace

void CPdfOutline::AddPage(const CPdfPage& page, int32_t pageId) {
    if (params.mode == Mode::UseSourceFileNamesAndHeadings || params.mode == Mode::UseSourceFileNamesAndPageNumbers) {
        AddSource(page, pageId);
    }
    if (params.mode == Mode::UseHeadings || params.mode == Mode::UseSourceFileNamesAndHeadings) {
        for (const CPdfPage::CHeading& heading : page.headings) {
            bookmarks.push_back({heading.level, heading.title, MakeTarget(pageId, "null", heading.top), {}});
        }
    }
    pages.push_back({pageId, page.height, page.pixelSize});
}

/// Pages that came from one file stand below its name.
void CPdfOutline::AddSource(const CPdfPage& page, int32_t pageId) {
    if (pages.size() >= params.sources.size()) {
        return;
    }
    const Export::CPdfPageSource& source = params.sources[pages.size()];
    if (source.path.empty()) {
        lastSource.clear();
        return;
    }
    const std::string target = MakeTarget(pageId, "null", page.height);
    if (source.path != lastSource) {
        bookmarks.push_back({0, VObj::FileSystem::GetNameExt(source.path), target, {}});
        lastSource = source.path;
    }
    if (params.mode == Mode::UseSourceFileNamesAndPageNumbers) {
        bookmarks.push_back({1, VObj::UnicodeStr(source.index + 1), target, {}});
    }
}

/// They may come from damaged files, so there is a limit, and no call within a call.
void CPdfOutline::SetNodes(const VObj::CArray<Export::CPdfOutlineNode>& nodes) {
    constexpr std::size_t most = 100'000;
    VObj::CArray<CBookmark> made;
    struct CStep {
        const VObj::CArray<Export::CPdfOutlineNode>* nodes;
        std::size_t next = 0;
    };
    VObj::CArray<CStep> open{{&nodes}};
    while (!open.empty() && made.size() < most) {
        CStep& step = open.back();
        if (step.next == step.nodes->size()) {
            open.pop_back();
            continue;
        }
        const Export::CPdfOutlineNode& node = (*step.nodes)[step.next++];
        CBookmark& bookmark = made.emplace_back();
        bookmark.depth = static_cast<int32_t>(open.size());
        bookmark.title = node.caption;
        if (node.page >= 0 && node.page < std::ssize(pages)) {
            const CPageFacts& facts = pages[static_cast<std::size_t>(node.page)];
            bookmark.target = MakeTarget(facts.id, PdfText(node.position.x * facts.pixelSize),
                                         facts.height - node.position.y * facts.pixelSize);
        }
        if (node.color != Kavari::BlackColor && node.color != Kavari::NoColor) {
            bookmark.entries = "/C[" + PdfColor(node.color) + "]";
        }
        const int32_t style = (node.isItalic ? 1 : 0) + (node.isBold ? 2 : 0);
        bookmark.entries += style != 0 ? PdfText("/F ", style) : "";
        if (!node.children.empty()) {
            open.push_back({&node.children});
        }
    }
    bookmarks = std::move(made);
}

/// Bookmarks lie below the last one of a higher level. The first node holds them all.
VObj::CArray<CPdfOutline::CNode> CPdfOutline::MakeTree() {
    VObj::CArray<CNode> nodes{{objects.Reserve()}};
    VObj::CArray<int32_t> open{0};
    const auto at = [&](int32_t node) -> CNode& { return nodes[static_cast<std::size_t>(node)]; };
    for (const CBookmark& bookmark : bookmarks) {
        const auto depthOf = [&](int32_t node) { return bookmarks[static_cast<std::size_t>(node) - 1].depth; };
        while (open.size() > 1 && depthOf(open.back()) >= bookmark.depth) {
            open.pop_back();
        }
        const auto own = static_cast<int32_t>(nodes.size());
        nodes.push_back({objects.Reserve(), open.back(), at(open.back()).last});
        CNode& parent = at(open.back());
        (parent.last >= 0 ? at(parent.last).next : parent.first) = own;
        parent.last = own;
        ++parent.childCount;
        open.push_back(own);
    }
    return nodes;
}

std::string CPdfOutline::Finish() {
    if (params.mode == Mode::WriteExternalOutline) {
        SetNodes(params.nodes);
    }
    if (bookmarks.empty()) {
        return {};
    }
    const VObj::CArray<CNode> nodes = MakeTree();
    const auto refer = [&](const char* key, int32_t node) {
        return node < 0 ? std::string() : PdfText(key, nodes[static_cast<std::size_t>(node)].id, " 0 R");
    };
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        const CNode& node = nodes[i];
        std::string entries = refer("/First ", node.first) + refer("/Last ", node.last) +
                              refer("/Parent ", node.parent) + refer("/Prev ", node.previous) +
                              refer("/Next ", node.next);
        if (i > 0) {
            const CBookmark& bookmark = bookmarks[i - 1];
            entries += PdfText("/Title", PdfString(bookmark.title), bookmark.target, bookmark.entries);
        }
        // Only the first level is open.
        entries += node.childCount > 0 ? PdfText("/Count ", i > 0 ? -node.childCount : node.childCount) : "";
        objects.Put(node.id, "<<" + entries + ">>");
    }
    return PdfText("/Outlines ", nodes.front().id, " 0 R/PageMode/UseOutlines");
}

void CPdfOutline::ReturnTo(const CMark& mark) {
    pages.resize(mark.pages);
    bookmarks.resize(mark.bookmarks);
    lastSource = mark.source;
}

}  // namespace OcrExport
