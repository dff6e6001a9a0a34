#pragma once

#include "OptionKernel/DebugOption/KeyValueConfigurable.h"
#include "OptionKernel/OptionsObject.h"

#include <Kavari/IKavariOptions.h>
#include <Kavari/ListenerList.h>
#include <Kavari/SharedSets.h>

#include <mutex>

namespace Kavari {

/// As they stand here, the values are those that changed settings are told from.
struct CKavariOptionsValues {
    VObj::CUnicodeString userName;
    VObj::CUnicodeString workstationName;
    VObj::CUnicodeString programName;
    VObj::CEnumSet<TKavariOptions> attributes;
    VObj::CArray<VObj::CUnicodeString> stringList;
    VObj::CEnumSet<TStringListFlags> stringListFlags;
    WindowHandle parentWindow = 0;
    VObj::CUnicodeString wordCustomDictionaryPath;
    VObj::CEnumSet<TBlockType> significantBlocks = GetDefaultSignificantBlockTypes();
    VObj::COptional<TMemoryConsumptionPolicy> memoryConsumptionPolicy;
    // What follows belongs to this process and is not stored.
    VObj::CUnicodeString appResourceFolder;
    VObj::CPtr<VObj::IObject> auxiliaryObject;

    void Serialize(VObj::CArchive& archive);
};

/// The engine options ("Kavari.KavariOptions"). A listener may change them while it is told of a
/// change; everybody hears of both. Listeners come and go in any thread, as the documents do that they
/// belong to; the options themselves are changed while no other thread works.
class CKavariOptions final : public IKavariOptions, public CKeyValueConfigurable, public IDebugOptionObject {
    using CValues = CKavariOptionsValues;

public:
    CKavariOptions();
    explicit CKavariOptions(CValues initialValues);
    ~CKavariOptions() override;

    KAVARI_OPTION_FIELD(UserName, userName)
    KAVARI_OPTION_FIELD(ProgramName, programName)
    /// The system's own name for an empty one, since an event without a workstation counts as none.
    const VObj::CUnicodeString& GetWorkstationName() const override {
        return values.workstationName.empty() ? systemWorkstationName : values.workstationName;
    }
    void SetWorkstationName(const VObj::CUnicodeString& name) override { Assign(values.workstationName, name); }
    KAVARI_OPTION_FIELD(Attributes, attributes)
    KAVARI_OPTION_FIELD(SignificantBlocks, significantBlocks)
    KAVARI_OPTION_FIELD(WordCustomDictionaryPath, wordCustomDictionaryPath)
    KAVARI_OPTION_FIELD(AppResourceFolder, appResourceFolder)
    KAVARI_OPTION_FIELD(MemoryConsumptionPolicy, memoryConsumptionPolicy)
    KAVARI_OPTION_FIELD(AuxiliaryObject, auxiliaryObject)

    void SetStringList(VObj::CArray<VObj::CUnicodeString> list, VObj::CEnumSet<TStringListFlags> flags) override;
    void GetStringList(VObj::CArray<VObj::CUnicodeString>& list,
                       VObj::CEnumSet<TStringListFlags>& flags) const override;
    void SetParentWindow(WindowHandle window) override { Assign(values.parentWindow, window); }
    WindowHandle GetActiveParentWindow() const override { return values.parentWindow; }
    VObj::CPtr<IWaitCallback> GetWaitCallback() const override { return waitCallback; }
    void SetWaitCallback(VObj::CPtr<IWaitCallback> callback) override;
    VObj::CEnumSet<TBarcodeType> GetAllBarcodeTypes() const override { return GetKnownBarcodeTypes(); }
    void LoadDelayLoadProfileModules() override;

    void AddListener(IGenericNotifySink& sink, int32_t priority) override {
        const std::scoped_lock lock(listenersLock);
        listeners.Add(sink, priority);
    }
    void RemoveListener(IGenericNotifySink& sink) override {
        const std::scoped_lock lock(listenersLock);
        listeners.Remove(sink);
    }

    bool Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output) override;
    /// What is loaded replaces all stored values at once, as one change.
    void Serialize(VObj::CArchive& archive) override;

private:
    CValues values;
    const VObj::CUnicodeString systemWorkstationName;
    VObj::CPtr<IWaitCallback> waitCallback;
    std::mutex listenersLock;
    CListenerList<IGenericNotifySink, ESendMode::Snapshot> listeners;

    /// Makes a change between its two notices.
    template <class Action>
    void Change(Action&& action);
    template <class T>
    void Assign(T& field, const T& value);
};

/// The engine options of this process.
VObj::CPtr<IKavariOptions> GetKavariOptions();

}  // namespace Kavari
