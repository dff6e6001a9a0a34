#pragma once

#include "Document/Records/BatchEvent.h"
#include "Foundation/Tools/Hashes.h"

#include <Kavari/IDocumentPageEvents.h>

namespace Kavari {

class IDocumentOptions;

/// The events of a page that say more than who and when. All are plain values and parts of its record.

using CPageHash = VeskTools::CMD5Context::Hash;

/// The last recognition. Only the event and the font detection mode are stored.
struct CBatchPageRecognitionEvent {
    CBatchEvent event;
    /// Given with the result; zeros without one.
    CPageHash firstValue{};
    CPageHash secondValue{};
    bool resultFlag = false;
    /// The page's own events when the result came, to see whether it has been edited since.
    CBatchEvent editEvent;
    CBatchEvent imageChangeEvent;
    int32_t recognitionCount = 0;
    TFontDetectionMode fontDetectionMode = TFontDetectionMode::None;

    /// Loading leaves what is not stored as it is.
    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CBatchPageRecognitionEvent&, const CBatchPageRecognitionEvent&) = default;
};

/// How the page was made.
struct CBatchPageCreateEvent {
    TPageCreationKind creationKind = TPageCreationKind::Unknown;
    VObj::CUnicodeString sourceFilePath;
    int32_t sourceFileIndex = -1;
    CSourceImageParams sourceImageParams;
    int32_t textLayerType = 0;
    CBatchEvent event;
    VObj::COptional<int32_t> storageMode;

    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CBatchPageCreateEvent&, const CBatchPageCreateEvent&) = default;
};

/// The last synthesis, with the hash of the options that it was made with; zeros for none.
struct CDocumentSynthesisEvent {
    CBatchEvent event;
    CPageHash hash{};

    void Serialize(VObj::CArchive& archive);
    friend bool operator==(const CDocumentSynthesisEvent&, const CDocumentSynthesisEvent&) = default;
};

/// Of what the synthesis options store.
CPageHash ComputeSynthesisHash(const IDocumentOptions& options);

}  // namespace Kavari
