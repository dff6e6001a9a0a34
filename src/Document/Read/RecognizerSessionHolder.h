#pragma once

#include "Document/Read/DocumentProcessingSession.h"
#include "Options/UserFiles/EnumWordForms.h"

#include <Kavari/IRecognizerSessionHolder.h>
#include <Ocr/IRecognizerSession.h>

namespace Kavari {

/// Which recogniser is made, and how many threads it uses.
struct CRecognizerSessionParams {
    VObj::CUnicodeString sessionClassName = u"RecognizerSession";
    int32_t threadCount = 0;
    bool usesStablePlanner = false;

    friend bool operator==(const CRecognizerSessionParams&, const CRecognizerSessionParams&) = default;
};

CRecognizerSessionParams GetRecognizerSessionParams(const IDocumentOptions& options);
/// That of a recogniser with one thread, as the debug options choose it.
VObj::CUnicodeString GetRecognizerSessionClassName();

/// "Kavari.RecognizerSessionDictionaryData": the words that were registered for one set of parameters.
class CRecognizerSessionDictionaryData final : public VObj::IObject {
public:
    Recognizer::CRecognizerParams params;
    VObj::CPtr<CEnumWordForms> words = VObj::Make<CEnumWordForms>();

    /// The parameters, the words with the name of their class.
    void Serialize(VObj::CArchive& archive) override;
};
/// By the recogniser's id of the parameters.
using CRecognizerDictionaries = VObj::CMap<uint32_t, VObj::CPtr<CRecognizerSessionDictionaryData>>;

class CRecognizerSessionHolder final : public IRecognizerSessionHolder {
public:
    explicit CRecognizerSessionHolder(CRecognizerSessionParams usedParams = {}) : params(std::move(usedParams)) {}

    void ReleaseSession() override;
    TRecognizerSessionMemoryPolicy GetMemoryPolicy() const override { return policy; }
    void SetMemoryPolicy(TRecognizerSessionMemoryPolicy newPolicy) override;
    void RegisterWordForms(IDocumentOptions& options, bool allowsOnlyPdfText,
                           std::span<const VObj::CUnicodeString> words, std::span<const int32_t> weights) override;
    void UnregisterWordForms(IDocumentOptions& options, bool allowsOnlyPdfText) override;

    /// The session of a page, by whose key the recogniser may be kept.
    VObj::CPtr<CDocumentProcessingSession> CreatePageSession(CStoredPageId key,
                                                             CDocumentProcessingSession::CSourcePage source,
                                                             const VObj::CPtr<ImageDocument::IImageDocument>& image);
    /// Nobody works on a page now.
    void OnPageReleased();

    /// All registered words, for a recogniser in another process or document.
    const CRecognizerDictionaries& GetDictionaryData() const noexcept { return dictionaries; }
    /// Begins anew with these words.
    void ImportDictionaryData(const CRecognizerDictionaries& imported);

private:
    const CRecognizerSessionParams params;
    /// Null until it is needed.
    VObj::CPtr<Ocr::IRecognizerSession> session;
    TRecognizerSessionMemoryPolicy policy = TRecognizerSessionMemoryPolicy::EngineDefault;
    CStoredPageId lastKey{};
    /// What the session was told, or is told as soon as it is made.
    CRecognizerDictionaries dictionaries;

    /// Never `EngineDefault`.
    TRecognizerSessionMemoryPolicy GetEffectiveMemoryPolicy() const;
    Ocr::IRecognizerSession& GetSession();
    void MakeSession(const CRecognizerDictionaries& knownWords);
};

}  // namespace Kavari
