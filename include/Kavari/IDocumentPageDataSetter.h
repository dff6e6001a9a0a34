#pragma once

#include <Kavari/IDocumentPageEvents.h>
#include <Kavari/IProcessingCallback.h>
#include <Kavari/Quadrangle.h>

#include <VObj/Base/Rational.h>

/// How the readers of older programs' documents fill pages: each page object has both interfaces. The page must be
/// held.
namespace TextLayout {
class IPageStructure;
class ITextStorage;
class ITextVariantsStorage;
}  // namespace TextLayout

namespace Kavari {

class ILayout;
class IPropertySet;

/// What was found on a page. Null for what there is not; the objects are copied.
struct COldPageData {
    const ILayout* layout = nullptr;
    const TextLayout::ITextStorage* texts = nullptr;
    const TextLayout::ITextVariantsStorage* textVariants = nullptr;
    const IPropertySet* layoutProperties = nullptr;
    const TextLayout::IPageStructure* structure = nullptr;
    const IPropertySet* synthesisData = nullptr;
};

/// What was done to a page's picture, by the old numbers.
struct COldImageModifications {
    struct CEntry {
        int32_t kind = 0;
        /// Of its parameters, in the list of its kind; -1 without any.
        int32_t index = -1;
        bool isActive = false;
    };
    struct COrientation {
        /// 0 none, 1 clockwise, 2 counter-clockwise, 3 upside down.
        int32_t rotation = 0;
        /// Whether it corrected the page's orientation. Otherwise the user turned the page.
        bool isCorrection = false;
    };
    struct CDeskew {
        VObj::rational angle;
        uint32_t modes = 0;
    };
    struct CCrop {
        CQuadrangle corners;
        bool isManual = false;
    };
    struct CSplit {
        VObj::CRect rect;
        int32_t type = 0;
    };
    struct CBrightnessContrast {
        int32_t brightness = 0;
        int32_t contrast = 0;
    };
    struct CLevels {
        int32_t inputBlack = 0;
        int32_t inputWhite = 0;
        double medium = 0;
        int32_t outputBlack = 0;
        int32_t outputWhite = 0;
    };

    /// In the order of the history.
    VObj::CArray<CEntry> entries;
    VObj::CArray<COrientation> orientations;
    VObj::CArray<CDeskew> deskews;
    VObj::CArray<CQuadrangle> perspectives;
    VObj::CArray<int32_t> resolutions;
    VObj::CArray<CCrop> crops;
    VObj::CArray<CSplit> splits;
    VObj::CArray<CBrightnessContrast> brightnessContrasts;
    VObj::CArray<CLevels> levels;
};

struct COldPageEvent {
    VObj::CUnicodeString userName;
    VObj::CUnicodeString workstationName;
    VObj::CUnicodeString sessionId;
    VObj::CTime time;
};

struct COldPageWarning {
    int32_t type = 0;
    VObj::CUnicodeString text;
};

struct COldPageAttributes {
    VObj::CArray<CErrorText> errors;
    VObj::CArray<COldPageWarning> warnings;
    TPageCreationKind creationKind = TPageCreationKind::Unknown;
    VObj::CUnicodeString sourceFilePath;
    int32_t sourceFileIndex = -1;
    CSourceImageParams sourceImageParams;
    bool hasTextLayer = false;
    COldPageEvent creation;
    VObj::CUnicodeString label;
    VObj::CSize imageSize;
    int32_t resolution = -1;
    int32_t colorType = 2;
    COldImageModifications imageModifications;
    COldPageEvent imageChange;
    COldPageEvent edit;
    COldPageEvent recognition;
    COldPageEvent exporting;
    COldPageEvent layoutChange;
    COldPageEvent mark;
    COldPageEvent synthesis;
    VObj::CGuid guid;
    int32_t charCount = 0;
    int32_t suspiciousCharCount = 0;
    int32_t documentDataVersion = 0;
};

}  // namespace Kavari

namespace ZAZariruz {

class IDocumentPageDataSetter {
public:
    virtual ~IDocumentPageDataSetter() = default;

    virtual void SetPageAttributes(const Kavari::COldPageAttributes& attributes) = 0;
    virtual void SetPageData(const Kavari::COldPageData& data) = 0;
};

}  // namespace ZAZariruz

namespace DAVovuvo {

class IDocumentPageDataSetter {
public:
    virtual ~IDocumentPageDataSetter() = default;

    virtual void SetPageData(const Kavari::COldPageData& data) = 0;
    /// What the PDF file that the page comes from says of its text. Does nothing for a page from any other file.
    virtual void SetAuxData(VObj::CUnicodeStringView pdfPath, VObj::CUnicodeStringView password, int32_t pageIndex,
                            const VObj::CGuid& auxDataId) = 0;
    virtual void SetSourceFile(VObj::CUnicodeStringView path, int32_t index) = 0;
    /// The page was recognised, with that way of finding fonts.
    virtual void SetRecognized(Kavari::TFontDetectionMode fontDetectionMode) = 0;
};

}  // namespace DAVovuvo
