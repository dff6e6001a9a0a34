#pragma once

#include <Kavari/IGenericTask.h>

#include <VObj/Base/Text.h>

namespace Kavari {

/// Tells a worker process what to load before it can do anything ("Kavari.OtherLibraryInitTask"). It does the steps in
/// the order below; what is not set is left out.
class IOtherLibraryInitTask : public virtual VObj::IObject {
public:
    /// A text file that names the modules of classes, `Class.Name=Module.so` in each line, with modules in the folder.
    /// They are loaded when a class is first needed, or at once with `preload`. A missing file is passed over.
    virtual void SetDelayLoadProfile(VObj::CUnicodeStringView path, VObj::CUnicodeStringView folder, bool preload) = 0;
    /// The module with the classes of tasks.
    virtual void SetLibraryPath(VObj::CUnicodeStringView path) = 0;
    /// May be called for several; see VObj/Modules/Resources.h.
    virtual void AddResourcePrefix(VObj::CUnicodeStringView folder, VObj::CUnicodeStringView prefix) = 0;
    /// Is stored at once, so later changes of the task don't count. It runs without a context.
    virtual void SetFirstTask(const IGenericTask& task) = 0;
};

}  // namespace Kavari
