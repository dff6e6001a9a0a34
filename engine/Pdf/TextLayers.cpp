#include "Pdf/TextLayers.h"

#include "Pdf/Document.h"
#include "Pdf/FileTarget.h"
#include "Pdf/HiddenText.h"
#include "Pdf/PageContent.h"
#include "Pdf/TextTags.h"
#include "Pdf/Trees.h"

#include <qpdf/QPDFAcroFormDocumentHelper.hh>
#include <qpdf/QPDFMatrix.hh>
#include <qpdf/QPDFPageLabelDocumentHelper.hh>

#include <algorithm>

namespace PdfService {

namespace {

CPdfFile& GetFile(IPdfDocument& document) {
    const auto* const own = dynamic_cast<const CPdfDocument*>(&document);
    VObj::Verify(own != nullptr);
    return own->GetFile();
}

/// From the texts' page, whose corner lies at 0, to the page before it is turned.
QPDFMatrix FindPlace(QPDFPageObjectHelper page, double width, double height, bool fits) {
    const QPDFObjectHandle::Rectangle box = GetVisibleBox(page);
    const int32_t turns = GetQuarterTurns(page);
    double shownWidth = box.urx - box.llx;
    double shownHeight = box.ury - box.lly;
    if (turns % 2 != 0) {
        std::swap(shownWidth, shownHeight);
    }
    double across = shownWidth / width;
    double up = shownHeight / height;
    if (!fits) {
        across = up = 1 / GetUserUnit(page);
    }
    // As it is shown, and then turned back.
    QPDFMatrix place;
    switch (turns) {
        case 1:
            place = {0, 1, -1, 0, box.urx, box.lly};
            break;
        case 2:
            place = {-1, 0, 0, -1, box.urx, box.ury};
            break;
        case 3:
            place = {0, -1, 1, 0, box.llx, box.ury};
            break;
        default:
            place = {1, 0, 0, 1, box.llx, box.lly};
            break;
    }
    place.concat({across, 0, 0, up, 0, shownHeight - up * height});
    return place;
}

/// What a page has of its own may be changed without others noticing.
QPDFObjectHandle GetOwnDictionary(QPDFObjectHandle owner, const std::string& key) {
    QPDFObjectHandle old = owner.getKey(key);
    return owner.replaceKeyAndGetNew(key, old.isDictionary() ? old.shallowCopy() : QPDFObjectHandle::newDictionary());
}

/// Answers the operators that show the texts.
std::string AddTexts(QPDFPageObjectHelper page, QPDFPageObjectHelper texts, bool fits) {
    QPDF& pdf = *page.getObjectHandle().getOwningQPDF();
    const QPDFObjectHandle::Rectangle size = texts.getMediaBox().getArrayAsRectangle();
    const QPDFMatrix place = FindPlace(page, size.urx, size.ury, fits);
    const QPDFObjectHandle form = pdf.copyForeignObject(texts.getFormXObjectForPage(false));

    page.getAttribute("/Resources", true);
    QPDFObjectHandle resources = GetOwnDictionary(page.getObjectHandle(), "/Resources");
    QPDFObjectHandle objects = GetOwnDictionary(resources, "/XObject");
    int minimum = 0;
    const std::string name = resources.getUniqueResourceName("/Text", minimum);
    objects.replaceKey(name, form);
    return "q " + place.unparse() + " cm " + name + " Do Q\n";
}

/// Whatever else leads to these pages leads nowhere then.
void DeleteOtherPages(CPdfFile& file, const VObj::CArray<int32_t>& kept) {
    QPDF& pdf = file.GetStructure();
    QPDFPageLabelDocumentHelper labels(pdf);
    QPDFAcroFormDocumentHelper form(pdf);
    std::vector<QPDFObjectHandle> newLabels;
    std::set<QPDFObjGen> keptFields;
    std::set<QPDFObjGen> otherFields;
    std::vector<QPDFObjectHandle> others;
    for (int32_t i = 0; i < file.GetPageCount(); ++i) {
        const bool isKept = std::ranges::find(kept, i) != kept.end();
        if (isKept) {
            labels.getLabelsForPageRange(i, i, i - std::ssize(others), newLabels);
        } else {
            others.push_back(file.GetPage(i));
        }
        for (QPDFFormFieldObjectHelper& field : form.getFormFieldsForPage(file.GetPage(i))) {
            (isKept ? keptFields : otherFields).insert(field.getObjectHandle().getObjGen());
        }
    }
    if (labels.hasPageLabels()) {
        QPDFObjectHandle numbers = QPDFObjectHandle::newDictionary();
        numbers.replaceKey("/Nums", QPDFObjectHandle::newArray(newLabels));
        pdf.getRoot().replaceKey("/PageLabels", numbers);
    }
    std::erase_if(otherFields, [&](const QPDFObjGen& field) { return keptFields.contains(field); });
    form.removeFormFields(otherFields);
    for (auto page = others.rbegin(); page != others.rend(); ++page) {  // the last one costs least
        pdf.removePage(*page);
        pdf.replaceObject(page->getObjGen(), QPDFObjectHandle::newNull());
    }
}

void Write(QPDF& pdf, VObj::CBaseFile& target, const IPdfTextLayers::CProgress& progress) {
    CFileTarget pipeline(target);
    QPDFWriter writer(pdf);
    writer.setOutputPipeline(&pipeline);
    writer.setNewlineBeforeEndstream(true);  // PDF/A wants it
    writer.setLinearization(pdf.isLinearized());
    writer.setDeterministicID(!pdf.isEncrypted());
    writer.registerProgressReporter(std::make_shared<CReporter>(pipeline, progress));
    writer.write();
    pipeline.Check();
}

}  // namespace

void CPdfTextLayers::Inject(IPdfDocument& source, IPdfDocument& texts, const CTextLayerRules& rules,
                            VObj::CBaseFile& target, const CProgress& progress) {
    CPdfFile& file = GetFile(source);
    CPdfFile& textFile = GetFile(texts);
    VObj::Verify(textFile.GetPageCount() == std::ssize(rules.pages));
    constexpr int32_t shareOfPages = 50;
    int32_t done = 0;
    std::optional<CTextTags> tags;
    file.Read([&] { tags.emplace(file); });
    for (const int32_t index : rules.pages) {
        file.Read([&] {
            QPDFPageObjectHelper page(file.GetPage(index));
            if (std::ranges::find(rules.pagesKeepingTexts, index) == rules.pagesKeepingTexts.end()) {
                RemoveHiddenText(page);
            }
            const std::string operators = AddTexts(page, textFile.GetPage(done), rules.fitsPages);
            // The texts come first: nobody knows what state a page's operators leave behind.
            page.addPageContents(file.GetStructure().newStream(tags->Mark(index, operators)), true);
        });
        progress(shareOfPages * ++done / textFile.GetPageCount());
    }
    if (rules.deletesOtherPages) {
        file.Read([&] { DeleteOtherPages(file, rules.pages); });
    }
    Guard(file.GetPath(), [&] {
        Write(file.GetStructure(), target,
              [&](int32_t percent) { progress(shareOfPages + (100 - shareOfPages) * percent / 100); });
    });
}

}  // namespace PdfService
