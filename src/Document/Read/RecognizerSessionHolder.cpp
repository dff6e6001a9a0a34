#include "Document/Read/RecognizerSessionHolder.h"

#include "Library/KavariOptions.h"
#include "Options/Translators/OcrOptionsTranslator.h"

#include <Kavari/IDebugOptions.h>

#include <VObj/Archive/StoredObjects.h>

namespace Kavari {

namespace {

constexpr VObj::CUnicodeStringView MultithreadCreator = u"MultithreadRecognizerSessionCreator";

VObj::CPtr<Ocr::IRecognizerSession> CreateRecognizerSession(const CRecognizerSessionParams& params) {
    if (params.sessionClassName == MultithreadCreator) {
        return VObj::CreateObject<Ocr::IMultithreadRecognizerSessionCreator>(params.sessionClassName)
            ->CreateSession(params.threadCount, params.usesStablePlanner);
    }
    return VObj::CreateObject<Ocr::IRecognizerSession>(params.sessionClassName);
}

Recognizer::CRecognizerParams MakeRecognizerParams(IDocumentOptions& options, bool allowsOnlyPdfText) {
    return COcrOptionsTranslator(VObj::CPtr<IDocumentOptions>(&options)).CreateRecognizerParams(allowsOnlyPdfText);
}

/// Tells the session the words, and notes them down. Words that come again keep one entry.
void AddWords(Ocr::IRecognizerSession& session, CRecognizerDictionaries& dictionaries,
              const Recognizer::CRecognizerParams& params, CEnumWordForms words) {
    const uint32_t id = session.GetParamsId(params);
    session.AddWordForms(id, words);
    auto& record = dictionaries[id];
    if (!record) {
        record = VObj::Make<CRecognizerSessionDictionaryData>();
        record->params = params;
    }
    words.Reset();
    VObj::CUnicodeString word;
    int32_t weight = 0;
    while (words.Next(word, weight)) {
        record->words->AddWordForm(word, weight);
    }
}

}  // namespace

CRecognizerSessionParams GetRecognizerSessionParams(const IDocumentOptions& options) {
    const auto attributes = options.GetAttributes();
    if (attributes.Has(TDocumentOptions::UseMultithreadRecognizer)) {
        return {.sessionClassName = VObj::CUnicodeString(MultithreadCreator),
                .threadCount = options.GetRecognizerThreadsCount(),
                .usesStablePlanner = attributes.Has(TDocumentOptions::UseMultithreadRecognizerStablePlanner)};
    }
    return {.sessionClassName = GetRecognizerSessionClassName()};
}

VObj::CUnicodeString GetRecognizerSessionClassName() {
    const bool usesBrisca = VObj::CreateObject<IDebugOptions>(u"Kavari.DebugOptionsClass")
                                ->GetAttributes()
                                .Has(TDebugOptions::UseBriscaRecognizerSessionParams);
    return usesBrisca ? u"Brisca.RecognizerSession" : u"RecognizerSession";
}

void CRecognizerSessionDictionaryData::Serialize(VObj::CArchive& archive) {
    archive.Serialize(params, words);
    archive.Check(words != nullptr);
}

void CRecognizerSessionHolder::ReleaseSession() {
    session = nullptr;
    dictionaries.clear();
}

void CRecognizerSessionHolder::SetMemoryPolicy(TRecognizerSessionMemoryPolicy newPolicy) {
    if (policy == newPolicy) {
        return;
    }
    policy = newPolicy;
    if (GetEffectiveMemoryPolicy() != TRecognizerSessionMemoryPolicy::Keep) {
        session = nullptr;
    }
}

TRecognizerSessionMemoryPolicy CRecognizerSessionHolder::GetEffectiveMemoryPolicy() const {
    if (policy != TRecognizerSessionMemoryPolicy::EngineDefault) {
        return policy;
    }
    const auto engine = GetKavariOptions()->GetMemoryConsumptionPolicy();
    const bool savesMemory = engine == TMemoryConsumptionPolicy::Minimal || engine == TMemoryConsumptionPolicy::Low;
    return savesMemory ? TRecognizerSessionMemoryPolicy::ReleaseEachPage : TRecognizerSessionMemoryPolicy::Keep;
}

Ocr::IRecognizerSession& CRecognizerSessionHolder::GetSession() {
    if (!session) {
        MakeSession(dictionaries);
    }
    return *session;
}

/// A new session has other ids, so the words are noted down anew.
void CRecognizerSessionHolder::MakeSession(const CRecognizerDictionaries& knownWords) {
    const VObj::CPtr<Ocr::IRecognizerSession> made = CreateRecognizerSession(params);
    CRecognizerDictionaries told;
    for (const auto& [oldId, data] : knownWords) {
        AddWords(*made, told, data->params, *data->words);
    }
    session = made;
    dictionaries = std::move(told);
}

VObj::CPtr<CDocumentProcessingSession> CRecognizerSessionHolder::CreatePageSession(
    CStoredPageId key, CDocumentProcessingSession::CSourcePage source,
    const VObj::CPtr<ImageDocument::IImageDocument>& image) {
    const TRecognizerSessionMemoryPolicy effective = GetEffectiveMemoryPolicy();
    if (effective == TRecognizerSessionMemoryPolicy::ReleaseEachPage ||
        (effective == TRecognizerSessionMemoryPolicy::ReleaseOnKeyChange && key != lastKey)) {
        session = nullptr;
    }
    GetSession();
    lastKey = key;
    return VObj::Make<CDocumentProcessingSession>(image, std::move(source), session);
}

void CRecognizerSessionHolder::OnPageReleased() {
    if (GetEffectiveMemoryPolicy() == TRecognizerSessionMemoryPolicy::ReleaseEachPage) {
        session = nullptr;
    }
}

void CRecognizerSessionHolder::RegisterWordForms(IDocumentOptions& options, bool allowsOnlyPdfText,
                                                 std::span<const VObj::CUnicodeString> words,
                                                 std::span<const int32_t> weights) {
    CEnumWordForms list;
    list.AddWordList(words, weights);
    AddWords(GetSession(), dictionaries, MakeRecognizerParams(options, allowsOnlyPdfText), std::move(list));
}

void CRecognizerSessionHolder::UnregisterWordForms(IDocumentOptions& options, bool allowsOnlyPdfText) {
    const uint32_t id = GetSession().GetParamsId(MakeRecognizerParams(options, allowsOnlyPdfText));
    GetSession().ClearWordForms(id);
    dictionaries.erase(id);
}

void CRecognizerSessionHolder::ImportDictionaryData(const CRecognizerDictionaries& imported) {
    MakeSession(imported);
}

}  // namespace Kavari
