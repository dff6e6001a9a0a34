/// The stored form: the eight values in the order of `CValues`, each as an optional value, then the
/// document options in their binary form.

#include "Library/KavariActualInitParams.h"

#include "Foundation/Module.h"
#include "Library/DefaultOptions.h"

#include <Kw/TaskProcessorHost.h>

#include <VObj/Files/FileSystem.h>

#include <algorithm>

namespace Kavari {

namespace {

constexpr VObj::CUnicodeStringView HostClassPrefix = u"Kavari.KavariInitParams";
constexpr const char16_t* TaskProcessorHost = u"Kw.TaskProcessorHost";

/// The host's object to ask, or null. It is not kept, since the host's module may go before this one.
VObj::CPtr<IKavariInitParams> FindHostInitParams() {
    VObj::CPtr<Kw::ITaskProcessorHost> taskHost;
    if (VObj::IsRegisteredClassName(TaskProcessorHost)) {
        taskHost = VObj::CreateObject<Kw::ITaskProcessorHost>(TaskProcessorHost);
    }
    struct CCandidate {
        int32_t order;
        VObj::CUnicodeString name;
        VObj::CPtr<IKavariInitParams> params;
    };
    std::vector<CCandidate> candidates;
    for (VObj::CUnicodeString& name : VObj::GetRegisteredClassesNames()) {
        if (name.starts_with(HostClassPrefix)) {
            if (taskHost) {
                taskHost->OnHostClassNeeded(GetOwnModuleFileName(), name);
            }
            auto params = VObj::CreateObject<IKavariInitParams>(name);
            const int32_t order = params->GetOrder();
            candidates.push_back({order, std::move(name), std::move(params)});
        }
    }
    const auto first = std::ranges::min_element(candidates, {}, [](const CCandidate& candidate) {
        return std::pair(candidate.order, VObj::CUnicodeStringView(candidate.name));
    });
    return first != candidates.end() ? first->params : nullptr;
}

VObj::CUnicodeString DataFolder(VObj::FileSystem::EApplicationData whose, VObj::CUnicodeStringView name) {
    return VObj::FileSystem::MergePath(VObj::FileSystem::GetApplicationDataPath(whose), name);
}

bool IsTrue() {
    return true;
}

}  // namespace

const IDocumentOptions& DefaultDocumentOptions() {
    // Every operation of an option object comes by, so the parameters are not looked up by their name.
    return VObj::TSingleton<CKavariActualInitParams>::GetInstance()->GetDefaultDocumentOptions();
}

template <class T>
T CKavariActualInitParams::Resolve(T CValues::*parameter, T (IKavariInitParams::*getter)(),
                                   typename T::value_type (*builtIn)()) {
    {
        const std::lock_guard lock(valuesMutex);
        if (values.*parameter || isLoaded) {
            return values.*parameter;
        }
    }
    // The host is asked without the lock, since it may need other objects of the library meanwhile.
    const VObj::CPtr<IKavariInitParams> host = FindHostInitParams();
    T resolved = host ? ((*host).*getter)() : T();
    if (!resolved) {
        resolved = builtIn();
    }
    const std::lock_guard lock(valuesMutex);
    if (!(values.*parameter)) {
        values.*parameter = std::move(resolved);
    }
    return values.*parameter;
}

VObj::COptional<VObj::CUnicodeString> CKavariActualInitParams::GetMorphologyCacheFolder() {
    return Resolve(&CValues::morphologyCacheFolder, &IKavariInitParams::GetMorphologyCacheFolder,
                   [] { return DataFolder(VObj::FileSystem::EApplicationData::Kept, u"MorphologyCache"); });
}

VObj::COptional<VObj::CUnicodeString> CKavariActualInitParams::GetUserDictionariesFolder() {
    return Resolve(&CValues::userDictionariesFolder, &IKavariInitParams::GetUserDictionariesFolder,
                   [] { return DataFolder(VObj::FileSystem::EApplicationData::Kept, u"UserDictionaries"); });
}

VObj::COptional<VObj::CUnicodeString> CKavariActualInitParams::GetFontCacheFolder() {
    return Resolve(&CValues::fontCacheFolder, &IKavariInitParams::GetFontCacheFolder,
                   [] { return DataFolder(VObj::FileSystem::EApplicationData::Cached, u"FontCache"); });
}

VObj::COptional<int32_t> CKavariActualInitParams::GetIntParameter() {
    return Resolve(&CValues::intParameter, &IKavariInitParams::GetIntParameter, [] { return 1; });
}

VObj::COptional<VObj::CUnicodeString> CKavariActualInitParams::GetExtraFontsFolder() {
    return Resolve(&CValues::extraFontsFolder, &IKavariInitParams::GetExtraFontsFolder,
                   [] { return VObj::CUnicodeString(); });
}

VObj::COptional<VObj::CEnumSet<TKavariOptions>> CKavariActualInitParams::GetFlagsParameter() {
    return Resolve(&CValues::flags, &IKavariInitParams::GetFlagsParameter, [] {
        return VObj::CEnumSet<TKavariOptions>{TKavariOptions::AutomaticallyConvertOldBatches,
                                              TKavariOptions::NoLanguageRestrictions};
    });
}

VObj::COptional<bool> CKavariActualInitParams::GetPdfFlagA() {
    return Resolve(&CValues::pdfFlagA, &IKavariInitParams::GetPdfFlagA, IsTrue);
}

VObj::COptional<bool> CKavariActualInitParams::GetPdfFlagB() {
    return Resolve(&CValues::pdfFlagB, &IKavariInitParams::GetPdfFlagB, IsTrue);
}

IDocumentOptions& CKavariActualInitParams::GetDefaultDocumentOptions() {
    const std::lock_guard lock(optionsMutex);
    if (documentOptions || unfinishedOptions) {
        return documentOptions ? *documentOptions : *unfinishedOptions;
    }
    const VObj::CRollback finished([this] { unfinishedOptions = nullptr; });
    const VObj::CPtr<IDocumentOptions> made = MakeEmptyDocumentOptions();
    unfinishedOptions = made;
    dynamic_cast<IInternalOptionsReset&>(*made).Reset();
    if (const VObj::CPtr<IKavariInitParams> host = FindHostInitParams()) {
        host->AdjustDefaultDocumentOptions(*made);
    }
    documentOptions = unfinishedOptions;
    return *documentOptions;
}

void CKavariActualInitParams::Serialize(VObj::CArchive& archive) {
    CValues stored;
    VObj::CPtr<IDocumentOptions> options;
    if (archive.IsStoring()) {
        stored = {GetMorphologyCacheFolder(), GetUserDictionariesFolder(), GetFontCacheFolder(), GetIntParameter(),
                  GetExtraFontsFolder(),      GetFlagsParameter(),         GetPdfFlagA(),        GetPdfFlagB()};
        options = VObj::CPtr<IDocumentOptions>(&GetDefaultDocumentOptions());
    } else {
        options = MakeEmptyDocumentOptions();
    }
    archive.Serialize(stored.morphologyCacheFolder, stored.userDictionariesFolder, stored.fontCacheFolder,
                      stored.intParameter, stored.extraFontsFolder, stored.flags, stored.pdfFlagA, stored.pdfFlagB);
    options->Serialize(archive);
    if (archive.IsLoading()) {
        const std::scoped_lock lock(valuesMutex, optionsMutex);
        values = std::move(stored);
        isLoaded = true;
        documentOptions = std::move(options);
    }
}

}  // namespace Kavari
