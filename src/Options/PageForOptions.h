#pragma once

#include <Kavari/GuidBasedIdentifier.h>
#include <Kavari/IDocumentPage.h>

namespace Kavari {

/// What the options ask of a page, beside what hosts see of it.
class IPageForOptions {
public:
    virtual CUniquePageId GetUniquePageId() const = 0;
    /// The languages that its texts were recognised in. The caller holds the page's lock.
    virtual VObj::CArray<VObj::CUnicodeString> GetOcrLanguageNames() const = 0;

protected:
    ~IPageForOptions() = default;
};

/// A page that is not of this library is an internal error.
inline const IPageForOptions& ForOptions(const IDocumentPage& page) {
    const auto* const own = dynamic_cast<const IPageForOptions*>(&page);
    VObj::Verify(own != nullptr);
    return *own;
}

}  // namespace Kavari
