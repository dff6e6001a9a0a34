#pragma once

#include <Kavari/Array.h>

#include <VObj/Base/Text.h>

namespace Kavari {

/// Advice for the user about a page. It never changes.
class IDocumentPageWarning : public virtual VObj::IObject {
public:
    /// Hosts know the numbers; 8 is a corrected resolution.
    virtual int32_t GetType() const = 0;
    /// 1 for a hint, 2 for a warning.
    virtual int32_t GetSeverity() const = 0;
    virtual VObj::CUnicodeString GetText() const = 0;
};

/// The warnings of a page, as they are when asked for. Whoever changes them holds the page's lock.
class IDocumentPageWarnings : public IArray<IDocumentPageWarning> {
public:
    virtual void RemoveAt(int32_t index) = 0;
    virtual void RemoveAll() = 0;
    /// An empty text is an internal error.
    virtual void Add(VObj::CUnicodeStringView text) = 0;
};

}  // namespace Kavari
