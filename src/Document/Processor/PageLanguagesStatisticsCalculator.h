#pragma once

#include "Document/Processor/DetectedTextLanguages.h"

#include <Kavari/IDocumentOptions.h>
#include <Kavari/IOcrLanguage.h>
#include <TextLayout/Paragraph.h>

#include <bitset>

namespace Kavari {

class CBatchPage;

/// Counts the words of recognised texts by the languages that the recogniser took them for. Only words with letters of
/// the languages that a text was to be read in count.
class CPageLanguagesStatisticsCalculator {
public:
    /// With `onlyDetected`, texts whose language nobody had to find out are left out.
    CPageLanguagesStatisticsCalculator(VObj::CPtr<IDocumentOptions> documentOptions, bool onlyDetected)
        : options(std::move(documentOptions)), countsOnlyDetected(onlyDetected) {}

    /// The page must be held.
    void AddPage(CBatchPage& page);
    VObj::CPtr<IDetectedTextLanguagesStatistics> GetStatistics() const {
        return VObj::Make<CDetectedTextLanguagesStatistics>(counts);
    }

private:
    using CAlphabet = std::bitset<0x10000>;

    const VObj::CPtr<IDocumentOptions> options;
    const bool countsOnlyDetected;
    VObj::CMap<VObj::CUnicodeString, int32_t> counts;
    /// Most texts are read in the same language: that of the last one, null before the first, and its letters.
    VObj::CPtr<const IOcrLanguage> lastLanguage;
    CAlphabet alphabet;

    void UseLanguage(const IOcrLanguage& language);
    void AddWords(const TextLayout::CRecognizedPlace& place, int32_t length);
};

}  // namespace Kavari
