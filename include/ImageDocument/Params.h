#pragma once

#include <Image/ColorParams.h>
#include <Image/IAlgorithm.h>
#include <ImageDocument/Enums.h>
#include <Kavari/BlockColor.h>
#include <Kavari/OptionalEnumSet.h>
#include <Kavari/Quadrangle.h>
#include <Lorvane/Params.h>

/// What is done to the image of a page before anything else.
namespace ImageDocument {

using CContentForms = VObj::CEnumSet<EContentForm>;
using CContentTypes = VObj::CEnumSet<EContentType>;

/// A setting that may differ from one kind of images to another. Of the rows that fit an image the last one holds.
template <class T>
class TByContent {
public:
    /// An empty set stands for all forms, or for all types.
    void Add(CContentForms forms, CContentTypes types, T value) { rows.push_back({forms, types, std::move(value)}); }

    /// Null when no row fits.
    const T* Find(EContentForm form, EContentType type) const {
        const auto fits = [&](const CRow& row) {
            return (row.forms.IsEmpty() || row.forms.Has(form)) && (row.types.IsEmpty() || row.types.Has(type));
        };
        const auto found = std::find_if(rows.rbegin(), rows.rend(), fits);
        return found != rows.rend() ? &found->value : nullptr;
    }
    bool IsEmpty() const { return rows.empty(); }

    /// The rows: {forms, types, value}.
    void Serialize(VObj::CArchive& archive) { archive.Serialize(rows); }
    friend bool operator==(const TByContent&, const TByContent&) = default;

private:
    struct CRow {
        CContentForms forms;
        CContentTypes types;
        T value;

        void Serialize(VObj::CArchive& archive) { archive.Serialize(forms, types, value); }
        friend bool operator==(const CRow&, const CRow&) = default;
    };
    VObj::CArray<CRow> rows;
};

/// Steps that are in neither set are up to the component.
struct CPreprocessings {
    VObj::CEnumSet<EPreprocessing> enabled;
    VObj::CEnumSet<EPreprocessing> disabled;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(enabled, disabled); }
    friend bool operator==(const CPreprocessings&, const CPreprocessings&) = default;
};

/// How texts are read where a step has to know them.
struct CTextRecognition {
    Recognizer::CRecognizerParams recognizer;
    Lorvane::CTextTypeDetectionParams textTypes;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(recognizer, textTypes); }
    friend bool operator==(const CTextRecognition&, const CTextRecognition&) = default;
};

/// What is not given is up to the component.
struct CResolutionCorrection {
    /// The resolutions that are believed when the image gives them.
    VObj::COptional<VObj::CInterval> trustedResolutions;
    Kavari::COptionalEnumSet<Kavari::TImageCorrectResolutionOptions> methods;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(trustedResolutions, methods); }
    friend bool operator==(const CResolutionCorrection&, const CResolutionCorrection&) = default;
};

/// How the image of an open book, or of several documents side by side, is taken apart.
VOBJ_ENUM(ESplitMode, 4, None, Detect, Unused2, Given);

/// "ImageDocument.SolitaireSplitParams": `Given` takes the regions, `Detect` looks for documents.
struct CSolitaireSplit {
    ESplitMode mode = ESplitMode::None;
    VObj::CArray<Kavari::CQuadrangle> regions;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(mode, regions); }
    friend bool operator==(const CSolitaireSplit&, const CSolitaireSplit&) = default;
};

VOBJ_ENUM(EColorConversion, 3, ToBlackAndWhite, ToGray, None);

/// Pixels to the inch.
struct CResolution {
    int32_t x = 0;
    int32_t y = 0;

    void Serialize(VObj::CArchive& archive) { archive.Serialize(x, y); }
    friend bool operator==(const CResolution&, const CResolution&) = default;
};

/// "ImageDocument.DocumentCreationParams"
struct CDocumentCreationParams {
    /// What the image may be; the component finds out which.
    CContentForms forms{EContentForm::Unknown};
    CContentTypes types{EContentType::Unknown};

    TByContent<CPreprocessings> preprocessings;
    TByContent<CTextRecognition> textRecognition;
    TByContent<Image::CAlgorithm> binarization;
    /// The size of the document in millimetres; nothing where it is not known.
    TByContent<VObj::COptional<VObj::CSize>> documentShape;
    /// How the image is turned and mirrored, whatever is on it.
    TByContent<EPageTurn> turn;
    /// The turn that sets the image upright, as its source says.
    TByContent<EPageTurn> sourceTurn;
    TByContent<CResolutionCorrection> resolutionCorrection;
    TByContent<ESplitMode> bookPagesSplit;
    TByContent<CSolitaireSplit> solitaireSplit;
    TByContent<VObj::CEnumSet<ESkewSearch>> skewSearch;
    TByContent<VObj::CEnumSet<Kavari::TStraightenLinesMode>> straightenLines;
    TByContent<Image::CColorityLayersSplittingParams> colorMarks;
    TByContent<Image::CBrightnessContrastCorrectionParams> brightnessContrast;
    /// The size up to which specks are removed; -1 leaves it to the component.
    TByContent<int32_t> garbageSize;

    // For all images

    /// Replaces what the image says and whatever is found out.
    VObj::COptional<CResolution> resolution;
    VObj::COptional<EColorConversion> colorConversion;
    /// What fills new corners; nothing has the component find it out.
    VObj::COptional<Kavari::CBlockColor> backgroundColor;
    int32_t additionalThreadsCount = 0;
    bool saveMemory = false;

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(forms, types, preprocessings, textRecognition, binarization, documentShape, turn, sourceTurn,
                          resolutionCorrection, bookPagesSplit, solitaireSplit, skewSearch, straightenLines, colorMarks,
                          brightnessContrast, garbageSize, resolution, colorConversion, backgroundColor,
                          additionalThreadsCount, saveMemory);
    }
    friend bool operator==(const CDocumentCreationParams&, const CDocumentCreationParams&) = default;
};
using IDocumentCreationParams = VObj::TParams<CDocumentCreationParams>;

}  // namespace ImageDocument
