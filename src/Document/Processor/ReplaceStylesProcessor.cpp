#include "Document/Processor/ReplaceStylesProcessor.h"

#include "Document/Batch/Batch.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Page/BatchPage.h"

namespace Kavari {

CReplaceStylesProcessor::CReplaceStylesProcessor(CBatch& processedDocument,
                                                 const VObj::CMap<VObj::CGuid, VObj::CGuid>& styleReplacements)
    : CBatchPageProcessor(processedDocument), replacements(styleReplacements) {
    const auto styles = processedDocument.EntireDocumentData().GetSynthesisData()->GetGlobalData()->GetStyles();
    for (const auto& [oldStyle, newStyle] : replacements) {
        VObj::Verify(!oldStyle.IsNull() && styles->FindCharacterStyle(newStyle).has_value());
    }
}

bool CReplaceStylesProcessor::NeedsProcessing() {
    return GetPage().HasTexts() && !GetPage().HasNoSynthesisEvent();
}

void CReplaceStylesProcessor::ProcessPage() {
    CBatchPageBulkUpdate update(GetPage());
    const VObj::CPtr<TextLayout::ITextStorage> storage = GetPage().GetTextStorage();
    for (const auto& element : storage->GetElements()) {
        if (const auto text = VObj::As<TextLayout::IText>(element)) {
            ReplaceIn(*text);
        }
    }
    GetPage().ApplyDocumentDataToText();
    update.Close();
}

void CReplaceStylesProcessor::ReplaceIn(TextLayout::IText& text) const {
    constexpr TextLayout::CCharParamSet onlyStyle{TextLayout::ECharParam::Style};
    const TextLayout::CParagraphs paragraphs = text.GetParagraphs();
    for (std::size_t i = 0; i < paragraphs.size(); ++i) {
        const TextLayout::CParagraph& paragraph = *paragraphs[i];
        for (int32_t begin = 0, end = 0; begin < paragraph.GetLength(); begin = end) {
            end = paragraph.FindRunEnd(begin, onlyStyle);
            const auto found = replacements.find(paragraph.params.At(begin).style);
            if (found != replacements.end()) {
                TextLayout::CCharParams params;
                params.style = found->second;
                text.SetCharParams(static_cast<int32_t>(i), begin, end, params, onlyStyle);
            }
        }
    }
}

}  // namespace Kavari
