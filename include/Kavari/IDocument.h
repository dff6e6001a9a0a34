#pragma once

#include <Kavari/GuidBasedIdentifier.h>
#include <Kavari/IDocumentPages.h>
#include <Kavari/IPageProcessingListener.h>

namespace Kavari {

class IDocumentCharRecognizer;
class IDocumentExporter;
class IDocumentOptions;
class IDocumentProcessesAdjuster;
class IDocumentProcessor;
class IEntireDocumentData;
class IPdfAttachments;
class IRecognizerSessionHolder;
enum class TOptionsFileFormat : int32_t;

/// How a document is used. Hosts know the numbers.
///
///     NoUserInteraction              nobody answers questions; `RetryWhenBusy` does it
///     RetryWhenBusy                  to go on trying while others hold the whole document; held pages raise at once
///     SingleUser                     nobody else ever opens the folder: no lock files are made
///     DiscardImagesToBlackAndWhite   page images are made black and white
///     UseFirstStorageMode            pages are stored in mode 1 unless their creator chose another
///     KeepNewPagesLocked             a new page stays locked for its creator
///     Reserved                       kept for hosts of older versions, without effect
VOBJ_ENUM(TDocumentSettingsFlag, 7, NoUserInteraction, RetryWhenBusy, SingleUser, DiscardImagesToBlackAndWhite,
          UseFirstStorageMode, KeepNewPagesLocked, Reserved);

/// What becomes of the files that pages are made from.
///
///     CopyAll               all are copied into the document
///     ReferToAll            the document only says where they are
///     CopyWhenImageIsUsed   the same until the page's image is first loaded
///     CopyPdfOnly           PDF files are copied, all others are referred to
///     KeepPdfData           referred to; a page keeps its link to the PDF file when its image changes
VOBJ_ENUM(TSourceImageMode, 5, CopyAll, ReferToAll, CopyWhenImageIsUsed, CopyPdfOnly, KeepPdfData);

struct CDocumentSettings {
    VObj::CEnumSet<TDocumentSettingsFlag> flags;
    TSourceImageMode sourceImageMode = TSourceImageMode::CopyPdfOnly;
    TOptionsFileFormat optionsFileFormat{2};
    /// How the images of new pages are saved.
    int32_t pageStorageMode = 2;
    /// For hosts of older versions; has no effect.
    int32_t reserved = 2;

    friend bool operator==(const CDocumentSettings&, const CDocumentSettings&) = default;
};

/// Where a document is kept while it is open. In memory it is nobody else's, and gone when it is closed;
/// once on disk it stays there. `Automatic` keeps up to 30 pages in memory.
VOBJ_ENUM(TFlushingPolicy, 3, Automatic, OnDisk, InMemory);

/// "Kavari.Document": a document in a folder of its own, which many processes may open at once.
///
/// Each change is made under the document's lock and shows to the others when that is given back; the pages
/// have locks of their own (IDocumentPage.h). What was changed and unlocked survives the end of the process; after
/// `Close` it survives the loss of power. Operations that need an open document are internal errors on a closed
/// one. The parts that the getters give out belong to the document and end with it. One thread at a time uses a
/// document.
class IDocument : public virtual VObj::IObject {
public:
    /// Makes an empty document in the folder, which may exist. A document that is there already is replaced;
    /// other files are left alone.
    virtual void Create(VObj::CUnicodeStringView folder) = 0;
    /// Opens the document in the folder. One that is damaged is repaired, with a warning, as far as its pages
    /// can be read. Without any trace of a document, and while its files are busy, it fails and changes nothing.
    /// The folder must be writable, also for those who only read: of one that isn't, as on a CD, open a copy.
    virtual void Open(VObj::CUnicodeStringView folder) = 0;
    /// Copies the document, or some of its pages without their texts, to a folder that is new or empty. The copy
    /// is closed unless the caller wants it. Whatever was made is removed when the copy is cancelled or fails. A
    /// document in memory can only be copied into one that the caller keeps. The user properties stay behind, and so
    /// do files that the document only refers to, unless its settings say `CopyAll`. The PDF files that the pages come
    /// from go along whole, and still show what was painted over; portable documents can do without them.
    virtual CPageSetResult SaveCopyAs(VObj::CUnicodeStringView folder, IProcessingCallback* callback,
                                      IPageProcessingListener* listener, VObj::CPtr<IDocument>* copy) = 0;
    virtual CPageSetResult SavePagesAs(VObj::CUnicodeStringView folder, const CDocumentPagesArray& pages,
                                       IProcessingCallback* callback, IPageProcessingListener* listener,
                                       VObj::CPtr<IDocument>* copy) = 0;
    /// Stores the options and what pages still owe. The document stays open when that fails, and while a page is
    /// locked here.
    virtual void Close() = 0;
    /// Closes the document and deletes its folder. Nobody else may have it open, and its operations must be stopped.
    virtual void Delete() = 0;
    /// Takes over what others have changed, and tells them of this side's changes. False when somebody holds the
    /// document at the moment.
    virtual bool Synchronize() = 0;
    /// Stores the options and the user properties, which `Close` does too.
    virtual void SaveOptions() = 0;

    /// A new one for each document object.
    virtual const CGuidBasedIdentifier& GetIdentifier() const = 0;
    /// Where the document's files are now: its folder, or one in memory.
    virtual VObj::CUnicodeString GetFolder() const = 0;
    /// The folder that it was created or opened in; empty for a closed document.
    virtual VObj::CUnicodeString GetPath() const = 0;
    virtual bool IsOpen() const = 0;
    /// A folder for files that others need not see; it goes with the document.
    virtual VObj::CUnicodeString GetTempFolder() = 0;

    virtual const CDocumentSettings& GetSettings() const = 0;
    /// `SingleUser` can only be changed while the document is closed. Setting `CopyAll` copies at once whatever
    /// was only referred to.
    virtual void SetSettings(const CDocumentSettings& settings) = 0;
    virtual void SetSettingsFlags(VObj::CEnumSet<TDocumentSettingsFlag> flags) = 0;
    virtual TFlushingPolicy GetFlushingPolicy() const = 0;
    /// Moves an open document to disk if need be. One that is on disk stays there.
    virtual void SetFlushingPolicy(TFlushingPolicy policy) = 0;

    virtual IDocumentPages& GetPages() = 0;
    virtual IDocumentOptions& GetOptions() = 0;
    virtual IEntireDocumentData& GetEntireDocumentData() = 0;
    /// What the host keeps with the document.
    virtual IPropertySet& GetUserProperties() = 0;
    const IPropertySet& GetConstUserProperties() { return GetUserProperties(); }
    virtual IDocumentProcessor& GetProcessor() = 0;
    virtual IDocumentCharRecognizer& GetCharRecognizer() = 0;
    virtual IDocumentExporter& GetExporter() = 0;
    virtual IDocumentProcessesAdjuster& GetProcessesAdjuster() = 0;
    virtual IRecognizerSessionHolder& GetRecognizerSessionHolder() = 0;
    virtual void SetRecognizerSessionHolder(IRecognizerSessionHolder& holder) = 0;

    /// The fonts of the PDF files that pages come from.
    virtual VObj::CArray<VObj::CUnicodeString> GetPdfFontNames() const = 0;
    /// Looks into new PDF files first, when the options for preprocessing want that. The callback, which may be null,
    /// hears what is wrong with them.
    virtual IPdfAttachments& GetPdfAttachments(IProcessingCallback* callback) = 0;
    virtual void CopyReferencedSourceImages() = 0;

    /// Whether every page was synthesised and the document-wide data fit them.
    virtual bool IsDocumentSynthesisCurrent() = 0;
};

}  // namespace Kavari
