#pragma once

#include "OptionKernel/DebugOption/DebugOptionParser.h"

namespace Kw {
class ITaskOptions;
}

namespace Kavari {

/// What the configurable objects of the library share: the document options ("Options") and the
/// engine options ("Library") derive from it beside their own interface.
class CKeyValueConfigurable : public virtual IKeyValueConfigurable {
public:
    CKeyValues ApplyTaskOptionsText(VObj::CUnicodeStringView text) override;
    CKeyValues ApplyKeyValues(const CKeyValues& pairs) override { return parser.ApplyKeyValues(pairs); }
    CKeyValues ApplyHostKeyValues() override;
    CKeyValues GetChangedKeyValues() override { return parser.GetChangedKeyValues(); }

protected:
    /// `settings` is the derived object itself, as the root of its tree.
    CKeyValueConfigurable(IDebugOptionObject& settings, VObj::CUnicodeStringView name) : parser(settings, name) {}

private:
    CDebugOptionParser parser;

    CKeyValues ApplyTaskOptions(const Kw::ITaskOptions& options);
};

}  // namespace Kavari
