#pragma once

#include <Kavari/GenericTask.h>
#include <Kavari/IDocumentDebugOptions.h>
#include <Kavari/IDocumentOptions.h>

namespace Kavari {

/// "Kavari.BackgroundProcessInitTask": the first task of a worker process. Its stored form brings along the settings of
/// the process that made it. With options the worker reads a small page, so that all is loaded when the first real one
/// comes.
class CBackgroundProcessInitTask final : public CGenericTask {
public:
    CBackgroundProcessInitTask() = default;
    /// Either both are given or none.
    CBackgroundProcessInitTask(IDocumentOptions* documentOptions, const IDocumentDebugOptions* documentDebugOptions);

    void Serialize(VObj::CArchive& archive) override;

protected:
    bool Prepare(VObj::CPtr<VObj::IObject>) override { return true; }
    void Work(IGenericTaskCallback& callback) override;

private:
    // Null for no page to read.
    VObj::CPtr<IDocumentOptions> options;
    VObj::CPtr<IDocumentDebugOptions> debugOptions;
};

/// A small page with a text in the first of the options' languages that there is one for, else in English.
VObj::CUnicodeString GetWarmUpImage(const IDocumentOptions& options);

}  // namespace Kavari
