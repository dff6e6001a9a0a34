#pragma once

#include "Options/OptionsObject.h"
#include "Tools/KavariLibrary.h"

#include <Kavari/IDocumentOptions.h>

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

/// The host's default document options, from which every option class takes its
/// defaults.
const IDocumentOptions& DefaultDocumentOptions();

/// The registry row of an option class: an object created by name holds the
/// defaults.
template <class C>
constexpr VObj::CClassEntry OptionClass(const char16_t* name) {
    VObj::CClassEntry entry = VObj::Creatable<C>(name);
    entry.create = [] {
        EnsureKavariLibrary();
        VObj::CPtr<C> options = VObj::Make<C>();
        options->ResetToDefaults();
        return VObj::CPtr<VObj::IObject>(std::move(options));
    };
    return entry;
}

}  // namespace Kavari
