#pragma once

#include <Kavari/Array.h>

#include <VObj/Base/Values.h>

namespace Kavari {

/// "Kavari.DetectedTextLanguage"
class IDetectedTextLanguage : public virtual VObj::IObject {
public:
    /// That of the language database.
    virtual const VObj::CUnicodeString& GetLanguageName() const = 0;
    /// How many words.
    virtual int32_t GetScore() const = 0;
};

/// "Kavari.DetectedTextLanguagesStatistics": the languages of some texts. They come from the highest score to the
/// lowest, as long as no score has grown since.
class IDetectedTextLanguagesStatistics : public IArray<const IDetectedTextLanguage> {
public:
    /// A language that is there already keeps its place, and its score grows.
    virtual void AddLanguage(VObj::CUnicodeStringView name, int32_t score) = 0;
    /// Adds all languages of the other one, also those that are here already.
    virtual void AddStatistics(const IDetectedTextLanguagesStatistics& other) = 0;
};

}  // namespace Kavari
