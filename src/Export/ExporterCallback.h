#pragma once

#include <Export/IExporter.h>

#include <map>

namespace Kavari {

class IExportOptions;

/// What an exporter says while it writes a document's files, as the host's callback hears it. One for all files of an
/// export. The host's callback may be null.
class CExporterCallbackImpl final : public Export::IExporterCallback {
public:
    /// With several files some may fail; the others are made all the same.
    CExporterCallbackImpl(VObj::CPtr<IProcessingCallback> hostCallback, int32_t allowedErrors)
        : callback(std::move(hostCallback)), errorsLeft(allowedErrors) {}

    /// The next file: its pages as users know them, and its share of the progress.
    void BeginFile(VObj::CUnicodeString pageNumbers, int32_t from, int32_t to);
    /// Remarks that say nothing with these options are not passed on.
    void IgnoreEventsFor(const IExportOptions& options);

    /// Throws `VObj::CUserException` when the host wants to stop.
    void CheckCancel() const;
    void OnProgress(uint32_t percent) override;
    void OnEvent(Export::EExportEvent event, VObj::CUnicodeStringView text) override;

    enum class EAfterError { Raise, Stop, GoOn };
    /// Decides on the exception that is being handled, and tells the host of it.
    EAfterError OnError(const VObj::CException& exception);

private:
    const VObj::CPtr<IProcessingCallback> callback;
    int32_t errorsLeft;
    VObj::CUnicodeString filePages;
    int32_t begin = 0;
    int32_t end = 100;
    VObj::CArray<Export::EExportEvent> ignoredEvents;

    void Report(const CProcessingMessage& message) const;
};

/// The host's callback, which may throw anything, for one file. It is asked once for each page, though several ask
/// this. It must outlive this.
class CPaintedOverRegionsCallbackTranslator final : public Export::IPaintedOverRegionsCallback {
public:
    explicit CPaintedOverRegionsCallbackTranslator(Export::IPaintedOverRegionsCallback& hostCallback)
        : callback(hostCallback) {}

    VObj::CArray<VObj::CPtr<Image::IRegion>> GetRegions(int32_t page) override { return Ask(page).regions; }
    CBlockColor GetColor(int32_t page) override { return Ask(page).color; }
    bool KeepsText(int32_t page) override { return Ask(page).keepsText; }

private:
    struct CAnswer {
        VObj::CArray<VObj::CPtr<Image::IRegion>> regions;
        CBlockColor color;
        bool keepsText = false;
    };

    Export::IPaintedOverRegionsCallback& callback;
    std::map<int32_t, CAnswer> answers;

    const CAnswer& Ask(int32_t page);
};

}  // namespace Kavari
