/// What synthesis, and the structured text of a document, take beyond loading and storing the pages.

#include "Bench.h"
#include "TextDocument/TextDocumentCreator.h"
#include "engine/ComposedPages.h"

#include <Synthesis/ITextSynthezer.h>

#include <malloc.h>

#include <cstdio>

namespace {

/// Two columns' worth of a book: 3,000 letters with a title, a heading and a page number.
void AddBookPage(Tests::CComposedDocument& document) {
    constexpr VObj::CUnicodeStringView body =
        u"The quick brown fox jumps over the lazy dog while every other\n"
        u"animal of the *forest* looks on and wonders what it may be that\n"
        u"makes him run like this on a _warm_ day in the middle of a long\n"
        u"and quiet sum-\nmer.";
    Tests::CComposedPage& page = document.AddPage();
    // Counted after the page was added, so the first page is number 1.
    const auto number = VObj::UnicodeStr(document.pages.size());
    page.MoveTo(30);
    page.AddBlock(1, u"The Book of Foxes", {.size = 9});
    page.MoveTo(60);
    // The heading and the 14 paragraphs share this block, while the title above and the number
    // below get blocks of their own at fixed heights.
    page.BeginBlock(2);
    page.AddParagraph(u"Chapter " + number, {.size = 14, .isBold = true});
    for (int i = 0; i < 14; ++i) {
        page.AddParagraph(body, {.size = 9});
    }
    page.EndBlock();
    page.MoveTo(810);
    page.AddBlock(3, number, {.size = 9});
}

struct CCosts {
    // For one page, while the megabytes are for the whole run.
    double milliseconds = 0;
    double megabytes = 0;
};

/// The pages stay in memory, so that loading them costs nothing. Between the two ways over them there are only facts.
CCosts Measure(int pageCount) {
    const auto document = VObj::Make<Tests::CComposedDocument>();
    for (int i = 0; i < pageCount; ++i) {
        AddBookPage(*document);
    }
    Synthesis::CSynthesisParams params;
    // Starts from all flags and takes two away, so a flag added to the set later is measured
    // without a change here.
    params.flags = VObj::CEnumSet<Synthesis::TSynthesisFlag>::All();
    params.flags.Remove(Synthesis::TSynthesisFlag::WithoutStructure).Remove(Synthesis::TSynthesisFlag::SpaceFormatted);
    const auto fonts = VObj::Make<Synthesis::ISynthesisFontFactories>();
    // Bytes in use on the heap once the pages exist, so the pages themselves are left out of the
    // result.
    const std::size_t before = mallinfo2().uordblks;
    // Starts at the same value, which keeps the unsigned difference at the end from going below
    // zero if no sample is taken.
    std::size_t most = before;
    const auto start = std::chrono::steady_clock::now();
    VObj::CreateObject<Synthesis::ITextSynthezer>(u"Synthesis.TextSynthezer")
        ->Synthesize(*document, params, *fonts, [&](int32_t) {
            // Samples are taken until the first page is written back. From then on the document
            // keeps what it is given, and that would be counted as memory of the synthesis.
            if (document->writtenBack.empty()) {
                most = std::max<std::size_t>(most, mallinfo2().uordblks);
            }
            return true;
        });
    const std::chrono::duration<double, std::milli> passed = std::chrono::steady_clock::now() - start;
    return {passed.count() / pageCount, static_cast<double>(most - before) / 1e6};
}

const Bench::CSubject synthesis("synthesis", [] {
    // Two sizes show how the costs grow: the time is per page and should stay about the same,
    // while the memory tells whether something is kept for each page. The numbers in brackets are
    // plain text that nothing here compares with the results.
    for (const int pageCount : {100, 1000}) {
        const CCosts costs = Measure(pageCount);
        std::printf("Synthesise %d pages: %.2f ms a page (5), %.1f MB beside them (50 for 1,000)\n", pageCount,
                    costs.milliseconds, costs.megabytes);
    }
});

const Bench::CSubject structuredText("structured text", [] {
    const auto document = VObj::Make<Tests::CComposedDocument>();
    for (int i = 0; i < 1000; ++i) {
        AddBookPage(*document);
    }
    const auto languages = VObj::CreateObject<Kavari::ILanguageDatabase>(u"LanguageDatabase");
    const Kavari::CTextDocumentSettings settings{{Kavari::TTextDocumentOptions::RunLexicalAnalysis}, 0};
    // The pages and the language database are ready by now, so the time is that of setting up the
    // creator and making the text.
    const auto start = std::chrono::steady_clock::now();
    const Text::CTextDocumentContent content =
        Kavari::CTextDocumentCreator(*document, settings, *languages, nullptr).Create();
    const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
    std::printf("One text of 1000 pages, %.1f million letters with their words: %.2f s (2)\n",
                content.GetLength() / 1e6, passed.count());
});

}  // namespace
