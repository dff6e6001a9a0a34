#pragma once

#include <VObj/Base/Object.h>
#include <VObj/Errors/Messages.h>

/// Words: their forms, and dictionaries that users make.
namespace Morphology {

/// %0 is the word.
extern VOBJ_API const VObj::TError<1> ERR_MORPHOLOGY_UNUSABLE_WORD;

/// Words one after another, each with its weight from 1 to 100.
class IEnumWordForms : public virtual VObj::IObject {
public:
    virtual void Reset() = 0;
    /// False when there are no more.
    virtual bool Next(VObj::CUnicodeString& word, int32_t& weight) = 0;
};

enum class EDoubt : int32_t {
    /// Nobody can write the word: it is empty or holds control characters.
    Unusable = 1,
    /// The word consists of punctuation marks.
    NoLetters = 2,
};

/// Decides on doubtful words while a dictionary is compiled.
class ICompilingErrorHandler : public virtual VObj::IObject {
public:
    /// Answers whether to leave the word out. If not, an unusable word stops the compilation with
    /// ERR_MORPHOLOGY_UNUSABLE_WORD, and any other is taken.
    virtual bool OnError(VObj::CUnicodeStringView word, EDoubt doubt) = 0;
};

/// A compiled dictionary. One thread uses it at a time.
class IDictionary : public virtual VObj::IObject {
public:
    /// Adds all the words to the dictionary and its file, or none. A word that is there already gets
    /// the higher weight of the two.
    virtual void AddWords(IEnumWordForms& words, ICompilingErrorHandler& errors) = 0;
    /// 0 for a word that the dictionary lacks.
    virtual int32_t GetWeight(VObj::CUnicodeStringView word) const = 0;
    /// All words as they are now, in order.
    virtual VObj::CPtr<IEnumWordForms> GetWords() const = 0;
};

/// "MorphologyEngine.5". A process uses one, which "Kavari.MorphologyHolder" holds.
class IEngine : public virtual VObj::IObject {
public:
    virtual VObj::CUnicodeString GetUserDictionariesFolder() const = 0;
    /// Answers whether there is such a folder by now.
    virtual bool SetUserDictionariesFolder(VObj::CUnicodeStringView folder) = 0;
    virtual void SetCacheFolder(VObj::CUnicodeStringView folder) = 0;
    /// A request between a host and its engine. 0 when the engine does not know it.
    virtual int32_t ProcessRequest(int32_t request) = 0;

    /// Compiles the words into a file, whatever it held before. Languages are given by their ids.
    virtual void CreateDictionary(uint16_t language, IEnumWordForms& words, VObj::CUnicodeStringView path,
                                  ICompilingErrorHandler& errors) = 0;
    /// Null when the file's dictionary is one of another language.
    virtual VObj::CPtr<IDictionary> OpenDictionary(uint16_t language, VObj::CUnicodeStringView path) = 0;

    /// To be called last, before the process ends.
    virtual void ShutDown() = 0;
};

}  // namespace Morphology
