#pragma once

#include "OcrExport/Pdf/PdfObjects.h"
#include "OcrExport/Pdf/PdfPage.h"

#include <Export/IExporter.h>

namespace OcrExport {

/// The bookmarks of a file, whether they are its headings, its sources or somebody else's.
class CPdfOutline {
public:
    CPdfOutline(CPdfObjects& fileObjects, const Export::CPdfOutlineParams& outlineParams)
        : objects(fileObjects), params(outlineParams) {}

    void AddPage(const CPdfPage& page, int32_t pageId);
    /// In the place of all bookmarks that there are.
    void SetNodes(const VObj::CArray<Export::CPdfOutlineNode>& nodes);
    int32_t GetPageCount() const { return static_cast<int32_t>(pages.size()); }
    /// Answers the entries of the catalogue.
    std::string Finish();

    struct CMark {
        std::size_t pages = 0;
        std::size_t bookmarks = 0;
        VObj::CUnicodeString source;
    };
    CMark GetMark() const { return {pages.size(), bookmarks.size(), lastSource}; }
    void ReturnTo(const CMark& mark);

private:
    struct CPageFacts {
        int32_t id = 0;
        double height = 0;
        double pixelSize = 0;
    };
    struct CBookmark {
        int32_t depth = 0;
        VObj::CUnicodeString title;
        /// Empty for one that leads nowhere.
        std::string target;
        /// Colour and style.
        std::string entries;
    };

    /// An object of the file with the places of those that it names among all; -1 for none.
    struct CNode {
        int32_t id = 0;
        int32_t parent = -1;
        int32_t previous = -1;
        int32_t next = -1;
        int32_t first = -1;
        int32_t last = -1;
        int32_t childCount = 0;
    };

    CPdfObjects& objects;
    const Export::CPdfOutlineParams& params;
    VObj::CArray<CPageFacts> pages;
    VObj::CArray<CBookmark> bookmarks;
    VObj::CUnicodeString lastSource;

    VObj::CArray<CNode> MakeTree();
    void AddSource(const CPdfPage& page, int32_t pageId);
};

}  // namespace OcrExport
