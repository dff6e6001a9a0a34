/*
 * Carries out the changes that hosts make through the views of image preparation records. A setter
 * compares with the current record and, if something differs, edits a copy inside Change, which
 * hands it to the accessor. The accessor passes it to the shared holder or keeps it as its own,
 * depending on whether it is attached.
 */
#include "Options/Preprocess/ImagePreprocessOperations.h"

namespace Kavari {

void CImagePreprocessOperationsDataAccessor::SetData(CImagePreprocessOperationsData data) {
    if (holder != nullptr) {
        // The record is set for this one kind only, even if other kinds shared it until now.
        holder->SetData(CImageContents({kind.form}, {kind.type}), std::move(data));
    } else {
        own = std::move(data);
    }
}

void CImagePreprocessOperationsDataAccessor::Detach() {
    // The copy has to come first, since GetData reads through the holder for as long as it is set.
    own = GetData();
    holder = nullptr;
}

// The resolution and binarization views share this object's accessor, so they see the same record
// and are detached along with it. They also report to this object, while the orientation options
// report straight to its parent.
CImagePreprocessOperations::CImagePreprocessOperations(COptionsNotify* notifyParent,
                                                       const CRecordAccessor& usedAccessor)
    : TImagePreprocessView(notifyParent, usedAccessor),
      resolution(VObj::Make<CImageCorrectResolutionOptions>(this, usedAccessor)),
      binarization(VObj::Make<CImageBinarizationOptions>(this, usedAccessor)),
      orientation(VObj::Make<CImageOrientationDetectionOptions>(notifyParent)) {}

void CImagePreprocessOperations::SetBrightnessAndContrast(VObj::COptional<int32_t> brightness,
                                                          VObj::COptional<int32_t> contrast) {
    // Both values go into one change, so listeners hear of it once and never see only one of them
    // updated.
    if (brightness != GetBrightness() || contrast != GetContrast()) {
        Change([&](CRecord& record) {
            record.brightness = brightness;
            record.contrast = contrast;
        });
    }
}

void CImagePreprocessOperations::SetGarbageSize(VObj::COptional<int32_t> size) {
    CRecord().SetGarbageSize(size);  // refuses it before anybody hears of a change
    Assign<&CRecord::garbageSize>(size);
}

void CImagePreprocessOperations::SetResolution(VObj::COptional<int32_t> x, VObj::COptional<int32_t> y) {
    if (x != GetXResolution() || y != GetYResolution()) {
        Change([&](CRecord& record) {
            record.xResolution = x;
            record.yResolution = y;
        });
    }
}

VObj::COptional<int32_t> CImagePreprocessOperations::GetResolution() const {
    // One number can stand for both axes only if they agree: 300 by 300 gives 300, while 300 by
    // 200 fails the check.
    VObj::Verify(GetXResolution() == GetYResolution());
    return GetXResolution();
}

const VObj::CPtr<const Image::IImagePreprocessorParams>& CImagePreprocessOperations::GetPreprocessParams() const {
    return GetRecord().preprocessParams.object;
}

void CImagePreprocessOperations::SetPreprocessParams(const VObj::CPtr<const Image::IImagePreprocessorParams>& params) {
    if (params != GetPreprocessParams()) {
        // The pointer is copied before the change begins, because the parameter may refer to the
        // one in the record, which a listener could replace.
        Change([changed = params](CRecord& record) { record.preprocessParams.object = changed; });
    }
}

void CImagePreprocessOperations::DisableAllOperations() {
    // Only the attributes are replaced; other fields keep their values. There is no comparison, so
    // the change is announced even if nothing differs.
    Change([](CRecord& record) { record.attributes = {{}, VObj::CEnumSet<TImagePreprocessOperations>::All()}; });
}

bool CImagePreprocessOperations::IsEqual(const IImagePreprocessOperations& other) const {
    return GetRecord() == OwnOperations(other).GetRecord();
}

void CImagePreprocessOperations::CopyTo(IImagePreprocessOperations& target) const {
    // The record is copied into the function before Change starts, so the target may safely be a
    // view of the same record.
    const_cast<CImagePreprocessOperations&>(OwnOperations(target)).Change([copy = GetRecord()](CRecord& record) {
        record = copy;
    });
}

bool CImagePreprocessOperations::IsDefault() const {
    CRecord record;
    record.attributes.Specify(TImagePreprocessOperations::CorrectOrientationByExif, true);
    return GetRecord() == record;
}

const CImagePreprocessOperations& OwnOperations(const IImagePreprocessOperations& operations) {
    const auto* const own = dynamic_cast<const CImagePreprocessOperations*>(&operations);
    VObj::Verify(own != nullptr);
    return *own;
}

VObj::CPtr<IImagePreprocessOperations> CImagePreprocessOperationsCreator::Create(CImageContent) {
    // Without a holder or a parent, the new object keeps its own record and reports to nobody. The
    // kind of image makes no difference to it.
    return VObj::Make<CImagePreprocessOperations>(nullptr, VObj::Make<CImagePreprocessOperationsDataAccessor>());
}

}  // namespace Kavari
