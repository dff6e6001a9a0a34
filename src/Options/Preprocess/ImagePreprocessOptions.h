/*
 * Declares the image preprocessing options: plain values, their checked setters, and views through
 * which the operations for one kind of image are read and changed. The records live in the values,
 * while the views only refer to them, so a view needs the options to exist or to have detached it.
 * Setting records for several kinds replaces the whole set at once.
 */
#pragma once

#include "OptionKernel/OptionsObject.h"
#include "Options/Preprocess/ImagePreprocessOperations.h"

#include <Kavari/IImagePreprocessOptions.h>
#include <Kavari/SharedSets.h>

#include <mutex>

namespace Kavari {

// The values that are built in. They meet the conditions of the checked setters below, and a new
// default has to do so too.
struct CImagePreprocessOptionsValues {
    VObj::CEnumSet<TImagePreprocessOptions> attributes{TImagePreprocessOptions::DetectImageType};
    VObj::CEnumSet<TImageContentForm> imageForms = VObj::CEnumSet<TImageContentForm>::All();
    VObj::CEnumSet<TImageContentType> imageTypes = GetKnownImageContentTypes();
    CImagePreprocessOperationsDataHolder operations;
    VObj::CSize previewSize{64, 90};
    int32_t additionalThreadsCount = 0;
    int32_t tiffMaxBrokenLastLines = 1;
};

/// "Kavari.ImagePreprocessOptions"
class CImagePreprocessOptions final : public TOptions<IImagePreprocessOptions, CImagePreprocessOptionsValues> {
public:
    using TOptions::TOptions;
    ~CImagePreprocessOptions() override;

    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(ImageForms, imageForms)
    KAVARI_OPTION_FIELD(ImageTypes, imageTypes)
    KAVARI_CHECKED_OPTION_FIELD(PreviewSize, previewSize, value.width >= 1 && value.height >= 1)
    KAVARI_CHECKED_OPTION_FIELD(AdditionalThreadsCount, additionalThreadsCount, value >= 0)
    KAVARI_CHECKED_OPTION_FIELD(TiffMaxBrokenLastLines, tiffMaxBrokenLastLines, value >= 0)

    IImagePreprocessOperations* GetOperations(CImageContent kind) const override;
    void SetOperations(const IImagePreprocessOperations& source, Forms forms, Types types) override;
    void ModifyOperations(const std::function<void(IImagePreprocessOperations&, CImageContent)>& change, Forms forms,
                          Types types) override;

    /// The operations for all kinds at once.
    const CImagePreprocessOperationsDataHolder& GetAllOperations() const { return values.operations; }
    // Does nothing if the records are equal. Otherwise it notifies for the options and for those
    // views whose own record differs.
    void SetAllOperations(const CImagePreprocessOperationsDataHolder& operations);

    VObj::IObject* GetObsoleteObject() const override { return nullptr; }
    void SetObsoleteObject(VObj::IObject*) override {}

private:
    /// Held while a view is looked up or made, since many threads may read the host's defaults.
    std::mutex viewsGuard;
    // Entries are added but never removed, so a pointer from `GetOperations` stays good as long as
    // the options live.
    VObj::CMap<CImageContent, VObj::CPtr<CImagePreprocessOperations>> views;

    const COptionTable& Table() const override;
    const IImagePreprocessOptions* Defaults() const override;
    void AfterLoad(int32_t version, EStoredForm form) override;
};

}  // namespace Kavari
