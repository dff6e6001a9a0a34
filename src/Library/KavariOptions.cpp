/// The stored form has no version:
///
///     user, workstation and program name       Unicode strings
///     attributes                               set
///     string list                              array of Unicode strings
///     its flags                                set
///     parent window                            8 bytes
///     path of the custom dictionary            Unicode string
///     significant blocks                       set
///     memory consumption policy                optional int32

#include "Library/KavariOptions.h"

#include "Foundation/DelayLoadProfile.h"
#include "Foundation/ForeignCalls.h"
#include "Foundation/Serialization/MultiFileDataAccessor.h"
#include "Library/EngineTools.h"

#include <Kavari/IKavariInitParams.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <thread>

namespace Kavari {

namespace {

class CWaitCallback final : public IWaitCallback {
public:
    bool OnWait(int32_t milliseconds) override {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        return true;
    }
};

VObj::CUnicodeString NameOrMarks(const char* name) {
    return VObj::FromUtf8(*name != '\0' ? name : "???");
}

VObj::CUnicodeString SystemUserName() {
    std::array<char, 16384> buffer;
    passwd entry{};
    passwd* found = nullptr;
    getpwuid_r(geteuid(), &entry, buffer.data(), buffer.size(), &found);
    return NameOrMarks(found != nullptr ? found->pw_name : "");
}

VObj::CUnicodeString SystemWorkstationName() {
    std::array<char, 256> name{};
    gethostname(name.data(), name.size() - 1);
    return NameOrMarks(name.data());
}

/// What the host's initialisation parameters begin with.
VObj::CEnumSet<TKavariOptions> InitialAttributes() {
    return VObj::CreateObject<IKavariInitParams>(u"Kavari.KavariDefaultInitParams")->GetFlagsParameter().value();
}

CKavariOptionsValues InitialValues() {
    CKavariOptionsValues values;
    values.userName = SystemUserName();
    values.workstationName = SystemWorkstationName();
    values.programName = u"Kavari";
    values.attributes = InitialAttributes();
    values.appResourceFolder = VObj::FileSystem::GetBinariesDir();
    return values;
}

}  // namespace

void CKavariOptionsValues::Serialize(VObj::CArchive& archive) {
    archive.Serialize(userName, workstationName, programName, attributes, stringList, stringListFlags, parentWindow,
                      wordCustomDictionaryPath, significantBlocks, memoryConsumptionPolicy);
}

VObj::CPtr<IKavariOptions> GetKavariOptions() {
    return VObj::CreateObject<IKavariOptions>(u"Kavari.KavariOptions");
}

CKavariOptions::CKavariOptions() : CKavariOptions(InitialValues()) {
    // Until now containers just slept, as this does unless the host sets a callback.
    static constinit CEngineSharedFileCallback waitForContainers;
    CMultiFileDataAccessor::SetBusyFileCallback(&waitForContainers);
}

CKavariOptions::CKavariOptions(CValues initialValues)
    : CKeyValueConfigurable(*this, u"Library"),
      values(std::move(initialValues)),
      systemWorkstationName(SystemWorkstationName()),
      waitCallback(VObj::Make<CWaitCallback>()) {}

CKavariOptions::~CKavariOptions() {
    listeners.Send([this](IGenericNotifySink& sink) {
        VObj::WarnAndContinue([&] { sink.OnSourceDestroyed(*this, listeners.IndexOf(sink)); });
    });
}

template <class Action>
void CKavariOptions::Change(Action&& action) {
    const VObj::CPtr<CKavariOptions> kept(this);  // a listener may release the last other reference
    CallForeign([this] { listeners.Send([this](IGenericNotifySink& sink) { sink.OnBeforeChange(*this); }); });
    action();
    CallForeign([this] { listeners.Send([this](IGenericNotifySink& sink) { sink.OnAfterChange(*this); }); });
}

template <class T>
void CKavariOptions::Assign(T& field, const T& value) {
    if (!(field == value)) {
        Change([&field, changed = value]() mutable { field = std::move(changed); });
    }
}

void CKavariOptions::SetStringList(VObj::CArray<VObj::CUnicodeString> list, VObj::CEnumSet<TStringListFlags> flags) {
    std::ranges::sort(list);
    Change([&] {
        values.stringList = std::move(list);
        values.stringListFlags = flags;
    });
}

void CKavariOptions::GetStringList(VObj::CArray<VObj::CUnicodeString>& list,
                                   VObj::CEnumSet<TStringListFlags>& flags) const {
    list = values.stringList;
    flags = values.stringListFlags;
}

void CKavariOptions::SetWaitCallback(VObj::CPtr<IWaitCallback> callback) {
    waitCallback = callback ? std::move(callback) : VObj::Make<CWaitCallback>();
}

void CKavariOptions::LoadDelayLoadProfileModules() {
    const auto path = VObj::FileSystem::ReplaceExt(VObj::FileSystem::GetEXEFileName(), u"dlp");
    ApplyDelayLoadProfile(LoadDelayLoadProfile(path), true);
}

bool CKavariOptions::Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output) {
    using IInterface = IKavariOptions;
    using CFields = TOptionFields<IInterface, CValues>;
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(UserName, userName),
        KAVARI_FIELD(WorkstationName, workstationName),
        KAVARI_FIELD(ProgramName, programName),
        KAVARI_FIELD(WordCustomDictionaryPath, wordCustomDictionaryPath),
        KAVARI_FIELD(SignificantBlocks, significantBlocks),
        KAVARI_FIELD(AppResourceFolder, appResourceFolder),
        KAVARI_FIELD(MemoryConsumptionPolicy, memoryConsumptionPolicy),
    };
    static constexpr COptionTable table({.fields = fields, .hasWholeRecord = false});
    CValues defaults;
    defaults.attributes = InitialAttributes();
    return ProcessFields(table, request, depth, output, static_cast<IInterface*>(this), {.values = &defaults});
}

void CKavariOptions::Serialize(VObj::CArchive& archive) {
    if (archive.IsStoring()) {
        values.Serialize(archive);
        return;
    }
    CValues loaded = values;
    loaded.Serialize(archive);
    Change([&] { values = std::move(loaded); });
}

}  // namespace Kavari
