#include "TextDocument/TextDocumentBuilder.h"

#include "Document/Batch/Batch.h"
#include "Document/DocumentSynthesis/DocumentSupplier.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Page/BatchPage.h"
#include "TextDocument/TextDocumentCreator.h"

#include <Kavari/ITextDocumentOptions.h>
#include <Text/ITextDocument.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

void CTextDocumentBuilder::Build(CBatch& document, const CBatchPagesArray& pages,
                                 const VObj::CPtr<IProcessingCallback>& callback) {
    const ITextDocumentOptions& options = *document.GetOptions().GetTextDocumentOptions();
    const CTextDocumentSettings settings{options.GetAttributes(), options.GetAlternativesQuality()};
    CEntireDocumentData& data = document.EntireDocumentData();
    VObj::COptional<CEntireDocumentDataLock> lock;
    auto access = CDocumentSupplier::EAccess::Read;
    if (settings.attributes.Has(TTextDocumentOptions::CreateGeometricDataForLexicalTokens)) {
        lock.emplace(data, true, CEntireDocumentDataParts{TEntireDocumentDataPart::SynthesisData});
        access = CDocumentSupplier::EAccess::Write;  // pages get to know their words
    }
    const auto text = VObj::CreateObject<Text::ITextDocument>(u"QMT.Text.TextDocument");
    {
        const auto supplier = VObj::Make<CDocumentSupplier>(document, pages, access, false);
        text->SetContent(
            CTextDocumentCreator(*supplier, settings, *document.GetOptions().GetLanguageDatabase(), callback).Create());
    }
    if (!lock) {
        lock.emplace(data, true, CEntireDocumentDataParts{TEntireDocumentDataPart::TextDocumentData});
    }
    CTextDocumentData::CPageIds ids;
    std::ranges::transform(pages, std::back_inserter(ids), [](const auto& page) { return page->GetUniquePageId(); });
    data.TextDocumentData().SetTextDocument(text.Get(), std::move(ids));
    data.TextDocumentData().Flush();
}

}  // namespace Kavari
