/*
 * Declares the checker, which keeps the errors of its last check for GetErrors; the next check
 * replaces them, so read them before it.
 */
#pragma once

#include <Kavari/IOcrOptionsChecker.h>
#include <Kavari/OptionEnums.h>

namespace Kavari {

class COcrOptionsChecker final : public IOcrOptionsChecker {
public:
    bool CheckBlockOptions(const IOcrOptions& document, const INullableOcrOptions& block) override;
    bool CheckOptions(const IOcrOptions& options) override;
    VObj::CEnumSet<TOcrOptionsError> GetErrors() const override { return errors; }

private:
    VObj::CEnumSet<TOcrOptionsError> errors;
};

}  // namespace Kavari
