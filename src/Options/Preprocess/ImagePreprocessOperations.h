/*
 * Lets hosts read and edit image preparation records through light views. A view holds an
 * accessor, which finds the record in the shared holder or in its own storage, and a compile-time
 * selector for the part of the record it shows. Reads go straight to the current record; writes
 * copy the whole record, edit the selected part and store the copy, all within one announced
 * change. A main view and its resolution and binarization views share one accessor, so detaching
 * it moves them together. Detach must run before the holder goes away, as the accessor keeps only
 * a plain pointer to it.
 */
#pragma once

#include "OptionKernel/OptionsNotify.h"
#include "Options/Preprocess/ImagePreprocessOperationsDataHolder.h"

/// The objects through which hosts see and change the records.
namespace Kavari {

/// Where a view and its parts find their record: among the document's options, or else it is their own.
class CImagePreprocessOperationsDataAccessor final : public virtual VObj::IObject {
public:
    // Starts detached, with an empty record of its own.
    CImagePreprocessOperationsDataAccessor() = default;
    /// The record of one kind of images, which must exist. `Detach` comes before the end of the options.
    CImagePreprocessOperationsDataAccessor(CImagePreprocessOperationsDataHolder& usedHolder, CImageContent usedKind)
        : holder(&usedHolder), kind(usedKind) {}

    // The result refers to the stored record, not to a copy, so it should not be kept across a
    // change or Detach.
    const CImagePreprocessOperationsData& GetData() const { return holder != nullptr ? holder->GetData(kind) : own; }
    void SetData(CImagePreprocessOperationsData data);
    /// Goes on with a copy of the record.
    void Detach();

private:
    // Not owned. Null means that the accessor's own record is in use.
    CImagePreprocessOperationsDataHolder* holder = nullptr;
    // Has a meaning only while a holder is set.
    CImageContent kind;
    // Not kept in step with the holder: it is filled by Detach, or by SetData when there is no
    // holder.
    CImagePreprocessOperationsData own;
};
using CRecordAccessor = VObj::CPtr<CImagePreprocessOperationsDataAccessor>;

/// A view of a record, or of the record inside it that `Part` names.
template <class Interface, auto Part>
class TImagePreprocessView : public COptionsNotify, public Interface, public IDebugOptionObject {
public:
    using CRecord = std::remove_cvref_t<std::invoke_result_t<decltype(Part), CImagePreprocessOperationsData&>>;
    using CAttributes = decltype(CRecord::attributes);

    TImagePreprocessView(COptionsNotify* notifyParent, CRecordAccessor usedAccessor)
        : COptionsNotify(notifyParent), accessor(std::move(usedAccessor)) {}

    // Looked up anew on each call, so a view shows changes made through another view of the same
    // record.
    const CRecord& GetRecord() const { return std::invoke(Part, accessor->GetData()); }

    CAttributes GetAttributes() const override { return GetRecord().attributes; }
    void SetAttributes(CAttributes value) override { Assign<&CRecord::attributes>(value); }
    // Puts an empty record in place of this view's part only. It is announced even if the part was
    // empty before.
    void Clear() override {
        Change([](CRecord& record) { record = {}; });
    }
    bool IsEmpty() const override { return GetRecord().IsEmpty(); }
    bool IsComplete() const override { return GetRecord().IsComplete(); }

    void Serialize(VObj::CArchive& archive) override { SerializeRecord(archive); }
    bool Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output) override {
        // The request works on a copy, because it may only read. A change is announced and stored
        // only if the copy ends up different, and the result tells whether the request was
        // handled, not whether anything changed.
        CRecord changed = GetRecord();
        const bool isHandled = changed.Process(request, depth, output);
        if (!(changed == GetRecord())) {
            Change([&](CRecord& record) { record = changed; });
        }
        return isHandled;
    }

protected:
    // The pointer is fixed for the life of the view; attaching and detaching happen inside the
    // object it points to.
    const CRecordAccessor accessor;

    /// Announces the change, whatever comes of it.
    template <class Function>
    void Change(Function&& change) {
        // The sender comes before the copy is taken. If a listener changes the record when the
        // change is announced, the copy already includes that; taken earlier, it would overwrite
        // the listener's change.
        const COptionsNotifySender sender(*this);
        // The whole record is copied even if the view shows one part, as the accessor stores whole
        // records. Setting the binarization threshold edits that part of the copy and leaves the
        // rest as it was. If the function throws, nothing is stored.
        CImagePreprocessOperationsData data = accessor->GetData();
        change(std::invoke(Part, data));
        accessor->SetData(std::move(data));
    }
    template <auto Member, class T>
    void Assign(const T& value) {
        // Setting an equal value ends here, without an announcement or a copy of the record.
        if (!(GetRecord().*Member == value)) {
            Change([&](CRecord& record) { record.*Member = value; });
        }
    }
    template <class Archive>
    void SerializeRecord(Archive& archive) {
        if (archive.IsStoring()) {
            // The record has one Serialize for both directions, so it can't be const. Storing uses
            // the record in place and announces nothing.
            const_cast<CRecord&>(GetRecord()).Serialize(archive);
        } else {
            // Loading reads into the copy that Change makes, so a load that throws leaves the
            // stored record as it was.
            Change([&](CRecord& record) { record.Serialize(archive); });
        }
    }
};

/// Defines the getter and the setter of a field.
#define KAVARI_RECORD_OPTION(Name, member)                                           \
    Kavari::TOptionValue<decltype(CRecord::member)> Get##Name() const override {     \
        return GetRecord().member;                                                   \
    }                                                                                \
    void Set##Name(Kavari::TOptionValue<decltype(CRecord::member)> value) override { \
        Assign<&CRecord::member>(value);                                             \
    }

// Shows only the resolution part of the record: clearing it or asking whether it is empty does not
// concern the other operations.
class CImageCorrectResolutionOptions final
    : public TImagePreprocessView<IImageCorrectResolutionOptions, &CImagePreprocessOperationsData::resolution> {
public:
    using TImagePreprocessView::TImagePreprocessView;

    // This is the page size inside the resolution part, a different field from the one of the same
    // name in the whole record.
    KAVARI_RECORD_OPTION(PageSizeInMm, pageSizeInMm)
    KAVARI_RECORD_OPTION(TrustedResolutions, trusted)
};

// Shows only the binarization part. A change to it still stores the whole record and is reported
// through the main view that owns this object.
class CImageBinarizationOptions final
    : public TImagePreprocessView<IImageBinarizationOptions, &CImagePreprocessOperationsData::binarization> {
public:
    using TImagePreprocessView::TImagePreprocessView;

    KAVARI_RECORD_OPTION(BinarizationThreshold, threshold)
};

/// "Kavari.ImageOrientationDetectionOptions"
class CImageOrientationDetectionOptions final : public COptionsNotify, public IImageOrientationDetectionOptions {
public:
    // The parent is accepted as for other options, but it hears nothing from here, since no setter
    // changes anything.
    explicit CImageOrientationDetectionOptions(COptionsNotify* notifyParent = nullptr) : COptionsNotify(notifyParent) {}

    // This object keeps no values: getters return unspecified ones and setters ignore what they
    // are given. That is why it is at once empty and not complete.
    COptionalEnumSet<TImageOrientationDetectionOptions> GetAttributes() const override { return {}; }
    void SetAttributes(COptionalEnumSet<TImageOrientationDetectionOptions>) override {}
    VObj::COptional<int32_t> GetOptionalValue() const override { return {}; }
    void SetOptionalValue(VObj::COptional<int32_t>) override {}
    void Clear() override {}
    bool IsEmpty() const override { return true; }
    bool IsComplete() const override { return false; }

    // Takes no space in an archive, so writing anything here would change the stored layout around
    // it.
    void Serialize(VObj::CArchive&) override {}
};

// Views the whole record, as the identity selector returns it unchanged. It owns the views of the
// parts and gives them its accessor, and each of its setters writes through the same Change as
// theirs. Reset is the same as Clear, so it leaves an empty record rather than the one that
// IsDefault looks for.
class CImagePreprocessOperations final : public TImagePreprocessView<IImagePreprocessOperations, std::identity{}>,
                                         public ISerializable {
public:
    CImagePreprocessOperations(COptionsNotify* notifyParent, const CRecordAccessor& usedAccessor);

    void Detach() { accessor->Detach(); }

    IImageCorrectResolutionOptions* GetResolutionOptions() const override { return resolution.Get(); }
    IImageBinarizationOptions* GetBinarizationOptions() const override { return binarization.Get(); }
    IImageOrientationDetectionOptions* GetOrientationDetectionOptions() const override { return orientation.Get(); }

    KAVARI_RECORD_OPTION(SkewSearchMode, skewMode)
    KAVARI_RECORD_OPTION(BackgroundFillingColor, backgroundColor)
    VObj::COptional<int32_t> GetBrightness() const override { return GetRecord().brightness; }
    VObj::COptional<int32_t> GetContrast() const override { return GetRecord().contrast; }
    void SetBrightnessAndContrast(VObj::COptional<int32_t> brightness, VObj::COptional<int32_t> contrast) override;
    KAVARI_RECORD_OPTION(RemoveColorMarksColors, removeColorMarks)
    VObj::COptional<int32_t> GetGarbageSize() const override { return GetRecord().garbageSize; }
    void SetGarbageSize(VObj::COptional<int32_t> size) override;
    KAVARI_RECORD_OPTION(PageSizeInMm, pageSizeInMm)
    VObj::COptional<int32_t> GetXResolution() const override { return GetRecord().xResolution; }
    VObj::COptional<int32_t> GetYResolution() const override { return GetRecord().yResolution; }
    void SetResolution(VObj::COptional<int32_t> x, VObj::COptional<int32_t> y) override;
    VObj::COptional<int32_t> GetResolution() const override;
    KAVARI_RECORD_OPTION(RotationType, rotationType)
    KAVARI_RECORD_OPTION(MirrorImageType, mirrorType)
    KAVARI_RECORD_OPTION(StraightenLinesMode, straightenLinesMode)
    const VObj::CPtr<const Image::IImagePreprocessorParams>& GetPreprocessParams() const override;
    void SetPreprocessParams(const VObj::CPtr<const Image::IImagePreprocessorParams>& params) override;

    void Reset() override { Clear(); }
    void DisableAllOperations() override;
    bool IsEqual(const IImagePreprocessOperations& other) const override;
    void CopyTo(IImagePreprocessOperations& target) const override;

    using TImagePreprocessView::Serialize;
    void Serialize(CArchiveNode& node) override { SerializeRecord(node); }
    /// Whether nothing is specified but that the orientation is taken from the image's own data.
    bool IsDefault() const override;

private:
    const VObj::CPtr<CImageCorrectResolutionOptions> resolution;
    const VObj::CPtr<CImageBinarizationOptions> binarization;
    const VObj::CPtr<CImageOrientationDetectionOptions> orientation;
};

/// The operations as an object of this library; any other is an internal error.
const CImagePreprocessOperations& OwnOperations(const IImagePreprocessOperations& operations);

/// "Kavari.ImagePreprocessOperationsCreator"
class CImagePreprocessOperationsCreator final : public IImagePreprocessOperationsCreator {
public:
    // Each call makes a separate, detached object, so changing one does not affect another or the
    // document's options.
    VObj::CPtr<IImagePreprocessOperations> Create(CImageContent content) override;
};

}  // namespace Kavari
