/*
 * Keeps the image preprocessing options, stores them through a table of fields, and gives out a
 * view of the operations for each kind of image. The views are made when first asked for and stay
 * with the options; they work on the shared set of records in `values.operations`. Replacing that
 * set, whether from the table or from `SetOperations`, goes through `SetAllOperations`, which
 * compares the old and new records to decide whom to notify. The correction after loading writes
 * to the set directly.
 */
#include "Options/Preprocess/ImagePreprocessOptions.h"

#include "Library/DefaultOptions.h"
#include "Options/OldVersions/OldVersions.h"

#include <list>

namespace Kavari {

namespace {

// The interface has no access to the whole set of records, so the options must be of this module's
// own class. Anything else is an internal error.
const CImagePreprocessOperationsDataHolder& GetRecords(const IImagePreprocessOptions& options) {
    const auto* const own = dynamic_cast<const CImagePreprocessOptions*>(&options);
    VObj::Verify(own != nullptr);
    return own->GetAllOperations();
}

void SetRecords(IImagePreprocessOptions& options, const CImagePreprocessOperationsDataHolder& operations) {
    static_cast<CImagePreprocessOptions&>(options).SetAllOperations(operations);
}

void TakeOldImageTypes(IImagePreprocessOptions& options, VObj::CEnumSet<OldVersions::TImageContentTypeV5> old) {
    options.SetImageTypes(Convert(old));
}

/// The operations once had a version of their own, which says nothing.
struct COldVersionMark {
    // The value must be read although nobody uses it, or the fields after it would start at the
    // wrong place.
    void Serialize(VObj::CArchive& archive) { archive.ReadSmallValue(); }
};

/// The size of a damaged record would be refused by every copy of the options.
bool MendSize(VObj::CSize& size) {
    // These are the limits that the setter checks: 0 by 90 becomes 1 by 90.
    size = {std::max(size.width, 1), std::max(size.height, 1)};
    return true;
}

}  // namespace

const COptionTable& CImagePreprocessOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(ImageForms, imageForms),
        KAVARI_FIELD(ImageTypes, imageTypes).OldNamed<TakeOldImageTypes>(6),
        CFields::Dropped<COldVersionMark>(0, 7),
        CFields::Value<&CValues::operations, GetRecords, SetRecords>(u"Operations"),
        KAVARI_FIELD(PreviewSize, previewSize).OnLoad<MendSize>(),
        CFields::Dropped<int32_t>(2, 5),
        KAVARI_FIELD(AdditionalThreadsCount, additionalThreadsCount).Since(4).OnLoad<Clamp<0>>(),
        KAVARI_FIELD(TiffMaxBrokenLastLines, tiffMaxBrokenLastLines).Since(8).OnLoad<Clamp<0>>(),
    };
    // These are indices into `fields`: attributes, operations, forms, types, preview size, the two
    // counts, and last the two dropped rows. A row that is added or moved shifts them, so this
    // list must change along with the table.
    static constexpr uint8_t keyOrder[] = {0, 4, 1, 2, 5, 7, 8, 3, 6};
    static constexpr COptionTable table({.fields = fields,
                                         .binaryVersion = 10,
                                         .signedVersion = 10,
                                         .resetBelow = 10,
                                         .resetsNamed = true,
                                         .keyOrder = keyOrder});
    return table;
}

const IImagePreprocessOptions* CImagePreprocessOptions::Defaults() const {
    return DefaultDocumentOptions().GetPreprocessOptions();
}

// Concerns binary data of version 0 alone. The loop walks a copy of the holders, because `SetData`
// regroups the real ones.
void CImagePreprocessOptions::AfterLoad(int32_t version, EStoredForm form) {
    if (version > 0 || form != EStoredForm::Binary) {
        return;
    }
    // Version 0 did so without being asked.
    for (auto [contents, data] : CImagePreprocessOperationsDataHolder::CHolders(values.operations.GetHolders())) {
        data.attributes.Specify(TImagePreprocessOperations::CorrectOrientationByExif, true);
        values.operations.SetData(contents, std::move(data));
    }
}

// Someone may still hold a view when the options go, and the view refers to them and their
// records. Each is detached in a call of its own, so that trouble with one does not leave the
// others attached.
CImagePreprocessOptions::~CImagePreprocessOptions() {
    for (const auto& [kind, view] : views) {
        VObj::WarnAndContinue([&] { view->Detach(); });
    }
}

IImagePreprocessOperations* CImagePreprocessOptions::GetOperations(CImageContent kind) const {
    auto& self = const_cast<CImagePreprocessOptions&>(*this);  // which the view can change
    const std::lock_guard lock(self.viewsGuard);
    const auto found = self.views.find(kind);
    if (found != self.views.end()) {
        return found->second.Get();
    }
    VObj::Verify(CImageContents::All().Has(kind));
    // The accessor gets the whole set and the kind instead of a record, since a kind can move to
    // another holder whenever records are set.
    const auto accessor = VObj::Make<CImagePreprocessOperationsDataAccessor>(self.values.operations, kind);
    return self.views.emplace(kind, VObj::Make<CImagePreprocessOperations>(&self, accessor)).first->second.Get();
}

// The order of the holders counts in this comparison, so the same records in another order still
// count as a change of the options, though no view is notified.
void CImagePreprocessOptions::SetAllOperations(const CImagePreprocessOperationsDataHolder& operations) {
    if (operations == values.operations) {
        return;
    }
    CImagePreprocessOperationsDataHolder changed = operations;
    // The senders are made before the assignment and outlive it, so they enclose the change. Those
    // of the views end first, that of the options last.
    const COptionsNotifySender change(*this);
    std::list<COptionsNotifySender> viewChanges;
    for (const auto& [kind, view] : views) {
        if (!(changed.GetData(kind) == values.operations.GetData(kind))) {
            viewChanges.emplace_back(*view);
        }
    }
    values.operations = std::move(changed);
}

void CImagePreprocessOptions::SetOperations(const IImagePreprocessOperations& source, Forms forms, Types types) {
    // The change is made on a copy. Done in place, it would leave `SetAllOperations` nothing to
    // compare, and nobody would be notified.
    CImagePreprocessOperationsDataHolder changed = values.operations;
    changed.SetData({forms, types}, OwnOperations(source).GetRecord());
    SetAllOperations(changed);
}

void CImagePreprocessOptions::ModifyOperations(
    const std::function<void(IImagePreprocessOperations&, CImageContent)>& change, Forms forms, Types types) {
    (types & Types::All()).ForEach([&](TImageContentType type) {
        (forms & Forms::All()).ForEach([&](TImageContentForm form) {
            // `GetOperations` has released its lock by now, so the callback may ask for views
            // itself. The masks above keep out values that it would refuse.
            change(*GetOperations({type, form}), {type, form});
        });
    });
}

}  // namespace Kavari
