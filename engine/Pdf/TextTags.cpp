#include "Pdf/TextTags.h"

#include <algorithm>
#include <set>

namespace PdfService {

CTextTags::CTextTags(CPdfFile& taggedFile)
    : file(taggedFile),
      structure(file.GetStructure().getRoot().getKey("/StructTreeRoot")),
      nextMembers(static_cast<std::size_t>(file.GetPageCount())) {
    if (!structure.isDictionary() || !structure.getKey("/ParentTree").isDictionary()) {
        structure = QPDFObjectHandle::newNull();
        return;
    }
    try {
        elementsOfPages.emplace(structure.getKey("/ParentTree"), file.GetStructure());
        FindNextMembers();
        for (int32_t page = 0; page < file.GetPageCount(); ++page) {  // a damaged tree shows itself before it is needed
            FindElements(file.GetPage(page));
        }
    } catch (const std::runtime_error&) {  // damaged
        structure = QPDFObjectHandle::newNull();
    }
}

/// Goes through the whole structure, in its order. Not every program tells where the elements of a page are.
void CTextTags::FindNextMembers() {
    struct CPlace {
        QPDFObjectHandle element;
        /// The element or the nearest part around it that stands among paragraphs.
        CMember member;
    };
    std::vector<CPlace> places{{structure, {}}};
    std::set<QPDFObjGen> known;
    while (!places.empty()) {
        auto [element, member] = std::move(places.back());
        places.pop_back();
        if (!element.isDictionary() || (element.isIndirect() && !known.insert(element.getObjGen()).second)) {
            continue;
        }
        const bool isGroup = IsGroup(element);
        const int32_t page = isGroup ? -1 : file.FindPage(element.getKey("/Pg"));
        if (page >= 0 && nextMembers[static_cast<std::size_t>(page)].element.isNull()) {
            nextMembers[static_cast<std::size_t>(page)] = member;
        }
        QPDFObjectHandle parts = element.getKey("/K");
        for (int i = parts.isArray() ? parts.getArrayNItems() : 1; i-- > 0;) {
            QPDFObjectHandle part = parts.isArray() ? parts.getArrayItem(i) : parts;
            places.push_back({part, isGroup ? CMember{part, element} : member});
        }
    }
    for (std::size_t i = nextMembers.size(); i-- > 1;) {
        nextMembers[i - 1] = nextMembers[i - 1].element.isNull() ? nextMembers[i] : nextMembers[i - 1];
    }
}

std::string CTextTags::Mark(int32_t pageIndex, const std::string& operators) {
    if (structure.isNull()) {
        return operators;
    }
    QPDFObjectHandle page = file.GetPage(pageIndex);
    QPDFObjectHandle element = file.GetStructure().makeIndirectObject(QPDFObjectHandle::parse("<</S/P>>"));
    QPDFObjectHandle elements = FindElements(page);
    const int mark = elements.getArrayNItems();
    elements.appendItem(element);
    if (!page.getKey("/StructParents").isInteger()) {
        const long long number = elementsOfPages->begin().valid() ? elementsOfPages->getMax() + 1 : 0;
        page.replaceKey("/StructParents", QPDFObjectHandle::newInteger(number));
        structure.replaceKey("/ParentTreeNextKey", QPDFObjectHandle::newInteger(number + 1));
    }
    elementsOfPages->insert(page.getKey("/StructParents").getIntValue(), elements);
    element.replaceKey("/Pg", page);
    element.replaceKey("/K", QPDFObjectHandle::newInteger(mark));
    Insert(element, nextMembers[static_cast<std::size_t>(pageIndex)]);
    return "/P <</MCID " + std::to_string(mark) + ">> BDC " + operators + " EMC\n";
}

/// By the numbers of their marks; an empty array for a page without any.
QPDFObjectHandle CTextTags::FindElements(QPDFObjectHandle page) {
    QPDFObjectHandle number = page.getKey("/StructParents");
    QPDFObjectHandle elements;
    const bool isKnown = number.isInteger() && elementsOfPages->findObject(number.getIntValue(), elements);
    return isKnown && elements.isArray() ? elements : QPDFObjectHandle::newArray();
}

bool CTextTags::IsGroup(QPDFObjectHandle element) const {
    constexpr std::string_view groups[] = {"/Document", "/Part", "/Art", "/Sect", "/Div"};
    if (!element.isDictionary() || element.isSameObjectAs(structure)) {
        return element.isDictionary();
    }
    QPDFObjectHandle role = element.getKey("/S");
    return role.isName() && std::ranges::find(groups, role.getName()) != std::end(groups);
}

void CTextTags::Insert(QPDFObjectHandle element, CMember next) {
    const auto getMembers = [](QPDFObjectHandle parent) {
        QPDFObjectHandle members = parent.getKey("/K");
        return members.isArray()  ? members
               : members.isNull() ? parent.replaceKeyAndGetNew("/K", QPDFObjectHandle::newArray())
                                  : parent.replaceKeyAndGetNew("/K", QPDFObjectHandle::newArray({members}));
    };
    QPDFObjectHandle parent = structure;
    QPDFObjectHandle members = getMembers(structure);
    if (!next.element.isNull()) {
        parent = next.parent;
    } else if (members.getArrayNItems() == 1 && IsGroup(members.getArrayItem(0))) {  // the document
        parent = members.getArrayItem(0);
    }
    members = getMembers(parent);
    int place = 0;
    while (place < members.getArrayNItems() && !members.getArrayItem(place).isSameObjectAs(next.element)) {
        ++place;
    }
    members.insertItem(place, element);
    element.replaceKey("/P", parent);
}

}  // namespace PdfService
