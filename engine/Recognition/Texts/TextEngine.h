#pragma once

#include "Recognition/Page/Pix.h"

#include <Ocr/IRecognizerSession.h>

#include <tesseract/baseapi.h>

namespace Recognition {

/// All that an engine is made with; it cannot be changed later.
struct CEngineSetup {
    /// Where the models are.
    VObj::CString folder;
    /// The first one leads.
    VObj::CArray<VObj::CString> models;
    /// Those that are known beside the models' dictionaries, one a line.
    VObj::CString words;
    /// The engine's own, by name.
    VObj::CMap<VObj::CString, VObj::CString> variables;
    /// The model of orientations is of an older kind than those of languages.
    tesseract::OcrEngineMode kind = tesseract::OEM_LSTM_ONLY;

    friend auto operator<=>(const CEngineSetup&, const CEngineSetup&) = default;
};

/// What the model of orientations says of a page.
struct COrientation {
    /// How many quarters clockwise set it upright; nothing when that is not sure.
    VObj::COptional<int32_t> quarters;
    /// By the name that the model has for it.
    VObj::CString script;
    bool isSureOfScript = false;
};

/// Takes a page for dark letters on light paper, whatever share of it is black. The library would turn one round that
/// is mostly covered.
class CTesseract final : public tesseract::TessBaseAPI {
public:
    /// What is read from now on.
    void SetPage(const Ocr::CPreparedPixels& page, const VObj::CRect& part);

protected:
    bool Threshold(PIX** binary) override;

private:
    bool isMostlyBlack = false;
};

/// Tesseract with some models, for one thread at a time. Rectangles are those of the pixels that were given last.
class CTextEngine {
public:
    /// The models must be there.
    explicit CTextEngine(const CEngineSetup& setup);

    /// Takes a copy. The part must lie inside the pixels and not be empty.
    void SetPage(const Ocr::CPreparedPixels& page, const VObj::CRect& part, tesseract::PageSegMode mode);
    /// Null for a page without blocks.
    std::unique_ptr<tesseract::PageIterator> FindLayout();
    /// Null when it was stopped.
    std::unique_ptr<tesseract::ResultIterator> Read(const Ocr::CProgress& progress);
    /// How sure it is of the words that it has read, in percent; 0 if there are none.
    int32_t GetConfidence() { return api.MeanTextConf(); }
    /// Whether the dictionary of its first model has a word.
    bool Knows(VObj::CUnicodeStringView word) const { return api.IsValidWord(VObj::ToUtf8(word).c_str()) != 0; }
    /// Only with the model of orientations. Nothing when there is no text.
    VObj::COptional<COrientation> DetectOrientation();
    /// Forgets the page.
    void Clear() { api.Clear(); }

private:
    CTesseract api;
};

/// Engines are kept between pages, as it takes a tenth of a second to make one. Whoever borrows one has it alone.
class CEngineLease {
public:
    explicit CEngineLease(CEngineSetup engineSetup);
    CEngineLease(const CEngineLease&) = delete;
    CEngineLease& operator=(const CEngineLease&) = delete;
    ~CEngineLease();

    CTextEngine& operator*() const { return *engine; }
    CTextEngine* operator->() const { return engine.get(); }

private:
    CEngineSetup setup;
    std::unique_ptr<CTextEngine> engine;
};

/// How many engines are kept while nobody uses them, against one for each processor.
void SetEngineCacheFactor(double factor);

/// Whether engines have a variable of this name that may have this value.
bool IsEngineVariable(const VObj::CString& name, const VObj::CString& value);

}  // namespace Recognition
