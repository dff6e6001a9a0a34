#pragma once

#include "Recognition/Texts/FileText.h"

#include <ImageDocument/IImageDocument.h>
#include <Ocr/IRecognizerSession.h>

namespace Recognition {

/// What a session keeps of its page.
class CPage {
public:
    /// The source is the page of a PDF file, or null.
    CPage(VObj::CPtr<ImageDocument::IImageDocument> pageDocument, VObj::CPtr<VObj::IObject> pageSource,
          VObj::CPtr<Ocr::IRecognizerSession> pageRecognizer)
        : document(std::move(pageDocument)), source(std::move(pageSource)), recognizer(std::move(pageRecognizer)) {}

    const ImageDocument::IImageDocument& GetDocument() const { return *document; }
    Ocr::IRecognizerSession& GetRecognizer() const { return *recognizer; }
    const CCleanPage& GetClean();
    /// Places of the document's picture with coloured ink, which may be stamps or written by hand.
    const VObj::CArray<VObj::CRect>& GetMarks() {
        GetClean();
        return marks;
    }
    /// Places of the document's picture where coloured ink was taken off black letters.
    const VObj::CArray<VObj::CRect>& GetStamps() {
        GetClean();
        return stamps;
    }
    /// How many quarters clockwise set the page upright. That is told by the script of its text, so the languages
    /// matter; they do so for the first call.
    int32_t FindTurn(const Recognizer::CRecognizerParams& params);
    /// Upright and level. Nothing is looked for on a picture that was set upright before.
    const CStraightPage& GetStraight(const Recognizer::CRecognizerParams& params);
    /// Null for a page without one.
    const CFileText* GetFileText(const Recognizer::CRecognizerParams& params);
    /// As far as the page was prepared; it may lie on its side.
    CStraightPage GetPrepared();
    /// 0, Latin, to 13, or -1.
    int32_t GetScript();
    /// The same without being sure of more than which way up its letters stand.
    int32_t GetLikelyScript();
    /// As `GetScript` for texts whose languages are to be found out, or chosen from; -1 for all others.
    int32_t GetScriptFor(const Recognizer::CRecognizerParams& params, bool isFiltered = false);

private:
    const VObj::CPtr<ImageDocument::IImageDocument> document;
    const VObj::CPtr<VObj::IObject> source;
    const VObj::CPtr<Ocr::IRecognizerSession> recognizer;
    /// How tall letters have to be for the recogniser and the search for the upright side.
    int32_t readableHeight = 15;
    std::optional<CCleanPage> clean;
    VObj::CArray<VObj::CRect> marks;
    VObj::CArray<VObj::CRect> stamps;
    std::optional<int32_t> quarters;
    std::optional<CStraightPage> straight;
    std::optional<std::optional<Ocr::COrientation>> orientation;
    std::optional<VObj::CPtr<AuxInfo::IPdfTextContent>> textLayer;
    /// Null once it turned out that there is none.
    std::optional<std::unique_ptr<const CFileText>> fileText;

    const std::optional<Ocr::COrientation>& GetOrientation();
    VObj::COptional<int32_t> DetectTurn();
    VObj::COptional<int32_t> FindTurnOfScan(const Recognizer::CRecognizerParams& params);
    /// Read once: a file may take long to tell it. Null for a page without letters.
    const VObj::CPtr<AuxInfo::IPdfTextContent>& GetTextLayer();
};

}  // namespace Recognition
