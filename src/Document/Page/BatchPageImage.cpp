/// The picture of a page and its previews.
///
/// The picture is one of the page's items. Its live object is the container, which stays the page's while it is held;
/// the handle in it is replaced by each edit. On the way to the disk the picture comes before all else, with what the
/// record says of it, and the document's header comes last: if the process is killed in between, whoever holds the page
/// next sees by the picture that the record is older (`FollowStoredImage`).

#include "Document/Batch/BatchSourceImages.h"
#include "Document/DocumentSynthesis/EntireDocumentData.h"
#include "Document/Edits/RunImageOperation.h"
#include "Document/Image/ImageDocumentContainer.h"
#include "Document/Image/ImagePreviewCreator.h"
#include "Document/Image/PageProcessingData.h"
#include "Document/Image/PreviewCache.h"
#include "Document/Page/BatchPageImageUndoEvent.h"
#include "Document/Page/BatchPageObjectsTracer.h"
#include "Document/Page/ErasedWords.h"
#include "Document/Records/PageImage.h"
#include "Document/Storage/DocumentPageStoredData.h"
#include "Foundation/Damage.h"
#include "Foundation/Interfaces/UndoGroup.h"

#include <Kavari/IDocument.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using VObj::Verify;

using Change = TDocumentPageChange;
using Type = TDocumentPageDataType;

namespace {

/// Names the file that the user knows in whatever goes wrong with a page's picture.
template <class Step>
decltype(auto) WithUsersFileName(const CBatchPage& page, Step&& step) {
    try {
        return std::forward<Step>(step)();
    } catch (const VObj::CException&) {
        page.GetErrorTranslator().Rethrow();
    }
}

bool IsBlackAndWhite(const CPreparedImageInfo& image) {
    return image.imageDocument->GetImageDocument()->GetColorType() == Image::EColorType::BlackAndWhite;
}

}  // namespace

// What the page has

CImageDocumentContainer* CBatchPage::FindImageContainer() const {
    return dynamic_cast<CImageDocumentContainer*>(FindLive(Type::Image));
}

VObj::CPtr<CImageDocument> CBatchPage::FindLoadedImage() const {
    const CImageDocumentContainer* const container = FindImageContainer();
    return container != nullptr && !isImagePlaceholder ? container->GetDocument() : nullptr;
}

VObj::CUnicodeString CBatchPage::GetSourceImagePath() const {
    const CBatchPageSourceImageRef& source = GetAttributes().sourceImage;
    const CBatchSourceImagesCollection& files = GetOwner().GetSourceImages();
    return !source.IsEmpty() && files.Has(source.id) ? files.GetFilePath(source.id) : VObj::CUnicodeString();
}

CBatchPageErrorTranslator CBatchPage::GetErrorTranslator() const {
    return {GetSourceImagePath(), GetAttributes().createEvent.sourceFilePath};
}

VObj::CPtr<IImageDocumentContainer> CBatchPage::GetImageDocument() {
    VerifyLockHeld();
    if (!FindLoadedImage()) {
        LoadImage();
    }
    return VObj::CPtr<IImageDocumentContainer>(FindImageContainer());
}

void CBatchPage::LoadImage() {
    FollowStoredImage();
    const CDocumentSettings& settings = GetDocument().GetSettings();
    const auto data = VObj::Make<CPageBasedProcessingData>(*this);
    CPreparedImageInfo image;
    bool isNew = false;
    WithUsersFileName(*this, [&] {
        image.InitFromPage(*data, {});
        isNew = data->GetImageLoadData().IsNew();
        if (settings.flags.Has(TDocumentSettingsFlag::DiscardImagesToBlackAndWhite) && !IsBlackAndWhite(image)) {
            auto converted = RunImageOperation(*data, TImageOperation::DiscardToBlackAndWhite, nullptr, nullptr);
            Verify(converted.size() == 1);
            image = std::move(converted.front());
            isNew = true;
        }
    });
    if (isNew || !GetAttributes().picture.format) {
        CBatchPageAttributes record = GetAttributes();
        record.picture = image.facts;
        CommitImage(std::move(record), image.imageDocument, EUndo::None);
    } else if (CImageDocumentContainer* const container = FindImageContainer()) {
        container->SetDocument(image.imageDocument);
        isImagePlaceholder = false;
    } else {
        loadedItems[Type::Image] = VObj::Make<CImageDocumentContainer>(image.imageDocument);
    }
    if (settings.sourceImageMode == TSourceImageMode::CopyWhenImageIsUsed && HasSourceImage()) {
        VObj::WarnAndContinue([this] { GetOwner().CopyReferencedSourceImage(GetAttributes().sourceImage.id); });
    }
}

CPreparedImageInfo CBatchPage::PrepareImage() {
    VerifyLockHeld();
    FollowStoredImage();
    CPreparedImageInfo image;
    WithUsersFileName(*this, [&] { image.InitFromPage(*VObj::Make<CPageBasedProcessingData>(*this), {}); });
    return image;
}

CPreparedImageInfo CBatchPage::KeepImage(VObj::CUnicodeStringView name) {
    VObj::CUnicodeString folder = GetDocument().GetTempFolder();
    if (VObj::FileSystem::IsVirtualObject(folder)) {
        folder = VObj::FileSystem::GetVirtualRootDir();  // the document's own goes when it moves to the disk
    }
    CPreparedImageInfo image = PrepareImage();
    image.imageDocument = image.imageDocument->KeepInFolder(GetStorageMode(), folder, name);
    return image;
}

// Edits

void CBatchPage::ModifyImage(TImageOperation operation, const IImageOperationData* parameters) {
    const auto data = VObj::Make<CPageBasedProcessingData>(*this);
    const CPdfDocumentCloseGuard closing(data->GetPdfDocumentHolder());
    const VObj::CArray<CPreparedImageInfo> edited = RunImageOperation(*data, operation, parameters, nullptr);
    Verify(edited.size() == 1);
    ApplyImageChange(edited.front(), false);
}

Undo::IUndoManager* CBatchPage::GetImageUndoManager() {
    VerifyLockHeld();
    return GetUndoManager();
}

void CBatchPage::ApplyImageChange(const CPreparedImageInfo& image, bool withoutUndo) {
    Verify(IsLockHeld() && !image.imageDocument->IsEmpty() && !(withoutUndo && IsReplaying()));
    image.imageDocument->GetImageDocument();  // raises when it is lost, before anything has changed
    FollowStoredImage();
    Undo::IUndoManager* const manager = GetUndoManager();
    if (IsReplaying()) {
        GetImageDocument();  // raises when there would be no way back
    }
    // A picture that is lost can be replaced, but it won't come back.
    const bool isUndoable = manager != nullptr && !withoutUndo && CImageLoadData(*this, false).HasImage() &&
                            VObj::WarnAndContinue([this] { GetImageDocument(); });
    const CErasedAreas erased = FindErased(GetAttributes().picture.history, image.facts.history);
    if (!erased.IsEmpty() && GetAttributes().flags.Has(TPageFlag::HasTextStorage)) {
        GetTextStorage();  // raises before anything has changed
    }
    CBatchPageAttributes record = GetAttributes();
    CBufferedPageItems otherItems;
    if (!IsReplaying()) {  // what is done here comes back by itself
        if (image.facts.auxData.IsEmpty() && !KeepsSourceImage()) {
            record.sourceImage = {};
        }
        if (!CBatchPageImageModificationsExpert::FitSameLayout(record.picture.history, image.facts.history)) {
            record.ResetResults(true);
        }
        if (record.flags.Has(TPageFlag::HasPageStoredData)) {
            otherItems[Type::PageStoredData] = nullptr;  // where the page lay in the old picture
        }
    }
    const auto sourceInfo = record.picture.sourceInfo ? record.picture.sourceInfo : image.facts.sourceInfo;
    record.picture = image.facts;
    record.picture.sourceInfo = sourceInfo;
    record.createEvent.textLayerType = image.textLayerType;
    record.isEmptyPage = std::nullopt;
    record.imageChangeEvent = GetOwner().GetLocks().MakeEvent();

    CBatchPageBulkUpdate update(*this);
    CUndoStackGroup group(*this);
    if (isUndoable) {
        manager->AddEvent(VObj::Make<CBatchPageImageUndoEvent>(*this));
    }
    CommitImage(std::move(record), image.imageDocument, isUndoable ? EUndo::Recorded : EUndo::None,
                std::move(otherItems));
    EraseWords(erased);
    GetOwner().ReleasePageSession(GetId());
    if (image.preview.image) {
        StorePreview(image.preview);
        NotifyChanged({Change::Preview});
    }
    group.Close();
    update.Close();
    if (manager != nullptr && !isUndoable) {
        manager->OnUndoableDetached();
    }
}

void CBatchPage::EraseWords(const CErasedAreas& erased) {
    if (erased.IsEmpty() || IsReplaying()) {
        return;
    }
    bool isChanged = true;  // texts that went with a turn may have had words there
    if (GetAttributes().flags.Has(TPageFlag::HasTextStorage)) {
        const auto readings = CopyItem<TextLayout::ITextVariantsStorage>(Type::TextVariantsStorage);
        isChanged = RemoveErasedWords(*GetLayout(), *GetTextStorage(), readings.Get(), erased);
        if (readings) {
            SetItem(Type::TextVariantsStorage, readings.Get());
        }
    }
    if (isChanged) {
        VObj::WarnAndContinue([this] { ForgetTextDocument(); });
    }
}

/// Where it has the words of this page. It can be built anew.
void CBatchPage::ForgetTextDocument() {
    IEntireDocumentData& data = GetDocument().GetEntireDocumentData();
    const auto text = VObj::As<CTextDocumentData>(data.GetTextDocumentData());
    CEntireDocumentDataLock lock(data);
    if (!text->HasTextDocument()) {
        return;
    }
    lock.WaitAndLock({}, [] { return true; });
    const CTextDocumentData::CPageIds& pages = text->GetPageIds();
    if (std::ranges::find(pages, GetUniquePageId()) != pages.end()) {
        text->SetTextDocument(nullptr, {});
        text->Flush();
    }
    lock.Unlock();
}

/// A page that shows another picture than its source needs that no more, unless it is a PDF file, which says more.
bool CBatchPage::KeepsSourceImage() const {
    const VObj::CGuid& source = GetAttributes().sourceImage.id;
    const CBatchSourceImagesCollection& files = GetOwner().GetSourceImages();
    return GetDocument().GetSettings().sourceImageMode == TSourceImageMode::KeepPdfData ||
           (files.Has(source) && files.IsPdfSource(source));
}

/// The record tells of the picture, and of the layout if that is still there.
void CBatchPage::CommitImage(CBatchPageAttributes record, const VObj::CPtr<CImageDocument>& document, EUndo undo,
                             CBufferedPageItems otherItems) {
    VObj::CPtr<CImageDocumentContainer> container(FindImageContainer());
    const VObj::CPtr<CImageDocument> before = container ? container->GetDocument() : nullptr;
    if (!container) {
        container = VObj::Make<CImageDocumentContainer>();
        loadedItems[Type::Image] = container;
    }
    VObj::CRollback returning([&] {
        if (before) {
            container->SetDocument(before);
        } else {
            loadedItems.erase(Type::Image);
        }
    });
    container->SetDocument(document);
    Commit(std::move(record), undo, {.replaced = std::move(otherItems), .edited = {Type::Image}, .returning = {}});
    returning.Commit();
    isImagePlaceholder = false;
    if (FindLive(Type::Layout) != nullptr && !current->flags.Has(TPageFlag::HasLayout)) {
        const CBatchPageObjectsTracer::CSuspension suspension(*tracer);
        ReplaceItem(Type::Layout, nullptr, *current);  // an empty one covers the whole picture
    }
    NotifyChanged({Change::ImageDocument});
}

void CBatchPage::ResetImageDocumentToPlaceholder() {
    VerifyLockHeld();
    if (!FindLoadedImage()) {
        return;
    }
    const auto creator = VObj::CreateObject<Image::IImagesCreator>(u"Image.ImagesCreator");
    const auto image = creator->CreateImage(Image::EColorType::BlackAndWhite, {1, 1}, 300);
    const VObj::CPtr<CImageDocument> standIn = MakeImageDocument(image);
    if (modified.Has(Type::Image)) {
        Save();
    }
    FindImageContainer()->SetDocument(standIn);
    isImagePlaceholder = true;
}

void CBatchPage::RefreshImageFormat() {
    const CPreparedImageInfo image = PrepareImage();
    const CBatchPageImageFormat format = GetImageFormat(*image.imageDocument->GetImageDocument());
    Edit([&](CBatchPageAttributes& record) { record.picture.format = format; });
}

// The storage

void CBatchPage::BeginWithImage(const VObj::CPtr<CImageDocument>& document) {
    Verify(lockCount == 0 && !document->IsEmpty());
    loadedItems[Type::Image] = VObj::Make<CImageDocumentContainer>(document);
    stored.Remove(Type::Image);
    modified.Add(Type::Image);
    UpdatePersisted();
}

/// What the record says of a picture that is lost is kept nowhere else.
void CBatchPage::StoreImage(IBatchPageDataStorage& target) {
    CPageImage image;
    if (const VObj::CPtr<CImageDocument> loaded = FindLoadedImage()) {
        image = {loaded->GetImageDocument(), loaded->GetBaseConverter(), {}};
    } else {
        try {
            image = GetDataStorage().LoadImage();
        } catch (const VObj::CException& exception) {
            if (!IsPictureLost(exception)) {
                throw;
            }
            VObj::Warning(exception);
            return;
        }
    }
    image.description = CPageImageDescription::Of(GetAttributes());
    target.SaveImage(image);
}

void CBatchPage::FollowStoredImage() {
    if (isStoredImageKnown || !stored.Has(Type::Image) || modified.Has(Type::Image)) {
        return;
    }
    isStoredImageKnown = true;
    VObj::COptional<CPageImageDescription> description;
    ReadUnlessDamaged([&] { description = GetDataStorage().LoadImageDescription(); });
    if (description && *description != CPageImageDescription::Of(GetAttributes())) {
        CBatchPageAttributes record = GetAttributes();
        if (!CBatchPageImageModificationsExpert::FitSameLayout(record.picture.history, description->history)) {
            record.ResetResults(true);
        }
        record.flags.Remove(TPageFlag::HasPageStoredData);  // where the page lay in the old picture
        const CErasedAreas erased = FindErased(record.picture.history, description->history);
        description->ApplyTo(record);
        Commit(std::move(record), EUndo::None);
        EraseWords(erased);
    }
}

// Previews

VObj::COptional<CPagePreview> CBatchPage::GetPreview(const VObj::CSize& size, bool cachedOnly) {
    IBatchPageOwner& pages = GetOwner();
    if (pages.HasHeaderError()) {
        return std::nullopt;
    }
    VObj::COptional<CPagePreview> preview = pages.GetPreviews().Get(GetId());
    // One without an image says that none could be made.
    if (!cachedOnly && (!preview || (preview->image && preview->size != size))) {
        InvalidatePreview();
        preview = CreatePreview(size);
        StorePreview(*preview);
    }
    return preview && preview->image ? preview : std::nullopt;
}

/// Without an image when there can't be any.
CPagePreview CBatchPage::CreatePreview(const VObj::CSize& size) {
    const auto creator = VObj::Make<CImagePreviewCreator>();
    CPagePreview preview;
    VObj::WarnAndContinue([&] {
        WithUsersFileName(*this, [&] {
            if (const VObj::CPtr<CImageDocument> loaded = FindLoadedImage()) {
                preview = creator->CreatePreviewOf(*loaded->GetImageDocument(), size);
            } else if (GetAttributes().flags.Has(TPageFlag::HasImage)) {
                preview = creator->CreatePreviewOf(*GetDataStorage().LoadImage().document, size);
            } else if (const CBatchPageSourceImageRef& source = GetAttributes().sourceImage; !source.IsEmpty()) {
                const bool isGray =
                    GetDocument().GetSettings().flags.Has(TDocumentSettingsFlag::DiscardImagesToBlackAndWhite);
                creator->Open(GetSourceImagePath(), source.password, isGray);
                preview = creator->CreatePagePreview(source.pageIndex, size);
            }
        });
    });
    return preview;
}

void CBatchPage::StorePreview(CPagePreview preview) {
    GetOwner().GetPreviews().Put(GetId(), std::move(preview));
}

void CBatchPage::InvalidatePreview() {
    GetOwner().GetPreviews().Remove(GetId());
    NotifyChanged({Change::Preview});
}

}  // namespace Kavari
