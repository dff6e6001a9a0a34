/// What it takes to store and load the text of a page.

#include "Bench.h"

#include <Synthesis/Params.h>
#include <TextLayout/ITextStorage.h>
#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

#include <cstdio>

namespace {

using TextLayout::CRecognizedText;

/// 4,000 letters in 50 lines; every fiftieth is doubtful.
CRecognizedText MakePageText() {
    CRecognizedText text;
    int32_t letters = 0;
    for (int32_t line = 0; line < 50; ++line) {
        int32_t left = 200;
        const int32_t top = 200 + 60 * line;
        text.AddLine({left, top, left + 2200, top + 45});
        for (int32_t i = 0; i < 80; ++i, ++letters) {
            if (i % 5 == 0) {
                text.AddWord(u"English");
                left += 12;
            }
            const int32_t width = 15 + letters % 11;
            const auto letter = static_cast<char16_t>(u'a' + letters % 26);
            text.AddChar({&letter, 1}, {{left, top + letters % 3 * 7, left + width, top + 35 + letters % 4},
                                        static_cast<uint8_t>(80 + letters % 20),
                                        letters % 50 == 0});
            left += width + 3;
        }
    }
    return text;
}

/// The same record for record, as the plainest program would do it.
void CopyPlainly(const CRecognizedText& text) {
    VObj::CMemoryFile file;
    VObj::CArchive writer(file, VObj::CArchive::EDirection::Storing);
    writer.Store(text.text);
    for (const TextLayout::CRecognizedChar& found : text.chars) {
        writer.Store(found.rect);
        writer.Store(found.confidence);
        writer.Store(found.isDoubtful);
    }
    writer.Close();
    file.Seek(0);
    VObj::CArchive reader(file, VObj::CArchive::EDirection::Loading);
    CRecognizedText loaded;
    loaded.text = reader.Load<VObj::CUnicodeString>();
    loaded.chars.resize(loaded.text.size());
    for (TextLayout::CRecognizedChar& found : loaded.chars) {
        reader.Serialize(found.rect, found.confidence, found.isDoubtful);
    }
}

const Bench::CSubject texts("texts", [] {
    constexpr int repeats = 50;
    const CRecognizedText text = MakePageText();
    const auto page = VObj::CreateObject<TextLayout::ITextStorage>(u"Text.TextStorage");
    const auto copy = VObj::CreateObject<TextLayout::ITextStorage>(u"Text.TextStorage");
    page->SetRecognizedText(VObj::CGuid::Create(), text, Synthesis::TParagraphExtraction::Normal);
    const auto repeat = [](auto work) {
        return [work](int) {
            for (int i = 0; i < repeats; ++i) {
                work();
            }
        };
    };
    Bench::Report(
        "Store and load a page's text (300 us), against plain records",
        Bench::Race(20, repeats, repeat([&] { VObj::CopyObject(*page, *copy); }), repeat([&] { CopyPlainly(text); })),
        2);
    std::printf("  %.1f bytes a letter\n", static_cast<double>(VObj::StoredBytes(*page).size()) / 4000);
});

}  // namespace
