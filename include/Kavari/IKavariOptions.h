#pragma once

#include <Kavari/GenericNotifySource.h>
#include <Kavari/KeyValue.h>
#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// Waits for the library while a file is busy, so that a host can keep its windows alive meanwhile.
class IWaitCallback : public virtual VObj::IObject {
public:
    /// Lets that much time pass; false gives the file up. Called on whatever thread has to wait.
    virtual bool OnWait(int32_t milliseconds) = 0;
};

/// Which languages may be chosen beside those of the list.
VOBJ_ENUM(TStringListFlags, 2, UserLanguages, GroupLanguages);

/// A window of the host by its system's number; 0 is none.
using WindowHandle = uint64_t;

/// The settings that belong to no document. Made by name, "Kavari.KavariOptions"; everybody in the
/// process gets the same object. Settings by pairs have the name "Library". It has no lock: a host
/// sets it up before the work on other threads begins.
class IKavariOptions : public virtual IKeyValueConfigurable, public IGenericNotifySource {
public:
    // Who works, as documents record it: at first the user and the computer as the system knows them.
    KAVARI_OPTION(VObj::CUnicodeString, UserName);
    KAVARI_OPTION(VObj::CUnicodeString, WorkstationName);
    KAVARI_OPTION(VObj::CUnicodeString, ProgramName);

    KAVARI_OPTION(VObj::CEnumSet<TKavariOptions>, Attributes);
    /// The blocks that make a page worth keeping.
    KAVARI_OPTION(VObj::CEnumSet<TBlockType>, SignificantBlocks);
    /// The file in which a word processor keeps the words that the user has added, a word on each line. They are
    /// known in every language. Documents that are open already keep the one they have.
    KAVARI_OPTION(VObj::CUnicodeString, WordCustomDictionaryPath);
    /// Where the host's resources lie; at first the folder of the program.
    KAVARI_OPTION(VObj::CUnicodeString, AppResourceFolder);
    /// Nothing leaves the choice to whoever needs the memory.
    KAVARI_OPTION(VObj::COptional<TMemoryConsumptionPolicy>, MemoryConsumptionPolicy);
    void ResetMemoryConsumptionPolicy() { SetMemoryConsumptionPolicy({}); }
    /// An object of the host for the exporter, which changes the options of an export with it.
    KAVARI_OPTION(VObj::CPtr<VObj::IObject>, AuxiliaryObject);

    /// The languages that may be chosen unless `NoLanguageRestrictions` is set. The list is kept in
    /// order. Each call is announced as a change.
    virtual void SetStringList(VObj::CArray<VObj::CUnicodeString> list, VObj::CEnumSet<TStringListFlags> flags) = 0;
    virtual void GetStringList(VObj::CArray<VObj::CUnicodeString>& list,
                               VObj::CEnumSet<TStringListFlags>& flags) const = 0;

    /// The window that owns whatever the engine shows.
    virtual void SetParentWindow(WindowHandle window) = 0;
    virtual WindowHandle GetActiveParentWindow() const = 0;

    /// Never null. At first, and after null is set, the callback just sleeps. Not announced.
    virtual VObj::CPtr<IWaitCallback> GetWaitCallback() const = 0;
    virtual void SetWaitCallback(VObj::CPtr<IWaitCallback> callback) = 0;

    /// Every type that can be looked for.
    virtual VObj::CEnumSet<TBarcodeType> GetAllBarcodeTypes() const = 0;

    /// Loads all modules that the profile beside the host program lists: its name with the extension
    /// "dlp". Raises an error when the profile is missing or damaged.
    virtual void LoadDelayLoadProfileModules() = 0;
};

}  // namespace Kavari
