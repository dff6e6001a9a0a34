#include "TextDocument/TextDocumentCreator.h"

#include "Foundation/ForeignCalls.h"
#include "Library/LibraryVersion.h"

#include <DocumentProcessing/Blocks.h>
#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/IPageData.h>

namespace Kavari {

using DocumentProcessing::EBlockKind;
using TextLayout::CPageStructureContent;
using TextLayout::CParagraph;
using TextLayout::CStructureEntry;

namespace {

/// The ids of all texts and tables, in reading order.
void CollectTexts(const DocumentProcessing::IBlockGroup& group, VObj::CArray<VObj::CGuid>& ids) {
    for (const VObj::CPtr<DocumentProcessing::IBlock>& block : group.children) {
        if (block->GetKind() == EBlockKind::Text || block->GetKind() == EBlockKind::Table) {
            ids.push_back(block->id);
        } else if (block->GetKind() == EBlockKind::Container) {
            CollectTexts(dynamic_cast<const DocumentProcessing::IBlockGroup&>(*block), ids);
        }
    }
}

VObj::CArray<CStructureEntry> CollectEntries(const CPageStructureContent& structure) {
    VObj::CArray<CStructureEntry> entries = structure.leading;
    entries.insert(entries.end(), structure.trailing.begin(), structure.trailing.end());
    for (const TextLayout::CStructureElement& element : structure.elements) {
        for (const VObj::CArray<CStructureEntry>& item : element.items) {
            entries.insert(entries.end(), item.begin(), item.end());
        }
    }
    return entries;
}

}  // namespace

CTextDocumentCreator::CTextDocumentCreator(TextLayout::IDocumentSupplier& documentSupplier,
                                           const CTextDocumentSettings& settings, const ILanguageDatabase& languages,
                                           VObj::CPtr<IProcessingCallback> progressCallback)
    : supplier(documentSupplier),
      callback(std::move(progressCallback)),
      hasSourceRects(settings.attributes.Has(TTextDocumentOptions::SaveSourceSymbolRects)),
      texts(writer, settings, languages),
      words(writer.content, settings) {
    const std::set<CPageId> supplied = supplier.GetPageIds();
    for (const CPageId id : supplier.GetAllPageIds()) {
        if (supplied.contains(id)) {
            pages.push_back({id, static_cast<int32_t>(pages.size())});
        }
    }
}

template <class Function>
void CTextDocumentCreator::Visit(const CPage& page, Function&& write) {
    supplier.SupplyPage(page.id);
    const VObj::CRollback releasing([&] { supplier.ReleasePage(page.id); });
    const VObj::CPtr<TextLayout::IPageData> data = supplier.GetSuppliedPageData(page.id);
    const VObj::CPtr<TextLayout::ITextStorage> storage = data->GetTextStorage();
    write(CWrittenPage{page.number, *storage, hasSourceRects ? data->GetCoordinatesConverter() : nullptr}, *data);
    VObj::CArray<TextLayout::CLexicalToken> found = words.MarkWords(texts.TakePlaces());
    if (words.HasGeometry()) {
        VObj::CArray<TextLayout::CLexicalToken> tokens = storage->GetLexicalTokens();
        tokens.insert(tokens.end(), found.begin(), found.end());
        storage->SetLexicalTokens(std::move(tokens));
        supplier.WriteBackPage(page.id);
    }
}

void CTextDocumentCreator::Report(int32_t progress) const {
    const auto isCancelled = [&] {
        callback->SetProgress(progress);
        return callback->IsCancelled();
    };
    if (callback && CallForeign(isCancelled)) {
        VObj::ThrowUserException();
    }
}

template <class Function>
void CTextDocumentCreator::ForEachPage(int32_t progressBegin, int32_t progressEnd, Function&& work) {
    for (CPage& page : pages) {
        Report(progressBegin + (progressEnd - progressBegin) * page.number / static_cast<int32_t>(pages.size()));
        work(page);
    }
}

CPageStructureContent CTextDocumentCreator::ReadStructure(TextLayout::IPageData& data) const {
    const VObj::CPtr<TextLayout::IPageStructure> structure = data.GetPageStructure();
    structure->Bind(data.GetTextStorage(), supplier.GetGlobalData());
    const VObj::CRollback detaching([&] { structure->Detach(); });
    return structure->GetContent();
}

void CTextDocumentCreator::WriteMainText(const CWrittenPage& written, TextLayout::IPageData& data,
                                         const CPageStructureContent& structure) {
    if (written.texts.GetElements().empty()) {
        return;  // a page that nobody has looked at yet has no layout either
    }
    const CEntries outside = CollectEntries(structure);
    VObj::CArray<VObj::CGuid> ids;
    CollectTexts(*data.GetLayout()->root, ids);
    for (const VObj::CGuid& id : ids) {
        const auto element = written.texts.FindElement(id);
        if (element && element->GetKind() == TextLayout::EElementKind::Table &&
            std::ranges::find(outside, id, &CStructureEntry::text) != outside.end()) {
            continue;
        }
        texts.Write(written, id, [&](const CParagraph& paragraph) {
            return std::ranges::none_of(
                outside, [&](const CStructureEntry& entry) { return entry.text == id && entry.Includes(paragraph); });
        });
    }
}

void CTextDocumentCreator::WriteEntries(const CWrittenPage& written, const CEntries& entries) {
    for (const CStructureEntry& entry : entries) {
        texts.Write(written, entry.text, [&](const CParagraph& paragraph) { return entry.Includes(paragraph); });
    }
}

Text::CTextDocumentContent CTextDocumentCreator::Create() {
    ForEachPage(0, 70, [this](CPage& page) {
        Visit(page, [&](const CWrittenPage& written, TextLayout::IPageData& data) {
            if (words.HasGeometry()) {
                written.texts.SetLexicalTokens({});  // of the last build
            }
            page.structure = ReadStructure(data);
            WriteMainText(written, data, page.structure);
        });
    });
    ForEachPage(70, 80, [this](const CPage& page) {
        if (!page.structure.elements.empty()) {
            Visit(page, [&](const CWrittenPage& written, TextLayout::IPageData&) {
                for (const TextLayout::CStructureElement& element : page.structure.elements) {
                    writer.BeginPart();
                    std::ranges::for_each(element.items, [&](const CEntries& item) { WriteEntries(written, item); });
                }
            });
        }
    });
    ForEachPage(80, 100, [this](const CPage& page) {
        if (!page.structure.leading.empty() || !page.structure.trailing.empty()) {
            Visit(page, [&](const CWrittenPage& written, TextLayout::IPageData&) {
                for (const CEntries* const entries : {&page.structure.leading, &page.structure.trailing}) {
                    writer.BeginPart();
                    WriteEntries(written, *entries);
                }
            });
        }
    });
    Report(100);
    Text::CTextDocumentContent content = writer.Finish();
    content.properties[u"ocrversion"] = LibraryVersion;
    return content;
}

}  // namespace Kavari
