#pragma once

#include <Image/IImageModification.h>
#include <Image/IRegion.h>
#include <Kavari/BlockColor.h>
#include <Kavari/ImageOperations.h>
#include <Kavari/OptionEnums.h>
#include <Kavari/Quadrangle.h>

#include <VObj/Modules/ClassRegistry.h>

#include <DocumentProcessing/IDocumentSaver.h>

/// What those edits of a page's picture are told that need more than their name.
///
/// Each record begins with its version, 0 where nothing else is said; then come its fields in their order.
namespace Kavari {

/// The parameters of one operation. Whoever has them owns them.
class IImageOperationData {
public:
    virtual ~IImageOperationData() = default;

    virtual void Serialize(VObj::CArchive& archive) = 0;
    /// The operation that the record is made for. Automatic correction of the resolution has the record of the manual
    /// one, so the operation is always kept beside its record.
    virtual TImageOperation GetOperationType() const = 0;

    /// The record itself. One of another kind is an internal error.
    template <class Record>
    const Record& As() const {
        const auto* const record = dynamic_cast<const Record*>(this);
        VObj::Verify(record != nullptr);
        return *record;
    }
};

template <TImageOperation OwnOperation>
class TImageOperationData : public IImageOperationData {
public:
    static constexpr TImageOperation Operation = OwnOperation;

    TImageOperation GetOperationType() const override { return Operation; }

protected:
    template <class... Fields>
    static void SerializeFields(VObj::CArchive& archive, Fields&... fields) {
        archive.SerializeVersion(0);
        archive.Serialize(fields...);
    }
    /// A byte that is 1 when there is an object, then the object.
    template <class Object, class Content>
    static void SerializeIfPresent(VObj::CArchive& archive, VObj::CPtr<Object>& object, Content&& serializeObject) {
        bool isPresent = static_cast<bool>(object);
        archive.Serialize(isPresent);
        if (isPresent) {
            serializeObject();
        } else {
            object = nullptr;
        }
    }
};

using CImageRegions = VObj::CArray<VObj::CPtr<Image::IRegion>>;

struct CRotateImageOperationData final : TImageOperationData<TImageOperation::Rotate> {
    /// In degrees clockwise.
    VObj::rational angle{90};
    /// Fills the corners.
    CBlockColor color = BlackColor;

    /// The angle has a version of its own.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        SerializeFields(archive, angle, color);
    }
};

struct CSplitImageOperationData final : TImageOperationData<TImageOperation::Split> {
    VObj::CArray<VObj::CRect> rects;
    /// Otherwise the page itself keeps the first part, and the others become new pages.
    bool newPagePerRect = true;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, rects, newPagePerRect); }
};

struct CCropImageOperationData final : TImageOperationData<TImageOperation::Crop> {
    /// From the top left corner clockwise.
    CQuadrangle quad;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, quad); }
};

struct CResolutionImageOperationData final : TImageOperationData<TImageOperation::CorrectResolution> {
    /// Where the automatic correction looks. Two equal numbers set the resolution.
    int32_t minResolution = 40;
    int32_t maxResolution = 1200;

    /// Version 1; version 0 has one number for both.
    void Serialize(VObj::CArchive& archive) override {
        const int32_t version = archive.SerializeVersion(1);
        archive.Serialize(minResolution);
        if (version >= 1) {
            archive.Serialize(maxResolution);
        } else {
            maxResolution = minResolution;
        }
    }
};

struct CPerspectiveImageOperationData final : TImageOperationData<TImageOperation::CorrectPerspective> {
    /// From the top left corner clockwise.
    CQuadrangle quad;
    /// The page's edges are looked for, whatever the quadrangle says.
    bool isAutomatic = true;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, quad, isAutomatic); }
};

struct CBrightnessContrastImageOperationData final : TImageOperationData<TImageOperation::CorrectBrightnessContrast> {
    int32_t brightness = 0;
    int32_t contrast = 0;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, brightness, contrast); }
};

struct CAdjustLevelsImageOperationData final : TImageOperationData<TImageOperation::AdjustLevels> {
    int32_t inputBlackPoint = 0;
    int32_t inputWhitePoint = 255;
    double mediumPoint = 0.5;
    int32_t outputBlackPoint = 0;
    int32_t outputWhitePoint = 255;

    /// The levels have a version of their own.
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        SerializeFields(archive, inputBlackPoint, inputWhitePoint, mediumPoint, outputBlackPoint, outputWhitePoint);
    }
};

struct CEraseImageOperationData final : TImageOperationData<TImageOperation::Erase> {
    VObj::CRect rect;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, rect); }
};

struct CReduceIsoNoiseImageOperationData final : TImageOperationData<TImageOperation::ReduceIsoNoise> {
    /// From 15 to 30.
    int32_t radius = 15;
    /// From 3 to 5.
    double threshold = 3;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, radius, threshold); }
};

// A region that is null stands for the whole picture.

struct CDespeckleImageOperationData final : TImageOperationData<TImageOperation::Despeckle> {
    VObj::CPtr<Image::IRegion> region;
    int32_t garbageSize = 0;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, region, garbageSize); }
};

struct CMotionBlurImageOperationData final : TImageOperationData<TImageOperation::RemoveMotionBlur> {
    VObj::CPtr<Image::IRegion> region;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, region); }
};

struct CDeskewImageOperationData final : TImageOperationData<TImageOperation::Deskew> {
    /// All but `ByFFT`.
    VObj::CEnumSet<TSkewSearchMode> searchModes{TSkewSearchMode::ByHorizontalText, TSkewSearchMode::ByVerticalText};

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, searchModes); }
};

struct CRemoveNoiseImageOperationData final : TImageOperationData<TImageOperation::RemoveNoise> {
    TNoiseMode noiseMode = TNoiseMode::Noise1;
    bool hasLargeCharacters = false;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, noiseMode, hasLargeCharacters); }
};

struct CBinarizeWithDitheringImageOperationData final : TImageOperationData<TImageOperation::BinarizeWithDithering> {
    TDitheringMethod ditheringMethod = TDitheringMethod::Bayer;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, ditheringMethod); }
};

struct CEqualizeBrightnessImageOperationData final : TImageOperationData<TImageOperation::EqualizeBrightness> {
    bool hasWhiteBackground = false;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, hasWhiteBackground); }
};

struct CSmoothImageImageOperationData final : TImageOperationData<TImageOperation::SmoothImage> {
    VObj::CPtr<Image::IRegion> region;
    /// Odd, at least 3.
    int32_t areaSize = 3;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, region, areaSize); }
};

struct CRemoveColorObjectsImageOperationData final : TImageOperationData<TImageOperation::RemoveColorObjects> {
    VObj::CPtr<Image::IRegion> region;
    TColorObjectsFilter filter = TColorObjectsFilter::Red;
    TColorObjectsMode mode = TColorObjectsMode::Background;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, region, filter, mode); }
};

struct CRemoveColorMarksImageOperationData final : TImageOperationData<TImageOperation::RemoveColorMarks> {
    VObj::CEnumSet<TImagePreprocessColorName> colorNames;
    /// From 0 to 255.
    VObj::CArray<int32_t> colorHues;
    /// Whether the names count, or the hues.
    bool useColorNames = true;
    CBlockColor backgroundColor = NoColor;

    /// The colour comes before the flag.
    void Serialize(VObj::CArchive& archive) override {
        SerializeFields(archive, colorNames, colorHues, backgroundColor, useColorNames);
    }
};

struct CModifyRegionsImageOperationData final : TImageOperationData<TImageOperation::ModifyRegions> {
    VObj::CPtr<Image::IImageModification> modification;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, modification); }
};

struct CTemplateFilterFixedFormsOperationData final : TImageOperationData<TImageOperation::TemplateFilterFixedForms> {
    CImageRegions firstRegions;
    CImageRegions secondRegions;
    /// May be null.
    VObj::CPtr<ImageDocument::IImageDocument> templateDocument;

    /// Version 1: the first regions, the document, if there is one, the second regions. Version 0 has rectangles in
    /// place of regions.
    void Serialize(VObj::CArchive& archive) override {
        const int32_t version = archive.SerializeVersion(1);
        SerializeRegions(archive, version, firstRegions);
        SerializeIfPresent(archive, templateDocument, [&] {
            const auto saver = VObj::CreateObject<ImageDocument::IDocumentSaver>(u"DocumentProcessing.DocumentSaver");
            if (archive.IsLoading()) {
                templateDocument = saver->Load(archive);
            } else {
                saver->Store(*templateDocument, archive);
            }
        });
        SerializeRegions(archive, version, secondRegions);
    }

private:
    static void SerializeRegions(VObj::CArchive& archive, int32_t version, CImageRegions& regions) {
        if (version >= 1) {
            archive.Serialize(regions);
            archive.Check(std::ranges::find(regions, nullptr) == regions.end());
            return;
        }
        regions.clear();
        for (const VObj::CRect& rect : archive.Load<VObj::CArray<VObj::CRect>>()) {
            regions.push_back(VObj::CreateObject<Image::IRegion>(u"Image.Region"));
            regions.back()->SetRect(rect);
        }
    }
};

struct CVariableFilterFixedFormsOperationData final : TImageOperationData<TImageOperation::VariableFilterFixedForms> {
    VObj::CArray<VObj::CRect> rects;
    /// May be null.
    VObj::CPtr<VObj::IObject> formTemplate;

    /// The rectangles, the template, if there is one.
    void Serialize(VObj::CArchive& archive) override {
        SerializeFields(archive, rects);
        SerializeIfPresent(archive, formTemplate, [&] { archive.Serialize(formTemplate); });
    }
};

struct CPreprocessImageOperationData final : TImageOperationData<TImageOperation::Preprocess> {
    /// The documents on the picture, from the top left corners clockwise; none when they are to be looked for.
    VObj::CArray<CQuadrangle> quads;

    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, quads); }
};

}  // namespace Kavari
