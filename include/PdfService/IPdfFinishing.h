#pragma once

#include <Export/PdfParams.h>

#include <VObj/Files/BaseFile.h>

#include <functional>

namespace PdfService {

/// How a finished file lies on the disk.
struct CPdfFinish {
    /// Readers can show the first page while the others are still on their way.
    bool isLinearized = false;
    /// Packs small objects together, which versions before 1.5 and PDF/A-1 don't allow.
    bool packsObjects = false;
    /// None leaves the file open to everybody.
    VObj::COptional<Export::CPdfSecurity> security;
};

/// "PdfService.Finishing": writes whole PDF files anew. Any thread may use it.
class IPdfFinishing : public virtual VObj::IObject {
public:
    /// From 0 to 100; may throw to cancel.
    using CProgress = std::function<void(int32_t percent)>;

    /// The source is one of this engine's. The target is empty, and without use after an exception.
    virtual void Finish(VObj::CBaseFile& source, VObj::CBaseFile& target, const CPdfFinish& finish,
                        const CProgress& progress) = 0;
    /// All pages of several files, in their order, with their bookmarks, tags and attached files. Title, author and the
    /// like are those of the first one. The merged file names a standard only if all of them name the same. They may
    /// come from anywhere; one that can't be read raises ERR_IMAGE_NOT_READABLE or ERR_IMAGE_PASSWORD_NEEDED.
    virtual void Merge(const VObj::CArray<VObj::CUnicodeString>& files, VObj::CBaseFile& target,
                       const CPdfFinish& finish, const CProgress& progress) = 0;
};

}  // namespace PdfService
