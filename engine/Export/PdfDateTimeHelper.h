/*
 * Tells whether a text is a date as PDF files write it, and keeps no state.
 */
#pragma once

#include <Export/IPdfDateTimeHelper.h>

namespace Export {

class CPdfDateTimeHelper final : public IPdfDateTimeHelper {
public:
    bool IsDate(VObj::CUnicodeStringView text) const override;
};

}  // namespace Export
