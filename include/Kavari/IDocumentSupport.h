#pragma once

#include <Kavari/IDocumentAddImagesCallback.h>
#include <Kavari/ILanguageDatabase.h>
#include <Kavari/IPdfAttachments.h>
#include <Kavari/OptionEnums.h>

namespace Export {
class IPdfOutlineExtractor;
}

namespace Kavari {

class IDocument;
class IDocumentOptions;
class INullableOcrOptions;
class IOcrLanguage;
class IOcrOptions;

/// "Kavari.DocumentSupport", one object for the process: what hosts need around documents. Any thread may use it.
class IDocumentSupport : public virtual VObj::IObject {
public:
    /// Deletes all that a document's folder holds. While somebody has the document open it raises and deletes nothing.
    virtual void DeleteFolderContents(VObj::CUnicodeStringView folder) = 0;
    /// Where a page's own files are.
    virtual VObj::CUnicodeString GetPageFolder(const IDocumentPage& page) = 0;
    /// How many others have held pages of the document while it was open here.
    virtual int32_t GetForeignSessionCount(IDocument& document) = 0;

    // Languages for recognition that suit the user of this computer

    /// To begin with; with `several`, all that the user may need. Null when the database has none.
    virtual VObj::CPtr<IOcrLanguage> CreateLanguage(bool several, const ILanguageDatabase& database) = 0;
    /// To choose from, without East Asian languages and Thai...
    virtual VObj::CArray<VObj::CUnicodeString> GetSystemLanguages(const ILanguageDatabase& database) = 0;
    /// ... and with them.
    virtual VObj::CArray<VObj::CUnicodeString> GetSystemLanguagesExtended(const ILanguageDatabase& database) = 0;
    /// Whether all languages of the options can be recognised here.
    virtual bool AreOcrLanguagesAvailable(IDocumentOptions& options) = 0;

    virtual bool IsEastAsianLanguageName(VObj::CUnicodeStringView name) = 0;
    virtual bool IsEastAsianLanguageId(uint16_t id) = 0;
    virtual bool IsThaiLanguageId(uint16_t id) = 0;
    /// The languages of old prints.
    virtual bool IsHistoricLanguageName(VObj::CUnicodeStringView name) = 0;
    virtual bool IsSimpleNonAsianLanguage(const IStdLanguage& language) = 0;

    /// The script that texts are read in with these options; `Unknown` for several.
    virtual TTextGraphicsType GetTextGraphicsTypeForBlock(const INullableOcrOptions& block) = 0;
    virtual TTextGraphicsType GetTextGraphicsTypeForOcrOptions(const IOcrOptions& options) = 0;
    virtual TTextGraphicsType CombineTextGraphicsTypes(const VObj::CArray<TTextGraphicsType>& types) = 0;

    // What an operation on a document has failed with

    virtual bool IsPagesLockedError(const std::exception& exception) = 0;
    virtual bool IsPagesDeletedError(const std::exception& exception) = 0;
    virtual bool IsConvertFromOldVersionError(const std::exception& exception) = 0;
    virtual bool IsBadHeaderError(const std::exception& exception) = 0;
    virtual VObj::CUnicodeString GetPagesDeletedMessage() = 0;

    // Files before they are added. The callback, which may be null, is asked for passwords; what can't be opened is
    // answered with false.

    /// Whether a page of the PDF file has a text that can be used.
    virtual bool DetectPdfPageTypes(VObj::CUnicodeStringView path,
                                    const VObj::CPtr<IDocumentAddImagesCallback>& callback) = 0;
    /// Whether the PDF file is only a wrapper around others.
    virtual bool QueryPdfDocumentFlag(VObj::CUnicodeStringView path,
                                      const VObj::CPtr<IDocumentAddImagesCallback>& callback) = 0;
    /// 0 for what is no image; the callback hears why, with the file named as the host wants it.
    virtual int32_t GetImageFilePageCount(VObj::CUnicodeStringView path, VObj::CUnicodeStringView displayName,
                                          const VObj::CPtr<IDocumentAddImagesCallback>& callback) = 0;
    /// Whether the PDF file needs no password, or the user knows it.
    virtual bool CheckPdfPassword(VObj::CUnicodeStringView path,
                                  const VObj::CPtr<IDocumentAddImagesCallback>& callback) = 0;

    /// The bookmarks of the PDF files that the pages, at least one, come from, and what is attached to those. The pages
    /// must be held while it is used; the attachments are those of their document.
    virtual VObj::CPtr<Export::IPdfOutlineExtractor> CreatePdfOutlineExtractor(const CDocumentPagesArray& pages,
                                                                               IPdfAttachments& attachments) = 0;
};

}  // namespace Kavari
