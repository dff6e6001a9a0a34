#pragma once

#include <VObj/Base/Text.h>

#include <set>

namespace Kavari {

/// A set of language ids that a short text names, such as "English @Chinese": a language, or after
/// "@" all variants of one. "@ALL" is every language.
class CLanguageIdSet {
public:
    CLanguageIdSet() = default;
    /// A text that does not parse is an internal error.
    explicit CLanguageIdSet(VObj::CUnicodeStringView text);

    /// Replaces the content. At the first unknown name it answers false and keeps what stood before.
    bool Parse(VObj::CUnicodeStringView text);

    bool Has(uint16_t id) const { return ids.contains(id); }
    const std::set<uint16_t>& Ids() const noexcept { return ids; }

private:
    std::set<uint16_t> ids;

    bool AddNamed(VObj::CUnicodeStringView token);
};

}  // namespace Kavari
