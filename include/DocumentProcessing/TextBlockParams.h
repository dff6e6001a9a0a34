#pragma once

#include <Kavari/OptionEnums.h>

#include <VObj/Archive/Params.h>

namespace DocumentProcessing {

/// "DocumentProcessing.TextBlockParams": what is found out of a text block before it is read.
struct CTextBlockParams {
    bool detectInversion = false;
    bool detectOrientation = false;
    /// Whether languages that the block does not seem to be written in are left out.
    bool filterLanguages = false;
    Kavari::TSkewCorrectionMode skewCorrection = Kavari::TSkewCorrectionMode::AccordingToPage;

    /// Version 0, the fields.
    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);
        archive.Serialize(detectInversion, detectOrientation, filterLanguages, skewCorrection);
    }
    friend bool operator==(const CTextBlockParams&, const CTextBlockParams&) = default;
};

using ITextBlockParams = VObj::TParams<CTextBlockParams>;

}  // namespace DocumentProcessing
