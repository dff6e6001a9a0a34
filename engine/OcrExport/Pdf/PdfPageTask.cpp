#include "OcrExport/Pdf/PdfPageTask.h"

#include <VObj/Errors/ExportErrors.h>
#include <VObj/Modules/ClassRegistry.h>

namespace OcrExport {

CPdfPageTask::CPdfPageTask(Kavari::CPageId pageId, int32_t pageNumber, CPdfPageRules pageRules,
                           CHiddenParts hiddenParts, const TextLayout::IStyleCollection* documentStyles)
    : id(pageId), number(pageNumber), rules(std::move(pageRules)), hidden(std::move(hiddenParts)) {
    for (int32_t i = 0; documentStyles != nullptr && i < documentStyles->GetCount(); ++i) {
        if (TextLayout::CParagraphStyle style = documentStyles->GetAt(i);
            style.role != TextLayout::EStyleRole::Text && style.id != documentStyles->GetDefaultStyleId()) {
            styles.push_back(std::move(style));
        }
    }
}

void CPdfPageTask::ProcessPage(TextLayout::IPageData& page, Export::IExportPageTaskCallback& callback) {
    VObj::Verify(!isPrepared);
    const auto global = VObj::CreateObject<TextLayout::IDocumentGlobalData>(u"Text.DocumentGlobalData");
    for (const TextLayout::CParagraphStyle& style : styles) {
        global->GetStyles()->AddParagraphStyle(style);
    }
    if (callback.IsCancelled()) {
        VObj::ThrowUserException();
    }
    const CReadingRules reading = MakeReadingRules(rules);
    const CPage read = NeedsLayoutAndText() ? ReadPage(page, number, reading, global->GetStyles().Get(), hidden)
                                            : ReadPicture(page, number, reading, hidden);
    prepared = PreparePage(read, rules);
    isPrepared = true;
    styles.clear();
    hidden = {};
}

VObj::CPtr<Export::IExportPageTask> CPdfPageTask::MakeFor(Kavari::CPageId page, int32_t pageNumber) const {
    VObj::Verify(!isPrepared);
    const auto other = VObj::Make<CPdfPageTask>();
    other->id = page;
    other->number = pageNumber;
    other->rules = rules;
    other->styles = styles;
    return other;
}

const CPdfPage& CPdfPageTask::GetPage() const {
    VObj::Verify(isPrepared);
    return prepared;
}

CPdfPage CPdfPageTask::TakePage() {
    if (outcome == Export::ETaskOutcome::Withdrawn) {
        VObj::ThrowUserException();
    }
    if (outcome == Export::ETaskOutcome::Failed || !isPrepared) {
        VObj::GenerateCheck(VObj::ERR_EXPORT_PAGE_FAILED, VObj::UnicodeStr(number), error);
    }
    return std::move(prepared);
}

void CPdfPageTask::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    archive.Serialize(id, number, rules, hidden, styles, isPrepared);
    if (isPrepared) {
        archive.Serialize(prepared);
    }
}

}  // namespace OcrExport
