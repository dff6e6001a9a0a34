#pragma once

#include <Kavari/IDocumentPageEvents.h>
#include <Kavari/IProcessingCallback.h>
#include <Kavari/PageIds.h>

#include <VObj/Base/EnumSet.h>
#include <VObj/Undo/Undo.h>

namespace AuxInfo {
class IDocumentAuxData;
class IPageAuxData;
}  // namespace AuxInfo
namespace TextLayout {
class IPageStructure;
class ITextStorage;
class ITextVariantsStorage;
}  // namespace TextLayout

namespace Kavari {

class IDocument;
class IDocumentPageImageInfo;
class IDocumentPageWarnings;
class IImageDocumentContainer;
class IImageOperationData;
class ILayout;
class IPageObjects;
class IPropertySet;
enum class TImageOperation : int32_t;

/// What has happened to a page since its listeners were last told. Of what others have done, `Attributes` stands for
/// all that is stored with a page, its texts and blocks too; they never bring `ImageDocument`, `Statistics`, `Text`,
/// `Content` or `DocumentData`, which tell what this opening of the document has changed itself.
VOBJ_ENUM(TDocumentPageChange, 11, New, Attributes, ImageDocument, Preview, Statistics, Number, Messages, Lock, Text,
          Content, DocumentData);
using CPageChanges = VObj::CEnumSet<TDocumentPageChange>;

/// A small image of a page.
struct CPagePreview {
    VObj::CPtr<VObj::IObject> image;
    /// What its maker gave along with it.
    VObj::CPtr<VObj::IObject> companion;
    /// The size that was asked for.
    VObj::CSize size;
};

/// A page of a document.
///
/// Its data are read and changed by whoever holds its lock, which `IDocumentPages::LockAndUnlockPages`
/// gives and takes; without it, operations that need it are internal errors. Changes reach the disk, and
/// other users of the document, with the last release at the latest. What a page says of itself can always
/// be read.
///
/// A deleted page lives on as long as somebody has it, but asking for its document or its number is an
/// internal error. One thread at a time uses the pages of a document.
class IDocumentPage : public Undo::CUndoableImpl {
public:
    virtual IDocument& GetDocument() const = 0;
    virtual bool IsDeleted() const = 0;
    virtual CPageId GetId() const = 0;
    /// The number that users see, from 1 up.
    virtual int32_t GetIndex() const = 0;
    /// Of the group of pages that were made from one source.
    virtual VObj::CGuid GetGuid() const = 0;

    virtual CPageChanges GetChanges() const = 0;
    /// Whether anybody holds the page's lock, or this opening of the document does.
    virtual bool IsLocked() const = 0;
    virtual bool IsLockHeld() const = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetLockInfo() = 0;

    virtual VObj::CPtr<ICreatePageEvent> GetCreateEvent() = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetImageChangeEvent() = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetEditEvent() = 0;
    virtual VObj::CPtr<IRecognizePageEvent> GetRecognizeEvent() = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetLayoutChangeEvent() = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetSynthesisEvent() = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetExportEvent() = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetMarkEvent() = 0;

    virtual VObj::CArray<CErrorText> GetErrors() const = 0;
    /// -1 removes all of them; any other index must be there.
    virtual void RemoveError(int32_t index) = 0;
    virtual VObj::CPtr<IDocumentPageWarnings> GetWarnings() = 0;

    virtual VObj::CUnicodeString GetLabel() const = 0;
    virtual void SetLabel(VObj::CUnicodeStringView label) = 0;
    // As `UpdateStatistics` has last counted them: 0 for a page that was only recognised.

    virtual int32_t GetCharCount() const = 0;
    virtual int32_t GetSuspiciousCharCount() const = 0;
    /// Counts the characters anew. Without the page's lock it does nothing.
    virtual void UpdateStatistics() = 0;

    /// Whether the page has blocks that make it worth keeping (`IKavariOptions::GetSignificantBlocks`).
    virtual bool HasSignificantBlocks() const = 0;
    /// Whether the options of the synthesis have changed since the page's text was made, or it never was.
    virtual bool IsDocumentSynthesisRequired() const = 0;
    /// Nothing until it was looked for.
    virtual VObj::COptional<bool> IsEmptyPage() const = 0;
    /// Whether the page is a photo; nothing while that is not known.
    virtual VObj::COptional<bool> GetImageContentFlag() const = 0;
    virtual int32_t GetTextLayerType() const = 0;
    /// Whether the page's source is a file outside the document.
    virtual bool HasSourceImage() const = 0;
    virtual VObj::CPtr<IDocumentPageImageInfo> GetImageInfo() = 0;

    // The page's data. They are loaded when first asked for, never null, and belong to the page, which lets
    // go of them with its last lock: whoever changes them marks nothing. Layouts and texts refuse edits from then
    // on, since those would be lost.

    virtual VObj::CPtr<ILayout> GetLayout() = 0;
    virtual VObj::CPtr<TextLayout::ITextStorage> GetTextStorage() = 0;
    virtual VObj::CPtr<TextLayout::ITextVariantsStorage> GetTextVariantsStorage() = 0;
    virtual VObj::CPtr<TextLayout::IPageStructure> GetPageStructure() = 0;
    virtual VObj::CPtr<IPageObjects> GetPageObjects() = 0;
    /// What the host keeps with the page.
    virtual VObj::CPtr<IPropertySet> GetShellData() = 0;

    /// Marks what recognition would now do otherwise.
    virtual void UpdateOutOfDateBlocks() = 0;
    /// Brings the text in line with the document's styles; leaves it alone while others use those.
    virtual void ApplyDocumentDataToText() = 0;

    virtual VObj::CPtr<IImageDocumentContainer> GetImageDocument() = 0;
    /// Words that are erased or painted over go from the page's texts, too, and so from all files that are made of them
    /// later. The document's title, its other metadata and the bookmarks of its PDF file stay, but files that name such
    /// a word in them, which the page's PDF file must tell, are made without that. Of a scan nobody knows what stood
    /// there: once it has been painted over in another colour than the paper's, titles and other metadata in files say
    /// only what can be read on their pages. The structured text goes with the first such word, until it is built anew.
    /// Blocks and texts stay only while they lie where they did: a turn takes them, and undo gives them back.
    virtual void ModifyImage(TImageOperation operation, const IImageOperationData* parameters) = 0;
    /// Gives the memory of the loaded image free. The stored one stays.
    virtual void ResetImageDocumentToPlaceholder() = 0;
    virtual Undo::IUndoManager* GetImageUndoManager() = 0;
    /// Nothing when no preview can be made, or, with `cachedOnly`, when there is none yet; that one may be of
    /// any size.
    virtual VObj::COptional<CPagePreview> GetPreview(const VObj::CSize& size, bool cachedOnly) = 0;

    // What the PDF file that the page comes from says of its text.

    virtual bool HasAuxData() const = 0;
    /// -1 without such data.
    virtual int32_t GetAuxDataPageIndex() const = 0;
    virtual VObj::CPtr<AuxInfo::IPageAuxData> GetSourceAuxData() = 0;
    virtual VObj::CPtr<AuxInfo::IDocumentAuxData> GetStorageAuxData() = 0;
};

}  // namespace Kavari
