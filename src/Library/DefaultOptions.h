#pragma once

#include "Library/KavariLibrary.h"
#include "OptionKernel/OptionsObject.h"

#include <Kavari/IDocumentOptions.h>

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

/// The host's default document options, from which every option class takes its
/// defaults.
const IDocumentOptions& DefaultDocumentOptions();

/// Options that nothing was put into yet, not even defaults. `Options/DocumentOptions.cpp` has it, so that the defaults
/// can be made without asking for themselves.
VObj::CPtr<IDocumentOptions> MakeEmptyDocumentOptions();

enum class EFirstValues { Defaults, BuiltIn };

/// The registry row of an option class, whose objects created by name hold the
/// defaults unless it says otherwise.
template <class C, EFirstValues FirstValues = EFirstValues::Defaults>
constexpr VObj::CClassEntry OptionClass(const char16_t* name) {
    VObj::CClassEntry entry = VObj::Creatable<C>(name);
    entry.create = [] {
        EnsureKavariLibrary();
        VObj::CPtr<C> options = VObj::Make<C>();
        if constexpr (FirstValues == EFirstValues::Defaults) {
            options->ResetToDefaults();
        }
        return VObj::CPtr<VObj::IObject>(std::move(options));
    };
    return entry;
}

}  // namespace Kavari
