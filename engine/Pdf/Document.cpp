#include "Pdf/Document.h"

#include "Pdf/Bookmarks.h"
#include "Pdf/EmbeddedFile.h"
#include "Pdf/PageContent.h"
#include "Pdf/TextSource.h"
#include "Pdf/Trees.h"

#include <VObj/Modules/ClassRegistry.h>

#include <qpdf/QPDFAcroFormDocumentHelper.hh>

#include <algorithm>

namespace PdfService {

VObj::CPtr<IPdfPage> CPdfDocument::GetPage(int32_t index) {
    return VObj::Make<CPdfPage>(pdf, index);
}

void CPdfDocument::ReleasePage(int32_t index) {
    VObj::Verify(index >= 0 && index < GetPageCount());  // nothing is kept for a single page
}

CPdfInformation CPdfDocument::GetInformation() {
    return pdf->Read([&] {
        CPdfInformation information;
        const std::pair<const char*, VObj::CUnicodeString*> standard[] = {{"/Author", &information.author},
                                                                          {"/Keywords", &information.keywords},
                                                                          {"/Subject", &information.subject},
                                                                          {"/Title", &information.title},
                                                                          {"/Producer", &information.producer},
                                                                          {"/Creator", &information.creator},
                                                                          {"/CreationDate", &information.creationDate},
                                                                          {"/ModDate", &information.modificationDate}};
        QPDFObjectHandle dictionary = pdf->GetStructure().getTrailer().getKey("/Info");
        if (!dictionary.isDictionary()) {
            return information;
        }
        for (const std::string& key : dictionary.getKeys()) {
            const auto* const field = std::ranges::find(standard, key, [](const auto& one) { return one.first; });
            VObj::CUnicodeString text = GetText(dictionary.getKey(key));
            if (field != std::end(standard)) {
                *field->second = std::move(text);
            } else {
                information.others.emplace(VObj::FromUtf8(key.substr(1)), std::move(text));
            }
        }
        return information;
    });
}

/// "ABCDEF+Name" is a part of the font "Name".
static VObj::CUnicodeString GetFontName(QPDFObjectHandle font) {
    QPDFObjectHandle name = font.isDictionary() ? font.getKey("/BaseFont") : QPDFObjectHandle::newNull();
    if (!name.isName()) {
        return {};
    }
    std::string text = name.getName().substr(1);
    constexpr std::size_t prefix = 6;
    if (text.size() > prefix && text[prefix] == '+') {
        text.erase(0, prefix + 1);
    }
    return VObj::FromUtf8(text);
}

VObj::CArray<VObj::CUnicodeString> CPdfDocument::GetFontNames() {
    return pdf->Read([&] {
        VObj::CArray<VObj::CUnicodeString> names;
        std::set<QPDFObjGen> knownResources;
        const auto add = [&](QPDFObjectHandle resources) {
            QPDFObjectHandle fonts = resources.isDictionary() ? resources.getKey("/Font") : resources;
            if (!fonts.isDictionary()) {
                return;
            }
            for (const std::string& key : fonts.getKeys()) {
                VObj::CUnicodeString name = GetFontName(fonts.getKey(key));
                if (!name.empty() && std::ranges::find(names, name) == names.end()) {
                    names.push_back(std::move(name));
                }
            }
        };
        for (int32_t i = 0; i < GetPageCount(); ++i) {
            QPDFPageObjectHelper page(pdf->GetPage(i));
            QPDFObjectHandle resources = page.getAttribute("/Resources", false);
            if (!resources.isIndirect() || knownResources.insert(resources.getObjGen()).second) {
                add(resources);
            }
        }
        return names;
    });
}

CPdfIdentifiers CPdfDocument::GetIdentifiers() {
    return pdf->Read([&] {
        QPDFObjectHandle both = pdf->GetStructure().getTrailer().getKey("/ID");
        const auto take = [&](int index) {
            QPDFObjectHandle one = both.isArray() && both.getArrayNItems() > index ? both.getArrayItem(index)
                                                                                   : QPDFObjectHandle::newNull();
            const std::string bytes = one.isString() ? one.getStringValue() : std::string();
            return VObj::CBytes(bytes.begin(), bytes.end());
        };
        return CPdfIdentifiers{take(0), take(1)};
    });
}

bool CPdfDocument::IsPortfolio() {
    return pdf->Read([&] { return pdf->GetStructure().getRoot().getKey("/Collection").isDictionary(); });
}

VObj::CArray<VObj::CPtr<IPdfEmbeddedFile>> CPdfDocument::GetEmbeddedFiles() {
    return pdf->Read([&] {
        VObj::CArray<VObj::CPtr<IPdfEmbeddedFile>> files;
        for (const auto& [name, specification] : ReadNames(pdf->GetStructure().getRoot(), "/EmbeddedFiles")) {
            if (VObj::CPtr<IPdfEmbeddedFile> file = MakeEmbeddedFile(pdf, specification)) {
                files.push_back(std::move(file));
            }
        }
        return files;
    });
}

static EPdfFieldKind GetKind(QPDFFormFieldObjectHelper& field) {
    const std::string type = field.getFieldType();
    return type == "/Sig"          ? EPdfFieldKind::Signature
           : type == "/Ch"         ? EPdfFieldKind::Choice
           : type == "/Tx"         ? EPdfFieldKind::Text
           : type != "/Btn"        ? EPdfFieldKind::Unknown
           : field.isPushbutton()  ? EPdfFieldKind::PushButton
           : field.isRadioButton() ? EPdfFieldKind::RadioButton
                                   : EPdfFieldKind::CheckBox;
}

VObj::CArray<CPdfFormField> CPdfDocument::GetFormFields() {
    return pdf->Read([&] {
        VObj::CArray<CPdfFormField> fields;
        QPDFAcroFormDocumentHelper form(pdf->GetStructure());
        for (QPDFFormFieldObjectHelper& field : form.getFormFields()) {
            const EPdfFieldKind kind = GetKind(field);
            const bool isSigned =
                kind == EPdfFieldKind::Signature && field.getInheritableFieldValue("/V").isDictionary();
            fields.push_back({kind, VObj::FromUtf8(field.getFullyQualifiedName()), isSigned});
        }
        return fields;
    });
}

VObj::CPtr<AuxInfo::IDocumentAuxData> CPdfDocument::GetAuxData() {
    auto auxData = VObj::CreateObject<Brisca::IDocumentAuxDataContent>(u"Brisca.DocumentAuxData");
    auxData->SetBookmarks(pdf->Read([&] { return ReadBookmarks(*pdf); }));
    auxData->SetTextSource(VObj::Make<CTextSource>(pdf));
    return auxData;
}

int32_t CPdfPage::GetRotation() const {
    return pdf->Read([&] { return 90 * GetQuarterTurns(QPDFPageObjectHelper(page)); });
}

VObj::CArray<VObj::CPtr<IPdfEmbeddedFile>> CPdfPage::GetAttachedFiles() {
    return pdf->Read([&] {
        VObj::CArray<VObj::CPtr<IPdfEmbeddedFile>> files;
        for (QPDFAnnotationObjectHelper& mark : QPDFPageObjectHelper(page).getAnnotations("/FileAttachment")) {
            if (VObj::CPtr<IPdfEmbeddedFile> file = MakeEmbeddedFile(pdf, mark.getObjectHandle().getKey("/FS"))) {
                files.push_back(std::move(file));
            }
        }
        return files;
    });
}

/// Nothing when only the page reader could tell.
static std::optional<CPageContent> FindContent(IPdfPage& page) {
    const auto* const own = dynamic_cast<const CPdfPage*>(&page);
    VObj::Verify(own != nullptr);
    try {
        return own->GetFile().Read([&] { return ReadPageContent(QPDFPageObjectHelper(own->GetObject())); });
    } catch (const VObj::CCheckException&) {
        return std::nullopt;
    }
}

EPdfPageType CPageTypeDetector::Classify(IPdfPage& page) {
    const std::optional<CPageContent> content = FindContent(page);
    if (!content) {
        return EPdfPageType::Unknown;
    }
    constexpr double leastShareOfScan = 0.8;
    const std::size_t text = content->visibleText + content->hiddenText;
    if (content->visibleText == 0 && content->pictureShare > leastShareOfScan) {
        return text != 0 ? EPdfPageType::ScanWithText : EPdfPageType::Scan;
    }
    if (text != 0) {
        return 2 * content->unreadableText > text ? EPdfPageType::UnreadableText : EPdfPageType::Text;
    }
    const bool isEmpty = content->drawings == 0 && content->pictureShare == 0 && !content->hasOthers;
    return isEmpty ? EPdfPageType::Unknown : EPdfPageType::Drawing;
}

int32_t CPageTypeDetector::GetRotation(IPdfPage& page) {
    const std::optional<CPageContent> content = FindContent(page);
    if (!content || content->visibleText + content->hiddenText == 0) {
        return -1;
    }
    const auto& directions = content->textDirections;
    const auto most = static_cast<int32_t>(std::ranges::max_element(directions) - directions.begin());
    return (90 * most + page.GetRotation()) % 360;
}

}  // namespace PdfService
