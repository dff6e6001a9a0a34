#pragma once

#include <Image/IImage.h>
#include <Morphology/IEngine.h>
#include <Recognizer/Params.h>
#include <TextLayout/RecognizedText.h>

#include <functional>

namespace Ocr {

/// Hears how much is done, from 0 to 100, or is only asked with -1; false to stop. What it throws reaches the caller.
using CProgress = std::function<bool(int32_t percent)>;

/// Whether a language has a word.
using CDictionary = std::function<bool(VObj::CUnicodeStringView)>;

/// One reading of a single character.
struct CCharacterCandidate {
    char32_t code = 0;
    /// The higher, the likelier.
    int16_t weight = 0;
    /// Whether it is worth showing on its own.
    bool isLikely = false;
};

/// Grey or black-and-white pixels, upright and prepared for reading: dark letters, and white all around them.
struct CPreparedPixels {
    Image::CPixels pixels;
    /// In dots per inch.
    int32_t resolution = 300;
    /// 0, Latin, to 13: texts are read only in those of their languages that are written so, if there are any. -1 for
    /// all of them.
    int32_t script = -1;
    /// For `FindTexts`: none runs from above to below.
    bool isHorizontal = false;
};

/// Lines that stand together.
struct CFoundText {
    VObj::CRect rect;
    /// From the first to the last.
    VObj::CArray<VObj::CRect> lines;
    /// That many quarters clockwise set a text upright that stands sideways on its page.
    int32_t quarters = 0;
    /// Letter below letter.
    bool runsDownwards = false;
};

/// Which way up a text stands, whatever its script.
struct COrientation {
    /// That many quarters clockwise set it upright; nothing when it is not sure.
    VObj::COptional<int32_t> quarters;
    /// 0, Latin, to 13; -1 when it is not sure.
    int32_t script = -1;
    /// The same, however unsure it is.
    int32_t likelyScript = -1;
};

/// "RecognizerSession" and "Brisca.RecognizerSession": reads texts. It knows sets of parameters by ids, which are the
/// same for equal parameters. One thread at a time uses a session, except for `Read`; different sessions don't disturb
/// each other.
class IRecognizerSession : public virtual VObj::IObject {
public:
    virtual uint32_t GetParamsId(const Recognizer::CRecognizerParams& params) = 0;
    /// The same parameters, with the words that were added for them, but for other languages. Words that were added for
    /// equal parameters stay apart.
    virtual uint32_t ChangeLanguages(uint32_t id, VObj::CArray<Kavari::CRecognitionLanguage> languages) = 0;
    /// Nothing will be read with the parameters for now. Their id stays, and so do the words added for it.
    virtual void ReleaseParams(uint32_t id) = 0;
    /// Adds to the words that are known beside the dictionaries of the languages.
    virtual void AddWordForms(uint32_t id, Morphology::IEnumWordForms& words) = 0;
    virtual void ClearWordForms(uint32_t id) = 0;
    /// That of the first language that texts of a script, or of any with -1, are read in. For one thread.
    virtual CDictionary GetDictionary(uint32_t id, int32_t script) = 0;

    /// How many threads may read at once.
    virtual int32_t GetThreadCount() const = 0;

    // What needs a language raises ERR_RECOGNIZER_NO_MODEL when it has no model here.

    /// What the only character of an image may be, in any order.
    virtual VObj::CArray<CCharacterCandidate> ReadCharacter(const Image::IImage& image, int32_t resolution,
                                                            uint32_t id) = 0;
    /// Finds the texts inside a part of the pixels, in reading order.
    virtual VObj::CArray<CFoundText> FindTexts(const CPreparedPixels& page, const VObj::CRect& part, uint32_t id) = 0;
    /// Nothing when it cannot be told.
    virtual VObj::COptional<COrientation> DetectOrientation(const CPreparedPixels& page) = 0;
    /// Reads one block, given by its lines or, where these are not known, by its own rectangle; all else is covered. A
    /// cell of a table lies close to its lines and gets no margin. Nothing when it was stopped.
    virtual VObj::COptional<TextLayout::CRecognizedText> Read(const CPreparedPixels& page,
                                                              const VObj::CArray<VObj::CRect>& lines, uint32_t id,
                                                              bool isCell, const CProgress& progress) = 0;
};

/// "MultithreadRecognizerSessionCreator"
class IMultithreadRecognizerSessionCreator : public virtual VObj::IObject {
public:
    /// A session that reads with several threads; below 1 the machine decides on their number. The texts are the same
    /// with any number of them, whether or not a stable planner is asked for.
    virtual VObj::CPtr<IRecognizerSession> CreateSession(int32_t threadCount, bool useStablePlanner) = 0;
};

/// "TypographicRecognizerInfo"
class IRecognizerInfo : public virtual VObj::IObject {
public:
    /// The texts that a character's code stands for.
    virtual VObj::CArray<VObj::CUnicodeString> GetCharacterTexts(char32_t code) const = 0;
    /// How much the process keeps ready between pages, against the usual amount; 0 for nothing.
    virtual void SetCacheFactor(double factor) = 0;
    /// Whether the recogniser has a variable of this name that may have this value.
    virtual bool IsVariable(const VObj::CString& name, const VObj::CString& value) const = 0;
};

}  // namespace Ocr
