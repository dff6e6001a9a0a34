#pragma once

#include "Recognition/Texts/TextEngine.h"
#include "Recognition/Texts/TextReader.h"

#include <mutex>
#include <set>

namespace Recognition {

/// Among the variables of a text's parameters: its lines run from above to below.
inline constexpr std::pair<const char*, const char*> RunsDownwards{"tessedit_pageseg_mode", "5"};

/// How sure the network that has learned both is that a sign, drawn by itself as such networks need it, is no letter.
int32_t MeasurePicture(PIX* sign);

class CRecognizerSession : public Ocr::IRecognizerSession {
public:
    explicit CRecognizerSession(int32_t threads = 1) : threadCount(threads) {}

    /// Where the parameters stand among those that the session has seen.
    uint32_t GetParamsId(const Recognizer::CRecognizerParams& params) override;
    uint32_t ChangeLanguages(uint32_t id, VObj::CArray<Kavari::CRecognitionLanguage> languages) override;
    /// Engines are shared by all sessions, and kept by the process as far as its memory policy goes.
    void ReleaseParams(uint32_t) override {}
    void AddWordForms(uint32_t id, Morphology::IEnumWordForms& words) override;
    void ClearWordForms(uint32_t id) override;
    /// Borrows an engine when it is first asked.
    Ocr::CDictionary GetDictionary(uint32_t id, int32_t script) override;
    int32_t GetThreadCount() const override { return threadCount; }

    VObj::CArray<Ocr::CCharacterCandidate> ReadCharacter(const Image::IImage& image, int32_t resolution,
                                                         uint32_t id) override;
    VObj::CArray<Ocr::CFoundText> FindTexts(const Ocr::CPreparedPixels& page, const VObj::CRect& part,
                                            uint32_t id) override;
    VObj::COptional<Ocr::COrientation> DetectOrientation(const Ocr::CPreparedPixels& page) override;
    VObj::COptional<TextLayout::CRecognizedText> Read(const Ocr::CPreparedPixels& page,
                                                      const VObj::CArray<VObj::CRect>& lines, uint32_t id, bool isCell,
                                                      const Ocr::CProgress& progress) override;

    /// How texts in some languages are read.
    struct CReading {
        std::shared_ptr<const Recognizer::CRecognizerParams> params;
        CEngineSetup setup;
        CModelLanguages languages;
        /// Whether there are letters that look like boxes to tick.
        bool hasSquareLetters = false;
        bool hasWideMarks = false;
        bool mayRunToLeft = false;
        /// Whether its signs are told by their shapes.
        bool HasPlainLetters() const { return !hasSquareLetters && !mayRunToLeft; }
        /// Whether lines run from above to below, and there is a model for that.
        bool runsDownwards = false;
        /// Chinese or Japanese, if all other languages are Latin ones; or -1.
        int32_t scriptBesideLatin = -1;
    };

private:
    struct CParams {
        VObj::CBytes stored;
        /// The parameters that these are for other languages of, and have their words from.
        VObj::COptional<uint32_t> origin;
        std::shared_ptr<const Recognizer::CRecognizerParams> values;
        /// What was added for them.
        std::set<VObj::CUnicodeString> words;
        /// By the script that they are confined to, each made when it is first needed.
        VObj::CMap<int32_t, CReading> readings;
    };
    const int32_t threadCount;
    /// For what threads that read at once may all need to make.
    std::mutex mutex;
    /// Never moved nor removed.
    VObj::CArray<std::unique_ptr<CParams>> knownParams;

    uint32_t FindParams(const Recognizer::CRecognizerParams& params, VObj::COptional<uint32_t> origin);
    CParams& GetParams(uint32_t id);
    /// Stays valid until the words change.
    const CReading& Prepare(uint32_t id, int32_t script);
    static void AddModels(CReading& reading, int32_t script);
    static VObj::CString JoinWords(const CParams& params);
};

class CMultithreadRecognizerSessionCreator final : public Ocr::IMultithreadRecognizerSessionCreator {
public:
    VObj::CPtr<Ocr::IRecognizerSession> CreateSession(int32_t threadCount, bool useStablePlanner) override;
};

class CRecognizerInfo final : public Ocr::IRecognizerInfo {
public:
    /// The character itself.
    VObj::CArray<VObj::CUnicodeString> GetCharacterTexts(char32_t code) const override;
    void SetCacheFactor(double factor) override { SetEngineCacheFactor(factor); }
    bool IsVariable(const VObj::CString& name, const VObj::CString& value) const override {
        return IsEngineVariable(name, value);
    }
};

}  // namespace Recognition
