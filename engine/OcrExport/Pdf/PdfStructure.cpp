#include "OcrExport/Pdf/PdfStructure.h"

namespace OcrExport {

namespace {

/// Addresses have no other characters than these.
std::string EscapeAddress(VObj::CUnicodeStringView address) {
    std::string escaped;
    for (const char character : VObj::ToUtf8(address)) {
        const bool isPlain = character > ' ' && character < 127 &&
                             std::string_view("()\\<>\"{}|^`").find(character) == std::string::npos;
        escaped += isPlain ? std::string(1, character) : "%" + PdfHex(std::string_view(&character, 1));
    }
    return escaped;
}

/// On a scan a line tells where one is; in texts they have a colour of their own.
std::string MakeLink(const CPdfPage::CLink& link, const CPdfPageRules& rules) {
    const std::string looks = rules.hyperlinksColor && !rules.ShowsText()
                                  ? PdfText("/Border[0 0 1]/BS<</W 1/S/U>>/C[",
                                            PdfColor(Kavari::CBlockColor{rules.hyperlinksColor->value}), "]")
                                  : "/Border[0 0 0]";
    return PdfText("/Type/Annot/Subtype/Link/F 4", looks, "/Rect[", link.place[0], " ", link.place[1], " ",
                   link.place[2], " ", link.place[3], "]/A<</S/URI/URI(", EscapeAddress(link.target), ")>>");
}

}  // namespace

std::string CPdfStructure::MakeLinks(const CPdfPage& page, const CPdfPageRules& rules) {
    std::string links;
    for (const CPdfPage::CLink& link : page.links) {
        links += "<<" + MakeLink(link, rules) + ">>";
    }
    return links.empty() ? links : "/Annots[" + links + "]";
}

int32_t CPdfStructure::AddParent(std::string_view reference) {
    parents += PdfText(parentCount, " ", reference, " ");
    return parentCount++;
}

std::string CPdfStructure::GetTag(const std::string& tag, bool closesLevels) {
    if (!closesLevels || tag.size() != 2 || tag[0] != 'H') {
        return tag;
    }
    lastLevel = std::min(tag[1] - '0', lastLevel + 1);
    return PdfText("H", lastLevel);
}

std::string CPdfStructure::AddPage(const CPdfPage& page, int32_t pageId, bool closesLevels,
                                   const CPdfPageRules& rules) {
    const int32_t group = objects.Reserve();
    VObj::CArray<int32_t> ids;
    VObj::CArray<std::string> kids(page.parts.size());
    std::string first;
    std::string marked;
    for (const CPdfPage::CPart& part : page.parts) {
        ids.push_back(objects.Reserve());
        const std::string reference = PdfText(ids.back(), " 0 R ");
        (part.parent < 0 ? first : kids[static_cast<std::size_t>(part.parent)]) += reference;
        if (part.mark >= 0) {
            marked += reference;
            kids[ids.size() - 1] = PdfText(part.mark, " ");
        }
    }
    const int32_t pageParent = AddParent(PdfText(objects.Put("[" + marked + "]"), " 0 R"));
    std::string links;
    for (const CPdfPage::CLink& link : page.links) {
        const int32_t element = objects.Reserve();
        const int32_t annotation = objects.Put(PdfText("<<", MakeLink(link, rules), "/Contents", PdfString(link.target),
                                                       "/StructParent ", AddParent(PdfText(element, " 0 R")), ">>"));
        const int32_t parent = link.part < 0 ? group : ids[static_cast<std::size_t>(link.part)];
        objects.Put(element, PdfText("<</S/Link/P ", parent, " 0 R/Pg ", pageId, " 0 R/K<</Type/OBJR/Obj ", annotation,
                                     " 0 R>>>>"));
        (link.part < 0 ? first : kids[static_cast<std::size_t>(link.part)]) += PdfText(element, " 0 R ");
        links += PdfText(annotation, " 0 R ");
    }
    for (std::size_t i = 0; i < page.parts.size(); ++i) {
        const CPdfPage::CPart& part = page.parts[i];
        const int32_t parent = part.parent < 0 ? group : ids[static_cast<std::size_t>(part.parent)];
        objects.Put(ids[i], PdfText("<</S/", GetTag(part.tag, closesLevels), part.entries, "/P ", parent, " 0 R/Pg ",
                                    pageId, " 0 R/K[", kids[i], "]>>"));
    }
    objects.Put(group, PdfText("<</S/Sect/P ", document, " 0 R/K[", first, "]>>"));
    groups += PdfText(group, " 0 R ");
    return PdfText("/Tabs/S/StructParents ", pageParent, links.empty() ? "" : "/Annots[" + links + "]");
}

std::string CPdfStructure::Finish() {
    objects.Put(document, PdfText("<</S/Document/P ", root, " 0 R/K[", groups, "]>>"));
    const int32_t tree = objects.Put("<</Nums[" + parents + "]>>");
    objects.Put(root, PdfText("<</Type/StructTreeRoot/K ", document, " 0 R/ParentTree ", tree,
                              " 0 R/ParentTreeNextKey ", parentCount, ">>"));
    return PdfText("/MarkInfo<</Marked true>>/StructTreeRoot ", root, " 0 R");
}

void CPdfStructure::ReturnTo(const CMark& mark) {
    groups.resize(mark.groups);
    parents.resize(mark.parents);
    parentCount = mark.parentCount;
    lastLevel = mark.level;
}

}  // namespace OcrExport
