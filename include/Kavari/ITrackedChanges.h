#pragma once

#include <Export/IExporter.h>

/// Exports that show what was changed in their texts.
namespace Kavari {

/// The host's: what was changed between two places of a document.
class ITrackedChangesSource : public virtual VObj::IObject {
public:
    virtual VObj::CArray<Export::CTrackedChange> GetTrackedChanges(const Export::CTextPosition& from,
                                                                   const Export::CTextPosition& to) = 0;
};

VOBJ_ENUM(TIntroLineStyle, 1, Bold);

/// "Kavari.TrackChangesIntroPage": a page that goes before such a text, made line by line.
class ITrackChangesIntroPage : public virtual VObj::IObject {
public:
    // For all lines, at whatever time they are set. The size is in points.
    virtual void SetFont(VObj::CUnicodeStringView name, int32_t size) = 0;
    virtual void SetLanguage(uint16_t languageId) = 0;

    /// What follows begins a new paragraph.
    virtual void AddBreak() = 0;
    /// An empty text is an internal error.
    virtual void AddLine(VObj::CUnicodeStringView text, VObj::CEnumSet<TIntroLineStyle> styles) = 0;
};

}  // namespace Kavari
