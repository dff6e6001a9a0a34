#include "OcrExport/Page/PictureLabels.h"

#include "Brisca/PdfText.h"

#include <DocumentProcessing/Blocks.h>
#include <Synthesis/Params.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace OcrExport {

namespace {

using DocumentProcessing::IBlock;

using CBlockList = VObj::CArray<VObj::CPtr<IBlock>>;

void AddBlocks(const CBlockList& blocks, CBlockList& found) {
    for (const VObj::CPtr<IBlock>& block : blocks) {
        if (const auto group = VObj::As<DocumentProcessing::IBlockGroup>(block)) {
            AddBlocks(group->children, found);
        } else {
            found.push_back(block);
        }
    }
}

bool IsPicture(const VObj::CPtr<IBlock>& block) {
    using DocumentProcessing::EBlockKind;
    return block->GetKind() == EBlockKind::RasterPicture || block->GetKind() == EBlockKind::VectorPicture;
}

}  // namespace

VObj::CPtr<TextLayout::ITextStorage> ReadPictureLabels(TextLayout::IPageData& data) {
    CBlockList blocks;
    AddBlocks(data.GetLayout()->root->children, blocks);
    const auto pictures = std::ranges::stable_partition(blocks, std::not_fn(IsPicture));
    VObj::CPtr<AuxInfo::IPdfTextContent> layer;
    if (!pictures.empty()) {
        VObj::WarnAndContinue([&] {  // the page is as good without them
            const auto source = data.GetSourceAuxData();
            layer = VObj::As<AuxInfo::IPdfTextContent>(source ? source->GetTextLayer() : nullptr);
        });
    }
    if (layer == nullptr || !layer->IsReadable()) {
        return data.GetTextStorage();
    }
    const auto& letters = layer->GetText().letters;
    auto labels = VObj::CreateObject<TextLayout::ITextStorage>(u"Text.TextStorage");
    VObj::CMap<VObj::CGuid, VObj::CArray<AuxInfo::CPdfWord>> words;
    for (const AuxInfo::CPdfWord& word :
         AuxInfo::DivideIntoWords(layer->GetText(), [&](std::size_t letter) { return letters[letter].place; })) {
        const auto hasWord = [&](const VObj::CPtr<IBlock>& block) { return IsIn(word, *block->region); };
        const auto picture = std::ranges::find_if(pictures, hasWord);
        // Texts lie above pictures.
        if (picture != pictures.end() && std::none_of(blocks.begin(), pictures.begin(), hasWord)) {
            words[(*picture)->id].push_back(word);
        }
    }
    for (auto& [id, own] : words) {
        layer->StoreText(layer->MakeText(std::move(own)), id, Synthesis::TParagraphExtraction::Normal, *labels);
    }
    return labels;
}

}  // namespace OcrExport
