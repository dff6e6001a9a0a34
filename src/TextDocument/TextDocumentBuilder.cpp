#include "TextDocument/TextDocumentBuilder.h"

#include "Document/Batch/Batch.h"
#include "Document/DocumentSynthesis/DocumentSupplier.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Page/BatchPage.h"
#include "Document/Page/ErasedWords.h"
#include "Foundation/ForeignCalls.h"
#include "TextDocument/TextDocumentCreator.h"

#include <Kavari/ITextDocumentOptions.h>
#include <Text/ITextDocument.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

void CTextDocumentBuilder::Build(CBatch& document, const CBatchPagesArray& wantedPages,
                                 const VObj::CPtr<IProcessingCallback>& callback) {
    CBatchPagesArray pages = wantedPages;
    RemoveDuplicatePages(pages);
    SortPagesByNumber(pages);  // the text names a page by its place among them
    const ITextDocumentOptions& options = *document.GetOptions().GetTextDocumentOptions();
    const CTextDocumentSettings settings{options.GetAttributes(), options.GetAlternativesQuality()};
    CEntireDocumentData& data = document.EntireDocumentData();
    CEntireDocumentDataLock lock(data);
    const auto lockData = [&](TEntireDocumentDataPart part) {
        const auto goesOn = [&] { return !callback || !CallForeign([&] { return callback->IsCancelled(); }); };
        if (!lock.WaitAndLock({part}, goesOn)) {
            VObj::ThrowUserException();
        }
    };
    // Pages may get to know their words.
    const bool isWriting = settings.attributes.Has(TTextDocumentOptions::CreateGeometricDataForLexicalTokens);
    if (isWriting) {
        lockData(TEntireDocumentDataPart::SynthesisData);
    }
    const auto text = VObj::CreateObject<Text::ITextDocument>(u"QMT.Text.TextDocument");
    const auto create = [&] {
        using enum CDocumentSupplier::EAccess;
        const auto supplier = VObj::Make<CDocumentSupplier>(document, pages, isWriting ? Write : Read, false);
        text->SetContent(
            CTextDocumentCreator(*supplier, settings, *document.GetOptions().GetLanguageDatabase(), callback).Create());
    };
    const auto histories = GetHistories(pages);
    create();
    if (!isWriting) {
        lockData(TEntireDocumentDataPart::TextDocumentData);
    }
    if (AreErasedSince(histories, pages)) {
        create();  // whoever paints over something from now on finds the text, and removes it
    }
    CTextDocumentData::CPageIds ids;
    std::ranges::transform(pages, std::back_inserter(ids), [](const auto& page) { return page->GetUniquePageId(); });
    data.TextDocumentData().SetTextDocument(text.Get(), std::move(ids));
    data.TextDocumentData().Flush();
}

}  // namespace Kavari
