/*
 * Gives IPdfFinishing its implementation: Finish takes one source file, Merge a list of strings,
 * and both take a target, a finish and a progress.
 */
#pragma once

#include <PdfService/IPdfFinishing.h>

namespace PdfService {

class CPdfFinishing final : public IPdfFinishing {
public:
    void Finish(VObj::CBaseFile& source, VObj::CBaseFile& target, const CPdfFinish& finish,
                const CProgress& progress) override;
    void Merge(const VObj::CArray<VObj::CUnicodeString>& files, VObj::CBaseFile& target, const CPdfFinish& finish,
               const CProgress& progress) override;
};

}  // namespace PdfService
