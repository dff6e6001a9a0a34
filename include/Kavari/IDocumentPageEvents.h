#pragma once

#include <Kavari/OptionEnums.h>

#include <VObj/Base/Object.h>
#include <VObj/Base/Values.h>

/// What pages tell of those who worked on them. The objects are views: they answer what the page holds
/// when they are asked, and keep the page alive.
namespace Kavari {

/// Empty texts and no time stand for something that has not happened.
class IDocumentPageEvent : public virtual VObj::IObject {
public:
    virtual VObj::CUnicodeString GetUserName() const = 0;
    virtual VObj::CUnicodeString GetWorkstationName() const = 0;
    /// Which opening of the document it was.
    virtual VObj::CUnicodeString GetSessionId() const = 0;
    virtual VObj::CTime GetTime() const = 0;
};

class IRecognizePageEvent : public IDocumentPageEvent {
public:
    /// Since the document was opened here.
    virtual int32_t GetRecognitionCount() const = 0;
    virtual TFontDetectionMode GetFontDetectionMode() const = 0;
};

VOBJ_ENUM(TPageCreationKind, 8, Unknown, File, NamedFile, Bitmap, BitmapHandle, SinglePageTiff, ImageDocument,
          ConvertedSvg);

/// What the host said of the source image when it added the page.
struct CSourceImageParams {
    VObj::COptional<TImageContentType> type;
    VObj::COptional<TImageContentForm> form;

    friend bool operator==(const CSourceImageParams&, const CSourceImageParams&) = default;
};

class ICreatePageEvent : public IDocumentPageEvent {
public:
    virtual TPageCreationKind GetCreationKind() const = 0;
    virtual VObj::CUnicodeString GetSourceFilePath() const = 0;
    /// The page within that file; -1 when it is not known.
    virtual int32_t GetSourceFileIndex() const = 0;
    virtual CSourceImageParams GetSourceImageParams() const = 0;
    /// How the page's image is saved; nothing unless its creator chose it.
    virtual VObj::COptional<int32_t> GetStorageMode() const = 0;
    /// 0 for a page that does not come from a PDF file, 4 while it is not known, otherwise what was found.
    virtual int32_t GetTextLayerType() const = 0;
};

}  // namespace Kavari
