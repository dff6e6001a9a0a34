#include "Pdf/Bookmarks.h"

#include "Pdf/EmbeddedFile.h"
#include "Pdf/Trees.h"

#include <algorithm>
#include <cmath>

namespace PdfService {

namespace {

uint32_t GetColor(QPDFObjectHandle color) {
    uint32_t packed = 0;
    for (int i = 0; color.isArray() && i < std::min(color.getArrayNItems(), 3); ++i) {
        const double share = color.getArrayItem(i).isNumber() ? color.getArrayItem(i).getNumericValue() : 0;
        packed |= static_cast<uint32_t>(std::lround(255 * std::clamp(share, 0.0, 1.0))) << 8 * i;
    }
    return packed;
}

/// Finds the pages that bookmarks lead to, by themselves or by the name of a place.
class CPlacesInFile {
public:
    explicit CPlacesInFile(CPdfFile& file) : pdf(file), byString(ReadNames(file.GetStructure().getRoot(), "/Dests")) {}

    int32_t FindPage(QPDFObjectHandle bookmark) const {
        QPDFObjectHandle place = bookmark.getKey("/Dest");
        QPDFObjectHandle action = bookmark.getKey("/A");
        if (place.isNull() && action.isDictionary() && action.getKey("/S").isNameAndEquals("/GoTo")) {
            place = action.getKey("/D");
        }
        if (place.isName()) {
            QPDFObjectHandle places = pdf.GetStructure().getRoot().getKey("/Dests");
            place = places.isDictionary() ? places.getKey(place.getName()) : places;
        } else if (place.isString()) {
            const auto found = byString.find(place.getUTF8Value());
            place = found != byString.end() ? found->second : QPDFObjectHandle::newNull();
        }
        if (place.isDictionary()) {
            place = place.getKey("/D");
        }
        return place.isArray() && place.getArrayNItems() > 0 ? pdf.FindPage(place.getArrayItem(0)) : -1;
    }

private:
    CPdfFile& pdf;
    const std::map<std::string, QPDFObjectHandle> byString;
};

Brisca::CBookmark Describe(QPDFObjectHandle bookmark, int32_t level, const CPlacesInFile& places) {
    constexpr int64_t italic = 1;
    constexpr int64_t bold = 2;
    QPDFObjectHandle flags = bookmark.getKey("/F");
    const int64_t style = flags.isInteger() ? flags.getIntValue() : 0;
    return {.level = level,
            .title = GetText(bookmark.getKey("/Title")),
            .isBold = (style & bold) != 0,
            .isItalic = (style & italic) != 0,
            .color = GetColor(bookmark.getKey("/C")),
            .pageIndex = places.FindPage(bookmark)};
}

}  // namespace

/// Each bookmark leads to the next one and to the first of those below it. In a damaged file one may come again.
Brisca::CBookmarks ReadBookmarks(CPdfFile& pdf) {
    constexpr int32_t mostLevels = 50;
    struct CStep {
        QPDFObjectHandle bookmark;
        int32_t level;
    };
    Brisca::CBookmarks bookmarks;
    QPDFObjectHandle outline = pdf.GetStructure().getRoot().getKey("/Outlines");
    if (!outline.isDictionary()) {
        return bookmarks;
    }
    const CPlacesInFile places(pdf);
    std::set<QPDFObjGen> known;
    std::vector<CStep> steps{{outline.getKey("/First"), 0}};
    while (!steps.empty()) {
        auto [bookmark, level] = std::move(steps.back());
        steps.pop_back();
        if (bookmark.isDictionary() && level < mostLevels && known.insert(bookmark.getObjGen()).second) {
            bookmarks.push_back(Describe(bookmark, level, places));
            steps.push_back({bookmark.getKey("/Next"), level});
            steps.push_back({bookmark.getKey("/First"), level + 1});
        }
    }
    return bookmarks;
}

}  // namespace PdfService
