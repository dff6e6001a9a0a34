#include "Portable/PortablePageAdder.h"

#include "Document/Add/BatchPageCreator.h"
#include "Document/Batch/BatchLock.h"
#include "Document/DocumentSynthesis/DocumentSynthesizer.h"
#include "Document/Pages/BatchPages.h"
#include "Document/Pages/PageLocks.h"
#include "Document/Pdf/SourcePdfs.h"
#include "Document/Storage/BatchPagesJointDataStorage.h"
#include "Portable/PortableDocumentData.h"
#include "Portable/PortableImages.h"
#include "Portable/PortablePageAttributes.h"
#include "Portable/PortablePageContent.h"

#include <Kavari/IDocumentOptions.h>
#include <Kavari/IImagePreprocessOptions.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/FlushTogether.h>
#include <VObj/Files/TempFile.h>

namespace Kavari {

using Item = TDocumentPageDataType;

namespace {

template <class T>
VObj::CPtr<T> OpenIfThere(const CPortablePart& part) {
    return part ? OpenPart<T>(part) : nullptr;
}

}  // namespace

/// The objects in the parts of a page. All are opened before anything is changed, but the items by `CheckItems`.
struct CPortablePageAdder::CPage {
    VObj::CPtr<CPortablePageAttributes> attributes;
    VObj::CPtr<CImageDocument> picture;
    VObj::CPtr<CPortablePageOcrData> ocrData;
    VObj::CPtr<CPortablePropertySet> properties;
    // Both or none.
    VObj::CPtr<CPortablePageAuxData> pageAuxData;
    VObj::CPtr<CPortableDocumentAuxData> documentAuxData;
    /// Null for none.
    CPortableSourceFile* sourceFile = nullptr;

    CPage(const CPortableDocumentPage& parts, const CPortablePart& documentPart)
        : attributes(OpenIfThere<CPortablePageAttributes>(parts.attributes)),
          ocrData(OpenIfThere<CPortablePageOcrData>(parts.ocrData)),
          properties(OpenIfThere<CPortablePropertySet>(parts.propertySet)),
          pageAuxData(OpenIfThere<CPortablePageAuxData>(parts.pageAuxData)) {
        if (pageAuxData) {
            documentAuxData = OpenPart<CPortableDocumentAuxData>(documentPart);
        }
        if (parts.imageDocument) {
            picture = OpenPart<CPortableImageDocument>(parts.imageDocument)->MakePicture();
        }
    }

    /// Of the page's PDF file.
    CBatchPageAuxData GetAuxDataPlace() const {
        return {documentAuxData->GetDocumentId(), pageAuxData->GetAuxDataPageIndex()};
    }
};

namespace {

using CPageContent = CPortablePageAdder::CPage;

/// Damaged items would only be noticed when somebody wants to see them.
void CheckItems(const VObj::CArray<VObj::CPtr<CPortablePageOcrData>>& pages) {
    for (const auto& page : pages) {
        for (const auto& [type, item] : page->GetItems()) {
            OpenPart<VObj::IObject>(item, GetObjectItem(type).className);
        }
    }
}

void SetItems(CBatchPage& page, const CPageContent& content) {
    if (content.ocrData) {
        page.SetBufferedData(content.ocrData->GetItems());
    }
    if (content.properties) {
        page.SetItem(Item::ShellData, content.properties->GetPropertySet().Get());
    }
}

bool HasPageWithId(const CBatch& document, const CUniquePageId& id) {
    return std::ranges::any_of(document.Pages().GetPages(),
                               [&](const auto& page) { return page->GetAttributes().uniqueId == id; });
}

/// Comes last, since every change of the content also changes the record.
void SetRecord(CBatch& document, CBatchPage& page, const CPortablePageAttributes& attributes, bool haveStylesCome) {
    const bool lacksStyles = !haveStylesCome && LacksStyles(page);
    const CUniquePageId& id = attributes.GetUniqueId();
    const bool isIdFree = !id.IsNull() && !HasPageWithId(document, id);
    page.Edit([&](CBatchPageAttributes& record) {
        attributes.ApplyTo(record);
        if (isIdFree) {
            record.uniqueId = id;
        }
        if (lacksStyles) {
            record.synthesisEvent.hash = {};
        }
    });
}

CPageCreateData DescribePage(const CPageContent& content) {
    CPageCreateData data;
    CBatchPageAttributes record;
    record.picture.format = GetImageFormat(*content.picture->GetImageDocument());
    if (content.attributes) {
        content.attributes->ApplyTo(record);
        data.createEvent = record.createEvent;
        data.sourceGroupId = record.guid;
    }
    data.preparedImage.InitFromAttributes(content.picture, record);
    if (content.pageAuxData && !content.GetAuxDataPlace().IsEmpty()) {
        data.preparedImage.facts.auxData = content.GetAuxDataPlace();
        data.auxData = VObj::Make<CBatchPageStorageAuxData>();
        data.auxData->SetAuxData(content.documentAuxData->GetStored(), content.pageAuxData->GetStored());
    }
    return data;
}

}  // namespace

int64_t CPortableSourceFile::GetWaitingBytes() const {
    return part ? VObj::As<CBufferedObject>(part)->GetDataSize() : 0;
}

CBatchPageSourceImageRef CPortableSourceFile::GetReference(CBatch& document, const CPortablePageAttributes& page) {
    if (part) {
        Register(document, page.GetSourcePassword());
        part = nullptr;
    }
    if (!lock) {
        return {};
    }
    return {id, std::max(page.GetRecord().createEvent.sourceFileIndex, 0), password};
}

void CPortableSourceFile::Register(CBatch& document, const VObj::COptional<VObj::CUnicodeString>& pagePassword) {
    const auto image = OpenPart<CPortableSourceImage>(part);
    const VObj::CUnicodeString path = image->WriteTempFile(document.GetTempFolder());
    VObj::CRollback deleting([&] { VObj::FileSystem::RemoveIgnoreErrors(path); });
    const VObj::CUnicodeString filePassword = pagePassword.value_or(image->GetPassword());
    const VObj::CGuid fileId =
        document.ChangeSourceImages().AddFileCopy(path, filePassword, IsPdfFile(path), ESourceFile::Move);
    deleting.Commit();
    lock.emplace(document, fileId);
    id = fileId;
    password = filePassword;
}

CPortablePageAdder::CPortablePageAdder(CBatch& targetDocument, const IDocumentPage* followingPage, bool doStylesCome)
    : document(targetDocument), nextPage(followingPage), haveStylesCome(doStylesCome) {}

CPortablePageAdder::~CPortablePageAdder() = default;

void CPortablePageAdder::Add(const CPortableDocumentPage& parts, const CPortablePart& documentAuxData,
                             CPortableSourceFile* sourceFile) {
    // Others wait for the document meanwhile, and memory is for few pages.
    constexpr std::size_t mostPages = 64;
    constexpr int64_t mostBytes = 4 << 20;
    if (waiting.size() >= mostPages || waitingBytes >= mostBytes) {
        Flush();
    }
    CheckPart(parts.imageDocument, CPortableImageDocument::ClassName);  // nothing else must be there
    CPage& page = waiting.emplace_back(parts, documentAuxData);
    page.sourceFile = sourceFile;
    if (page.ocrData) {
        unchecked.push_back(page.ocrData);
    }
    // Another thread takes a while to start, so it checks some pages while the next ones are fetched.
    constexpr std::size_t enoughForAThread = 12;
    if (unchecked.size() == enoughForAThread) {
        checks.push_back(std::async([pages = std::exchange(unchecked, {})] { CheckItems(pages); }));
    }
    waitingBytes += sourceFile != nullptr ? sourceFile->GetWaitingBytes() : 0;
    for (const CPortablePart& part : {parts.imageDocument, parts.ocrData}) {
        waitingBytes += part ? VObj::As<CBufferedObject>(part)->GetDataSize() : 0;
    }
}

VObj::CPtr<CBatchPage> CPortablePageAdder::Flush() {
    const VObj::CArray<CPage> pages = std::exchange(waiting, {});
    waitingBytes = 0;
    CheckItems(std::exchange(unchecked, {}));
    for (std::future<void>& check : std::exchange(checks, {})) {
        check.get();
    }
    if (pages.empty()) {
        return nullptr;
    }
    const auto count = static_cast<int32_t>(pages.size());
    CBatchLock reserving(document);
    CPageId id = document.Pages().ReserveIds(count);
    reserving.Unlock();

    VObj::CFlushTogether files;
    CBatchLock lock(document);
    CBatchPageCreator creator(document);
    creator.SetInsertBefore(nextPage.Get());
    creator.ExpectPages(count);
    CBatchPagesArray added;
    VObj::CRollback removing([&] {
        document.Pages().DeletePages({added.begin(), added.end()});
        document.RemoveUnusedSourceImages();
    });
    CBatchPagesJointDataStorage::CTogether items(*document.Pages().GetJointStorage());
    for (const CPage& page : pages) {
        added.push_back(CreatePage(creator, page, id));
        ++id.value;
    }
    items.Store();
    files.Flush();
    lock.Unlock();
    removing.Commit();
    return added.back();
}

VObj::CPtr<CBatchPage> CPortablePageAdder::CreatePage(CBatchPageCreator& creator, const CPage& content, CPageId id) {
    CPageCreateData data = DescribePage(content);
    data.id = id;
    if (content.attributes && content.sourceFile != nullptr) {
        data.sourceImage = content.sourceFile->GetReference(document, *content.attributes);
    }
    data.fill = [&](CBatchPage& page) {
        SetItems(page, content);
        if (content.attributes) {
            SetRecord(document, page, *content.attributes, haveStylesCome);
        }
    };
    return creator.CreatePage(data);
}

void MakeStoredIdsUnique(CBatch& document) {
    CBatchLock lock(document);
    document.Pages().MakeStoredIdsUnique();
    lock.Unlock();
}

static VObj::CArray<VObj::CUnicodeString> ReadFontNames(const CBatchPage& page) {
    const auto holder = VObj::Make<CPdfDocumentHolder>();
    const bool isOpen =
        holder->OpenWithPassword(page.GetSourceImagePath(), page.GetAttributes().sourceImage.password, nullptr);
    return isOpen ? holder->GetDocument()->GetFontNames() : VObj::CArray<VObj::CUnicodeString>();
}

void LookIntoPdfFiles(CBatch& document, const CBatchPagesArray& pages) {
    const auto wanted = document.GetOptions().GetPreprocessOptions()->GetAttributes();
    const bool wantsFonts = wanted.Has(TImagePreprocessOptions::ExtractPdfFontNames);
    const bool wantsAttachments = wanted.Has(TImagePreprocessOptions::ExtractPdfAttachments);
    if (!wantsFonts && !wantsAttachments) {
        return;
    }
    CBatchPagesArray pdfPages;
    VObj::CMap<VObj::CGuid, VObj::CArray<VObj::CUnicodeString>> fonts;
    for (const auto& page : pages) {
        const CBatchPageSourceImageRef& source = page->GetAttributes().sourceImage;
        if (source.IsEmpty() || !document.GetSourceImages().IsPdfSource(source.id)) {
            continue;
        }
        pdfPages.push_back(page);
        if (const auto [file, isNew] = fonts.try_emplace(source.id); isNew && wantsFonts) {
            VObj::WarnAndContinue([&, &names = file->second] { names = ReadFontNames(*page); });
        }
    }
    if (pdfPages.empty()) {
        return;
    }
    CBatchLock lock(document);
    CSourcePdfs& pdfs = document.ChangeSourcePdfs();
    for (const auto& page : pdfPages) {
        if (wantsFonts) {
            pdfs.fontNames.AddPageFontNames(page->GetId(), fonts[page->GetAttributes().sourceImage.id]);
        }
        if (wantsAttachments) {
            pdfs.attachments->ExtractPageAttachments(*page);
        }
    }
    lock.Unlock();
}

void ApplyPortableParts(CBatchPage& page, const CPortableDocumentPage& parts, const CPortablePart& documentAuxData) {
    const CPageContent content(parts, documentAuxData);
    if (content.ocrData) {
        CheckItems({content.ocrData});
    }
    const auto applyAttributes = [&content](CBatchPageAttributes& record) {
        if (!content.attributes) {
            return;
        }
        const CPictureFacts picture = record.picture;
        const CPageHash synthesisHash = record.synthesisEvent.hash;
        content.attributes->ApplyTo(record);
        if (content.picture) {
            record.picture.format = picture.format;
        } else {
            record.picture = picture;
        }
        if (!content.ocrData) {
            record.synthesisEvent.hash = synthesisHash;
        }
    };
    if (content.picture) {
        CPreparedImageInfo image;
        CBatchPageAttributes record = page.GetAttributes();
        applyAttributes(record);
        image.InitFromAttributes(content.picture, record);
        image.facts.format = GetImageFormat(*content.picture->GetImageDocument());
        const auto& old = page.GetAttributes().picture.format;
        if (old && old->size != image.facts.format->size) {
            page.DeleteLayout();  // nobody knows how it lay on the new one
        }
        page.ApplyImageChange(image, false);
    }
    SetItems(page, content);
    if (content.pageAuxData) {
        page.SetAuxData(content.documentAuxData->GetStored(), content.pageAuxData->GetStored());
    }
    const bool lacksStyles = LacksStyles(page);
    page.Edit([&](CBatchPageAttributes& record) {
        applyAttributes(record);
        if (content.pageAuxData) {
            record.picture.auxData = content.GetAuxDataPlace();
        }
        if (lacksStyles) {
            record.synthesisEvent.hash = {};
        }
    });
}

}  // namespace Kavari
