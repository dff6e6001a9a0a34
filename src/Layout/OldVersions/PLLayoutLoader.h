/*
 * Collects what hosts set for old layouts and loads layouts with it. Setters and mappings change
 * one set of options under a lock; Load copies the options under the same lock, so a change made
 * during a load affects only later ones.
 */
#pragma once

#include "Layout/OldVersions/PLBlockReader.h"

#include <Kavari/Layout/IOldLayoutLoaders.h>

#include <mutex>

namespace Kavari::OldVersions::PL {

class CLayoutLoader final : public IPalomirLayoutLoader {
public:
    void SetContainerTemplatePropertyName(VObj::CUnicodeStringView name) override {
        Change([&] { options.containerTemplateProperty = name; });
    }
    void SetBlockTemplatePropertyName(VObj::CUnicodeStringView name) override {
        Change([&] { options.blockTemplateProperty = name; });
    }
    void SetDefaultTextTypes(const VObj::CEnumSet<TTextType>& types) override {
        Change([&] { options.textTypes = types; });
    }
    VObj::CPtr<ILayout> Load(VObj::CArchive& archive, VObj::IObject* page) override;

protected:
    void MapOldLayoutFlag(int32_t bit, uint32_t ownFlags) override {
        // The bit is a position from 0 to 31, stored as a mask: 3 becomes 8.
        Change([&] { options.layoutFlags.push_back({1u << bit, ownFlags}); });
    }
    void MapOldBlockFlag(int32_t bit, uint32_t ownFlags) override {
        Change([&] { options.blockFlags.push_back({1u << bit, ownFlags}); });
    }

private:
    /// Several hosts may use the loader at once.
    std::mutex lock;
    CLoadingOptions options;

    // The mutex isn't recursive, so an action must not call Change again.
    template <class Action>
    void Change(Action&& action) {
        const std::lock_guard guard(lock);
        action();
    }
};

}  // namespace Kavari::OldVersions::PL
