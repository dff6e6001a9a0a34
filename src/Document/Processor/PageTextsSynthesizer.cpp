#include "Document/Processor/PageTextsSynthesizer.h"

#include "Document/Batch/Batch.h"
#include "Document/Records/PageEvents.h"

#include <AuxInfo/IDocumentAuxData.h>
#include <Synthesis/ITextSynthezer.h>

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using IPeerText = DocumentProcessing::ITextBlock;

namespace {

/// A document of one page, which is supplied and stays so: what is written back to it is kept for later.
class CSuppliedPage final : public TextLayout::IDocumentSupplier {
public:
    CSuppliedPage(CDocumentSupplier& documentSupplier, CPageId suppliedPage)
        : document(documentSupplier), id(suppliedPage) {}

    bool IsReadOnly() const override { return false; }
    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalDataForWrite() override {
        return document.GetGlobalDataForWrite();
    }
    VObj::CPtr<TextLayout::IDocumentGlobalData> GetGlobalData() override { return document.GetGlobalData(); }
    VObj::CArray<CPageId> GetAllPageIds() override { return document.GetAllPageIds(); }
    std::set<CPageId> GetPageIds() override { return {id}; }
    void SupplyPage(CPageId) override {}
    VObj::CPtr<TextLayout::IPageData> GetSuppliedPageData(CPageId page) override {
        return document.GetSuppliedPageData(page);
    }
    VObj::CPtr<TextLayout::IPageData> GetPageData(CPageId page) override { return document.GetPageData(page); }
    void WriteBackPage(CPageId) override {}
    void CommitGlobalData() override { document.CommitGlobalData(); }
    void ReleasePage(CPageId) override {}

private:
    CDocumentSupplier& document;
    const CPageId id;
};

/// In reading order, those in tables too.
void FindTextBlocks(const VObj::CArray<VObj::CPtr<DocumentProcessing::IBlock>>& blocks,
                    VObj::CArray<VObj::CPtr<IPeerText>>& found) {
    for (const auto& block : blocks) {
        if (const auto group = VObj::As<DocumentProcessing::IBlockGroup>(block)) {
            FindTextBlocks(group->children, found);
        } else if (const auto table = VObj::As<DocumentProcessing::ITableBlock>(block)) {
            for (const DocumentProcessing::CTableCell& cell : table->GetCells()) {
                FindTextBlocks({cell.content}, found);
            }
        } else if (const auto text = VObj::As<IPeerText>(block)) {
            found.push_back(text);
        }
    }
}

}  // namespace

CPageTextsSynthesizer::CPageTextsSynthesizer(CBatchPage& synthesizedPage)
    : page(synthesizedPage),
      document(dynamic_cast<CBatch&>(synthesizedPage.GetDocument())),
      supplier(VObj::Make<CDocumentSupplier>(document, CBatchPagesArray{VObj::CPtr<CBatchPage>(&page)},
                                             CDocumentSupplier::EAccess::Write, false)) {}

void CPageTextsSynthesizer::FillTexts(IPageTextSource& source, TextLayout::IPageData& data,
                                      Synthesis::TParagraphExtraction extraction) const {
    const VObj::CPtr<AuxInfo::IPageAuxData> file = data.GetSourceAuxData();
    if (file && file->GetTextLayer()) {
        constexpr int32_t usualResolution = 300;
        const int32_t resolution = data.GetImageResolution() > 0 ? data.GetImageResolution() : usualResolution;
        const auto text = file->MakeText(resolution);
        CallForeign([&] { source.SetPageText(*text); });
    }
    VObj::CArray<VObj::CPtr<IPeerText>> blocks;
    FindTextBlocks(data.GetLayout()->root->children, blocks);
    for (const auto& block : blocks) {
        const auto text = VObj::CreateObject<Ocr::IRecognizerText>(u"RecognizerText");
        CallForeign([&] { source.FillBlockText(block->id.UnicodeStr(), *text); });
        data.GetTextStorage()->SetRecognizedText(block->id, std::exchange(text->text, {}), extraction);
        text->textId = block->id;
        text->status = Ocr::ERecognitionStatus::Recognized;
        block->text = text;
    }
}

void CPageTextsSynthesizer::Run(IPageTextSource& source, IProcessingCallback* callback) {
    const CTechnologyParamsCreator creator(
        VObj::CPtr<IDocumentOptions>(&document.GetOptions()),
        VObj::CPtr<const IDocumentDebugOptions>(&document.GetDocumentDebugOptions()));
    const Synthesis::CSynthesisParams params = creator.CreateSynthesisParams();
    CSynthesisStage stage(callback);
    const CPageId id = page.GetId();
    supplier->SupplyPage(id);
    const VObj::CRollback releasing([&] { supplier->ReleasePage(id); });
    FillTexts(source, *supplier->GetSuppliedPageData(id), params.paragraphExtraction);
    if (stage.IsCancelled()) {
        return;
    }
    const auto fonts = creator.CreateFontParams({VObj::CPtr<IDocumentPage>(&page)}, document.GetPdfFontNames());
    const auto supplied = VObj::Make<CSuppliedPage>(*supplier, id);
    VObj::CreateObject<Synthesis::ITextSynthezer>(u"Synthesis.TextSynthezer")
        ->Synthesize(*supplied, params, *fonts, [&](int32_t percent) { return stage.OnProgress(percent); });
    if (!stage.IsCancelled()) {
        supplier->SetDocumentSynthesisHash(ComputeSynthesisHash(document.GetOptions()));
        supplier->WriteBackPage(id);
    }
}

}  // namespace Kavari
