#include "Pdf/MergedParts.h"

#include "Pdf/Trees.h"

namespace PdfService {

namespace {

/// Changes the numbers by which a page and what is on it are found in the structure; without a change they go.
void MoveStructure(QPDFObjectHandle page, VObj::COptional<long long> offset) {
    const auto move = [&](QPDFObjectHandle object, const char* key) {
        if (!object.isDictionary() || !object.getKey(key).isInteger()) {
            return;
        }
        if (offset) {
            object.replaceKey(key, QPDFObjectHandle::newInteger(object.getKey(key).getIntValue() + *offset));
        } else {
            object.removeKey(key);
        }
    };
    move(page, "/StructParents");
    QPDFObjectHandle marks = page.getKey("/Annots");
    for (int i = 0; marks.isArray() && i < marks.getArrayNItems(); ++i) {
        move(marks.getArrayItem(i), "/StructParent");
    }
}

/// The part of the metadata that names a standard; empty without one.
std::string FindClaims(QPDFObjectHandle metadata) {
    if (!metadata.isStream()) {
        return {};
    }
    const auto data = metadata.getStreamData();
    const std::string text(reinterpret_cast<const char*>(data->getBuffer()), data->getSize());
    std::string claims;
    for (const char* const name : {"pdfaid:part", "pdfaid:conformance", "pdfuaid:part"}) {
        const std::size_t at = text.find(name);
        claims += at != text.npos ? text.substr(at, text.find_first_of("</", at) + 1 - at) : "-";
    }
    return claims;
}

}  // namespace

CMergedParts::CMergedParts(QPDF& mergedPdf)
    : merged(mergedPdf),
      structure(merged.makeIndirectObject(QPDFObjectHandle::parse("<</Type/StructTreeRoot/K[]/RoleMap<<>>>>"))),
      structureOfPages(QPDFNumberTreeObjectHelper::newEmpty(merged)) {
    structure.replaceKey("/ParentTree", structureOfPages.getObjectHandle());
}

QPDFObjectHandle CMergedParts::Copy(CPdfFile& source, QPDFObjectHandle object) {
    CheckNesting(object);
    return merged.copyForeignObject(object.isIndirect() ? object : source.GetStructure().makeIndirectObject(object));
}

void CMergedParts::Add(CPdfFile& source, const std::vector<QPDFObjectHandle>& pages) {
    AddDescription(source);
    AddAttachments(source);
    AddStructure(source, pages);
    hasFiles = true;
}

void CMergedParts::AddDescription(CPdfFile& source) {
    QPDFObjectHandle catalogue = source.GetStructure().getRoot();
    const std::string own = FindClaims(catalogue.getKey("/Metadata"));
    if (hasFiles) {
        claims = claims == own ? claims : std::nullopt;
        return;
    }
    claims = own;
    if (QPDFObjectHandle information = source.GetStructure().getTrailer().getKey("/Info"); information.isDictionary()) {
        merged.getTrailer().replaceKey("/Info", Copy(source, information));
    }
    for (const char* const key : {"/Metadata", "/OutputIntents", "/Lang", "/ViewerPreferences"}) {
        if (QPDFObjectHandle value = catalogue.getKey(key); !value.isNull()) {
            merged.getRoot().replaceKey(key, Copy(source, value));
        }
    }
}

void CMergedParts::AddAttachments(CPdfFile& source) {
    QPDFObjectHandle catalogue = source.GetStructure().getRoot();
    for (const auto& [name, file] : ReadNames(catalogue, "/EmbeddedFiles")) {
        attachments.push_back(Copy(source, file));
    }
    QPDFObjectHandle associated = catalogue.getKey("/AF");
    for (int i = 0; associated.isArray() && i < associated.getArrayNItems(); ++i) {
        associatedFiles.push_back(Copy(source, associated.getArrayItem(i)));
    }
}

void CMergedParts::AddStructure(CPdfFile& source, const std::vector<QPDFObjectHandle>& pages) {
    QPDFObjectHandle own = source.GetStructure().getRoot().getKey("/StructTreeRoot");
    if (!own.isDictionary() || !own.getKey("/ParentTree").isDictionary()) {
        isAllTagged = false;
        std::ranges::for_each(pages, [](const auto& page) { MoveStructure(page, std::nullopt); });
        return;
    }
    own = Copy(source, own);
    QPDFObjectHandle parts = own.getKey("/K");
    for (int i = 0; i < (parts.isArray() ? parts.getArrayNItems() : 1); ++i) {
        if (QPDFObjectHandle part = parts.isArray() ? parts.getArrayItem(i) : parts; part.isDictionary()) {
            part.replaceKey("/P", structure);
            structure.getKey("/K").appendItem(part);
        }
    }
    if (QPDFObjectHandle roles = own.getKey("/RoleMap"); roles.isDictionary()) {
        for (const std::string& role : roles.getKeys()) {
            structure.getKey("/RoleMap").replaceKey(role, roles.getKey(role));
        }
    }
    const long long offset = structureCount;
    for (const auto& [number, part] : QPDFNumberTreeObjectHelper(own.getKey("/ParentTree"), merged)) {
        if (number >= 0 && number < std::numeric_limits<int>::max()) {
            structureOfPages.insert(number + offset, part);
            structureCount = std::max(structureCount, offset + number + 1);
        }
    }
    std::ranges::for_each(pages, [&](const auto& page) { MoveStructure(page, offset); });
}

void CMergedParts::Finish() {
    QPDFObjectHandle catalogue = merged.getRoot();
    if (!claims) {
        catalogue.removeKey("/Metadata");
        catalogue.removeKey("/OutputIntents");
    }
    if (structureCount > 0) {
        structure.replaceKey("/ParentTreeNextKey", QPDFObjectHandle::newInteger(structureCount));
        catalogue.replaceKey("/StructTreeRoot", structure);
        if (isAllTagged) {
            catalogue.replaceKey("/MarkInfo", QPDFObjectHandle::parse("<</Marked true>>"));
        }
    }
    if (!attachments.empty()) {
        // The names only put them in order; each file says what it is called.
        QPDFObjectHandle names = QPDFObjectHandle::newArray();
        for (std::size_t i = 0; i < attachments.size(); ++i) {
            names.appendItem(QPDFObjectHandle::newString(std::to_string(100'000'000 + i)));
            names.appendItem(attachments[i]);
        }
        QPDFObjectHandle tree = QPDFObjectHandle::parse("<</EmbeddedFiles<<>>>>");
        tree.getKey("/EmbeddedFiles").replaceKey("/Names", names);
        catalogue.replaceKey("/Names", tree);
    }
    if (!associatedFiles.empty()) {
        catalogue.replaceKey("/AF", QPDFObjectHandle::newArray(associatedFiles));
    }
}

}  // namespace PdfService
