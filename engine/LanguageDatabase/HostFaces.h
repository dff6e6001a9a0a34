#pragma once

#include <Kavari/GenericNotifySource.h>
#include <Kavari/PropertySet.h>

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

/// What hosts may do with the database as with other objects of the engine: listen to its changes and keep values
/// with it.
namespace Kavari {

class CListenedObject : public IGenericNotifySource {
public:
    ~CListenedObject() override {
        const VObj::CArray<CListener> told = std::exchange(listeners, {});  // they may remove themselves
        for (std::size_t i = 0; i < told.size(); ++i) {
            VObj::WarnAndContinue([&] { told[i].sink->OnSourceDestroyed(*this, static_cast<int32_t>(i)); });
        }
    }

    void AddListener(IGenericNotifySink& sink, int32_t priority) override {
        VObj::Verify(Find(sink) == listeners.end());
        const auto place = std::ranges::find_if(
            listeners, [&](int32_t present) { return present < priority; }, &CListener::priority);
        listeners.insert(place, {&sink, priority});
    }
    void RemoveListener(IGenericNotifySink& sink) override {
        if (const auto found = Find(sink); found != listeners.end()) {
            listeners.erase(found);
        }
    }

protected:
    /// Makes a change between its two notices.
    template <class Action>
    void Change(Action&& action) {
        Send(&IGenericNotifySink::OnBeforeChange);
        action();
        Send(&IGenericNotifySink::OnAfterChange);
    }

private:
    struct CListener {
        IGenericNotifySink* sink;
        int32_t priority;
    };
    VObj::CArray<CListener> listeners;

    VObj::CArray<CListener>::iterator Find(const IGenericNotifySink& sink) {
        return std::ranges::find(listeners, &sink, &CListener::sink);
    }
    void Send(void (IGenericNotifySink::*notice)(VObj::IObject&)) {
        const VObj::CArray<CListener> called = listeners;  // they may add and remove others
        for (const CListener& listener : called) {
            if (Find(*listener.sink) != listeners.end()) {
                (listener.sink->*notice)(*this);
            }
        }
    }
};

/// Values that last as long as the object.
class CPropertyHolder : public IPropertySet {
public:
    VObj::CPtr<VObj::IObject> GetProperty(VObj::CUnicodeStringView name) override {
        const auto found = values.find(name);
        return found != values.end() ? found->second : nullptr;
    }
    VObj::CPtr<const VObj::IObject> GetPropertyConst(VObj::CUnicodeStringView name) const override {
        return const_cast<CPropertyHolder*>(this)->GetProperty(name);
    }
    VObj::COptional<CAbsentClassValue> GetPropertyData(VObj::CUnicodeStringView) const override { return {}; }
    void SetProperty(VObj::CUnicodeStringView name, VObj::CPtr<VObj::IObject> value) override {
        VObj::Verify(!name.empty());
        if (value) {
            values[VObj::CUnicodeString(name)] = std::move(value);
        } else {
            values.erase(VObj::CUnicodeString(name));
        }
    }
    bool HasProperties() const override { return !values.empty(); }
    VObj::CArray<VObj::CUnicodeString> GetPropertyNames() const override {
        VObj::CArray<VObj::CUnicodeString> names;
        for (const auto& [name, value] : values) {
            names.push_back(name);
        }
        return names;
    }
    void CopyFrom(const IPropertySet& source) override {
        decltype(values) copies;
        for (const VObj::CUnicodeString& name : source.GetPropertyNames()) {
            const VObj::CPtr<const VObj::IObject> value = source.GetPropertyConst(name);
            if (value && !VObj::GetObjectClassName(*value).empty()) {
                copies[name] = VObj::DuplicateObject(*value);
            }
        }
        values = std::move(copies);
    }
    void RemoveAll() override { values.clear(); }

private:
    VObj::CMap<VObj::CUnicodeString, VObj::CPtr<VObj::IObject>> values;
};

}  // namespace Kavari
