#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Base/Text.h>

namespace Export {

/// "Export.PdfDateTimeHelper"
class IPdfDateTimeHelper : public virtual VObj::IObject {
public:
    /// Whether the text is a date as PDF files write it: "D:20240229123000+01'00'", or less of it from the end, down to
    /// the year. "D:" may be missing.
    virtual bool IsDate(VObj::CUnicodeStringView text) const = 0;
};

}  // namespace Export
