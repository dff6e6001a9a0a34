#include "Document/Pdf/PdfOutlineExtractor.h"

#include "Document/Page/BatchPage.h"
#include "Document/Pdf/ErasedNames.h"

#include <set>

namespace Kavari {

namespace {

/// An attachment as the exporters take it.
class CEmbeddedAttachment final : public PdfService::IPdfEmbeddedFile {
public:
    explicit CEmbeddedAttachment(VObj::CPtr<const IPdfAttachment> file)
        : attachment(std::move(file)), name(attachment->GetName()), description(attachment->GetDescription()) {}

    const VObj::CUnicodeString& GetName() const override { return name; }
    const VObj::CUnicodeString& GetDescription() const override { return description; }
    std::unique_ptr<VObj::CBaseFile> GetData() const override {
        auto data = std::make_unique<VObj::CMemoryFile>();
        attachment->SaveToMemoryFile(*data);
        data->Seek(0);
        return data;
    }

private:
    const VObj::CPtr<const IPdfAttachment> attachment;
    const VObj::CUnicodeString name;
    const VObj::CUnicodeString description;
};

void Append(VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>>& files, const CPdfAttachmentsList& attachments) {
    for (const auto& attachment : attachments) {
        files.push_back(VObj::Make<CEmbeddedAttachment>(attachment));
    }
}

/// Copies the bookmarks of one file, which may hold anything: any number of them, any depth.
class COutlineCopier {
public:
    explicit COutlineCopier(const std::map<int32_t, int32_t>& pagePlaces) : places(pagePlaces) {}

    VObj::CArray<Export::CPdfOutlineNode> Copy(VObj::CPtr<AuxInfo::IPdfSourceOutline> source) {
        VObj::CArray<Export::CPdfOutlineNode> copy;
        VObj::CArray<CLevel> levels{{std::move(source), 0, &copy}};
        for (int32_t count = 0; !levels.empty() && count < mostNodes;) {
            CLevel& level = levels.back();
            if (level.next == level.source->GetCount()) {
                levels.pop_back();
                continue;
            }
            const auto item = level.source->GetAt(level.next++);
            level.nodes->push_back(MakeNode(*item));
            ++count;
            if (levels.size() < deepestLevel) {
                // The list that holds the node doesn't grow before its children are
                // done.
                levels.push_back({item, 0, &level.nodes->back().children});
            }
        }
        return copy;
    }

private:
    struct CLevel {
        VObj::CPtr<AuxInfo::IPdfSourceOutline> source;
        int32_t next = 0;
        VObj::CArray<Export::CPdfOutlineNode>* nodes = nullptr;
    };
    static constexpr int32_t mostNodes = 100'000;
    static constexpr std::size_t deepestLevel = 100;

    const std::map<int32_t, int32_t>& places;

    Export::CPdfOutlineNode MakeNode(const AuxInfo::IPdfSourceOutlineItem& item) const {
        const auto place = places.find(item.GetPageIndex());
        Export::CPdfOutlineNode node;
        node.caption = item.GetTitle();
        node.color = {item.GetColor()};
        node.isItalic = item.IsItalic();
        node.isBold = item.IsBold();
        node.page = place != places.end() ? place->second : -1;
        return node;
    }
};

template <class Function>
void ForEachTitle(VObj::CArray<Export::CPdfOutlineNode>& nodes, const Function& function) {
    for (Export::CPdfOutlineNode& node : nodes) {
        function(node.caption);
        ForEachTitle(node.children, function);
    }
}

}  // namespace

VObj::CPtr<AuxInfo::IPdfSourceOutline> CSourceOutlines::Find(CBatchPage& page) {
    const auto [found, isNew] = outlines.try_emplace(page.GetAttributes().picture.auxData.documentId);
    if (isNew) {
        VObj::WarnAndContinue([&] { found->second = page.GetStorageAuxData()->GetDocumentOutline(); });
    }
    return found->second;
}

CPdfOutlineExtractor::CPdfOutlineExtractor(CBatchPagesArray exportedPages, const IPdfAttachments& documentAttachments,
                                           std::shared_ptr<CSourceOutlines> sharedOutlines,
                                           CBatchPagesArray earlierPages,
                                           VObj::CPtr<Export::IPaintedOverRegionsCallback> hostCovers)
    : pages(std::move(exportedPages)),
      earlier(std::move(earlierPages)),
      attachments(documentAttachments),
      sources(std::move(sharedOutlines)),
      covers(std::move(hostCovers)) {
    VObj::Verify(!pages.empty());
}

VObj::CArray<Export::CPdfOutlineNode> CPdfOutlineExtractor::GetOutline() {
    if (outline) {
        return *outline;
    }
    struct CSource {
        VObj::CPtr<CBatchPage> firstPage;
        CPlaces places;
    };
    VObj::CArray<CSource> files;
    std::map<CGuidBasedIdentifier, std::size_t> sourcesById;
    int32_t place = 0;
    const auto add = [&](const VObj::CPtr<CBatchPage>& page) {
        const CBatchPageAuxData& auxData = page->GetAttributes().picture.auxData;
        if (!auxData.IsEmpty()) {
            const auto [source, isNew] = sourcesById.try_emplace(auxData.documentId, files.size());
            if (isNew) {
                files.push_back({page, {}});
            }
            files[source->second].places[auxData.pageIndex] = place;
        }
        ++place;
    };
    std::ranges::for_each(earlier, add);
    std::ranges::for_each(pages, add);
    outline.emplace();
    for (const CSource& file : files) {
        if (const auto source = sources->Find(*file.firstPage)) {
            auto nodes = COutlineCopier(file.places).Copy(source);
            outline->insert(outline->end(), std::make_move_iterator(nodes.begin()),
                            std::make_move_iterator(nodes.end()));
        }
    }
    CBatchPagesArray all = earlier;
    all.insert(all.end(), pages.begin(), pages.end());
    HideErasedNames(all, covers.Get(), [this](const auto& function) { ForEachTitle(*outline, function); });
    return *outline;
}

VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>> CPdfOutlineExtractor::GetEmbeddedFiles() {
    return FindEmbeddedFiles().ofSources;
}

VObj::CMap<int32_t, VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>>>
CPdfOutlineExtractor::GetPageEmbeddedFiles() {
    return FindEmbeddedFiles().ofPages;
}

const CPdfOutlineExtractor::CEmbeddedFiles& CPdfOutlineExtractor::FindEmbeddedFiles() {
    if (!embeddedFiles) {
        CEmbeddedFiles found;
        std::set<VObj::CGuid> knownSources;
        for (const auto& page : earlier) {
            knownSources.insert(page->GetAttributes().sourceImage.id);
        }
        for (std::size_t i = 0; i < pages.size(); ++i) {
            if (const auto files = attachments.GetPageAttachments(*pages[i]); !files.empty()) {
                Append(found.ofPages[static_cast<int32_t>(i)], files);
            }
            if (knownSources.insert(pages[i]->GetAttributes().sourceImage.id).second) {
                Append(found.ofSources, attachments.GetSourceAttachments(*pages[i]));
            }
        }
        embeddedFiles = std::move(found);
    }
    return *embeddedFiles;
}

}  // namespace Kavari
