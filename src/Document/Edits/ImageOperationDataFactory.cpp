/*
 * Makes the empty parameter record that belongs to an operation code and moves such records
 * through an archive. Create checks the code, folds one code into another and lets MakeRecordOf
 * pick the record type. SerializeImageOperationData uses Create on loading to get an object to
 * read into, so the operation has to be known before its record is read.
 */
#include "Document/Edits/ImageOperationDataFactory.h"

namespace Kavari {

namespace {

// The fold compares every type's Operation constant with the code. A match fills the record;
// without one it stays null.
template <class... Records>
std::unique_ptr<IImageOperationData> MakeRecordOf(TImageOperation operation) {
    std::unique_ptr<IImageOperationData> record;
    ((Records::Operation == operation ? void(record = std::make_unique<Records>()) : void()), ...);
    return record;
}

}  // namespace

std::unique_ptr<IImageOperationData> CImageOperationDataFactory::Create(TImageOperation operation) {
    // As an unsigned number a negative code becomes a huge one, so a single comparison covers both
    // ends of the range.
    VObj::Verify(static_cast<uint32_t>(operation) < VObj::EnumInfo<TImageOperation>::Count);
    if (operation == TImageOperation::CorrectResolutionAutomatically) {
        operation = TImageOperation::CorrectResolution;
    }
    return MakeRecordOf<
        CRotateImageOperationData, CSplitImageOperationData, CCropImageOperationData, CResolutionImageOperationData,
        CPerspectiveImageOperationData, CBrightnessContrastImageOperationData, CAdjustLevelsImageOperationData,
        CEraseImageOperationData, CReduceIsoNoiseImageOperationData, CDespeckleImageOperationData,
        CMotionBlurImageOperationData, CDeskewImageOperationData, CRemoveNoiseImageOperationData,
        CBinarizeWithDitheringImageOperationData, CEqualizeBrightnessImageOperationData, CSmoothImageImageOperationData,
        CRemoveColorObjectsImageOperationData, CRemoveColorMarksImageOperationData, CModifyRegionsImageOperationData,
        CTemplateFilterFixedFormsOperationData, CVariableFilterFixedFormsOperationData, CPreprocessImageOperationData>(
        operation);
}

void SerializeImageOperationData(VObj::CArchive& archive, TImageOperation operation,
                                 std::unique_ptr<IImageOperationData>& data) {
    bool isPresent = data != nullptr;
    archive.Serialize(isPresent);
    if (archive.IsLoading()) {
        data = isPresent ? CImageOperationDataFactory::Create(operation) : nullptr;
        // Fails when the flag says 1 but the operation has no record, since Create then gives null
        // and Serialize below needs an object.
        archive.Check(isPresent == (data != nullptr));
    }
    if (isPresent) {
        data->Serialize(archive);
    }
}

}  // namespace Kavari
