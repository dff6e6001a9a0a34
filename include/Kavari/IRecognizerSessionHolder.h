#pragma once

#include <Kavari/IDocumentOptions.h>

#include <span>

namespace Kavari {

/// When the recogniser of a document lets go of the languages and dictionaries that it has loaded. It is told the
/// registered words again when it is next needed. Hosts know the numbers.
///
///     EngineDefault        as the engine's options say
///     ReleaseEachPage      after each page
///     ReleaseOnKeyChange   when another page follows
///     Keep                 never by itself
VOBJ_ENUM(TRecognizerSessionMemoryPolicy, 4, EngineDefault, ReleaseEachPage, ReleaseOnKeyChange, Keep);

/// "Kavari.RecognizerSessionHolder": the recogniser of a document, for all its pages. One thread at a time uses it.
class IRecognizerSessionHolder : public virtual VObj::IObject {
public:
    /// Also forgets the registered words.
    virtual void ReleaseSession() = 0;
    virtual TRecognizerSessionMemoryPolicy GetMemoryPolicy() const = 0;
    virtual void SetMemoryPolicy(TRecognizerSessionMemoryPolicy policy) = 0;

    /// Adds words that may occur in texts read with these options. There are as many weights, from 1 to 100, as words,
    /// or none.
    virtual void RegisterWordForms(IDocumentOptions& options, bool allowsOnlyPdfText,
                                   std::span<const VObj::CUnicodeString> words, std::span<const int32_t> weights) = 0;
    virtual void UnregisterWordForms(IDocumentOptions& options, bool allowsOnlyPdfText) = 0;
};

}  // namespace Kavari
