#pragma once

#include <Kavari/ErrorText.h>
#include <Kavari/IDocumentPageEvents.h>
#include <Kavari/IDocumentPageImageInfo.h>
#include <Kavari/IDocumentPageWarnings.h>

/// What the parts of a portable document hold (IPortableDocumentManager.h). Each object belongs to one thread at a time.
namespace AuxInfo {
class IDocumentAuxData;
class IPageAuxData;
}  // namespace AuxInfo
namespace ImageDocument {
class IImageDocument;
}
namespace Text {
class ITextDocument;
}
namespace TextLayout {
class IDocumentGlobalData;
class IPageStructure;
class ITextStorage;
class ITextVariantsStorage;
}  // namespace TextLayout

namespace Kavari {

class IDocumentOptions;
class ILayout;
class IPageObjects;
class IPropertySet;

/// How the picture of a page is kept: as the files of a folder or as one stream. All folders are the same today.
VOBJ_ENUM(TPortableImageMode, 7, Folder, None, Folder1, Folder2, Folder3, Folder4, Stream);

/// "Kavari.PortablePageAttributes": what the page's record says. The answers are copies.
class IPortablePageAttributes : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IRecognizePageEvent> GetRecognizeEvent() const = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetLayoutChangeEvent() const = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetMarkEvent() const = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetExportEvent() const = 0;
    virtual VObj::CPtr<ICreatePageEvent> GetCreateEvent() const = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetSynthesisEvent() const = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetImageChangeEvent() const = 0;
    virtual VObj::CPtr<IDocumentPageEvent> GetEditEvent() const = 0;
    virtual VObj::CArray<CErrorText> GetErrors() const = 0;
    /// To be read only: every change is an internal error.
    virtual VObj::CPtr<IDocumentPageWarnings> GetWarnings() const = 0;
    virtual VObj::CUnicodeString GetLabel() const = 0;
    virtual int32_t GetCharCount() const = 0;
    virtual int32_t GetSuspiciousCharCount() const = 0;
    virtual VObj::CPtr<IDocumentPageImageInfo> GetImageInfo() const = 0;
};

/// "Kavari.PortableImageDocument": the picture.
class IPortableImageDocument : public virtual VObj::IObject {
public:
    /// Null for none.
    virtual VObj::CPtr<ImageDocument::IImageDocument> GetImageDocument() const = 0;
    /// Null leaves the picture and changes the mode alone.
    virtual void SetImageDocument(VObj::CPtr<ImageDocument::IImageDocument> document, TPortableImageMode mode) = 0;
};

/// "Kavari.PortableSourceImage": the whole file that pages were made from.
class IPortableSourceImage : public virtual VObj::IObject {
public:
    /// The page as it lies in the file. An object without a file is an internal error.
    virtual VObj::CPtr<ImageDocument::IImageDocument> ExtractToTempFile(const IDocumentOptions& options) = 0;
    /// False for a file of 2 GiB or more, which changes nothing. The page index is that in the file.
    virtual bool LoadFromFile(VObj::CUnicodeStringView path, int32_t pageIndex, int32_t textLayerType,
                              TPageCreationKind creationKind, VObj::CUnicodeStringView password) = 0;
};

/// "Kavari.PortablePageAuxData": what the page's PDF file says of it.
class IPortablePageAuxData : public virtual VObj::IObject {
public:
    /// Null for none.
    virtual VObj::CPtr<AuxInfo::IPageAuxData> GetPageAuxData() = 0;
    /// In the file; -1 for none.
    virtual int32_t GetAuxDataPageIndex() const = 0;
    virtual void SetPageAuxData(VObj::CPtr<AuxInfo::IPageAuxData> auxData, int32_t pageIndex) = 0;
};

/// "Kavari.PortablePropertySet": what the host keeps with the page. Never null.
class IPortablePropertySet : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<IPropertySet> GetPropertySet() const = 0;
    /// Takes a copy.
    virtual void SetPropertySet(const IPropertySet& properties) = 0;
};

/// "Kavari.PortablePageOcrData": all that analysis and recognition found. Null for what the page has not; later calls
/// answer the same object.
class IPortablePageOcrData : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<ILayout> GetLayout() = 0;
    virtual VObj::CPtr<IPropertySet> GetLayoutProperties() = 0;
    virtual VObj::CPtr<TextLayout::ITextStorage> GetTextStorage() = 0;
    virtual VObj::CPtr<TextLayout::ITextVariantsStorage> GetTextVariantsStorage() = 0;
    virtual VObj::CPtr<TextLayout::IPageStructure> GetPageStructure() = 0;
    virtual VObj::CPtr<IPropertySet> GetSynthesisData() = 0;
    virtual VObj::CPtr<IPageObjects> GetPageObjects() = 0;
    /// "Kavari.DocumentPageStoredData"
    virtual VObj::CPtr<VObj::IObject> GetStoredData() = 0;
};

/// "Kavari.PortableDocumentOcrData": what the texts of all pages share. Never null: empty objects where there is none.
class IPortableDocumentOcrData : public virtual VObj::IObject {
public:
    virtual VObj::CPtr<TextLayout::IDocumentGlobalData> GetDocumentGlobalData() = 0;
    virtual VObj::CPtr<Text::ITextDocument> GetTextDocument() = 0;
    /// Null changes nothing.
    virtual void SetDocumentGlobalData(VObj::CPtr<TextLayout::IDocumentGlobalData> data) = 0;
};

/// "Kavari.PortableDocumentAuxData": what a PDF file says that several pages come from.
class IPortableDocumentAuxData : public virtual VObj::IObject {
public:
    /// Null for none.
    virtual VObj::CPtr<AuxInfo::IDocumentAuxData> GetDocumentAuxData() = 0;
    virtual void SetDocumentAuxData(VObj::CPtr<AuxInfo::IDocumentAuxData> data) = 0;
};

}  // namespace Kavari
