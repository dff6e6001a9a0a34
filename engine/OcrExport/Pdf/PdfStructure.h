#pragma once

#include "OcrExport/Pdf/PdfObjects.h"
#include "OcrExport/Pdf/PdfPage.h"

namespace OcrExport {

/// Tells what the marked parts of pages are, in the order in which they are read. Each page is a group of its parts.
class CPdfStructure {
public:
    explicit CPdfStructure(CPdfObjects& fileObjects) : objects(fileObjects) {}

    /// Puts a page's parts and links into the file, and answers what else the page says of them: its place in the table
    /// of parents, and its links. Headings that skip a level go up, if wanted.
    std::string AddPage(const CPdfPage& page, int32_t pageId, bool closesLevels, const CPdfPageRules& rules);
    /// The links of a file without a structure.
    static std::string MakeLinks(const CPdfPage& page, const CPdfPageRules& rules);
    /// Answers the entries of the catalogue.
    std::string Finish();

    struct CMark {
        std::size_t groups = 0;
        std::size_t parents = 0;
        int32_t parentCount = 0;
        int32_t level = 0;
    };
    CMark GetMark() const { return {groups.size(), parents.size(), parentCount, lastLevel}; }
    void ReturnTo(const CMark& mark);

private:
    CPdfObjects& objects;
    const int32_t root = objects.Reserve();
    const int32_t document = objects.Reserve();
    std::string groups;
    std::string parents;
    int32_t parentCount = 0;
    int32_t lastLevel = 0;

    int32_t AddParent(std::string_view reference);
    std::string GetTag(const std::string& tag, bool closesLevels);
};

}  // namespace OcrExport
