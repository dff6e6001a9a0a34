/// How well pages of many kinds are read, against the recogniser alone over the same pictures. Two runs print the same
/// unless the code differs, so `diff` shows what a change did.

#include "Bench.h"
#include "PageKinds.h"
#include "PagesApart.h"

#include <tesseract/baseapi.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <span>

namespace {

using namespace Bench;

/// Rows of cells.
using CTextTable = std::vector<std::vector<std::string>>;

struct CContent {
    std::string text;
    std::vector<CTextTable> tables;
    int32_t pictureCount = 0;
};

/// A true text has tabs between the cells of tables, and "[picture]" as a line of its own for each picture.
CContent LoadTrueContent(const std::filesystem::path& path) {
    CContent content;
    std::ifstream file(path);
    bool wasRow = false;
    for (std::string line; std::getline(file, line);) {
        std::erase(line, '\r');
        const bool isRow = line.find('\t') != std::string::npos;
        if (isRow) {
            if (!wasRow) {
                content.tables.emplace_back();
            }
            std::istringstream cells(line);
            content.tables.back().emplace_back();
            for (std::string cell; std::getline(cells, cell, '\t');) {
                content.tables.back().back().push_back(cell);
            }
            std::ranges::replace(line, '\t', ' ');
        }
        wasRow = isRow;
        if (line == "[picture]") {
            ++content.pictureCount;
        } else {
            content.text += line + '\n';
        }
    }
    return content;
}

CContent ReadOurContent(const std::filesystem::path& picture) {
    const CReadPage page = ReadAsUsual(VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")
                                           ->Open(VObj::FromUtf8(picture.string()), nullptr)
                                           ->GetPageImage(0));

    CContent content;
    for (const auto& block : page.layout->root->children) {
        using DocumentProcessing::EBlockKind;
        if (const auto table = VObj::As<DocumentProcessing::ITableBlock>(block)) {
            CTextTable& rows = content.tables.emplace_back(table->GetRowCount());
            for (const DocumentProcessing::CTableCell& cell : table->GetCells()) {
                const std::string text = page.TextOf(*cell.content);
                rows[static_cast<std::size_t>(cell.place.top)].push_back(text);
                content.text += text + (cell.place.right == table->GetColumnCount() ? '\n' : ' ');
            }
        } else if (block->GetKind() == EBlockKind::RasterPicture || block->GetKind() == EBlockKind::VectorPicture) {
            ++content.pictureCount;
        } else {
            content.text += page.TextOf(*block) + '\n';
        }
    }
    return content;
}

std::string ReadAlone(const std::filesystem::path& picture) {
    tesseract::TessBaseAPI recognizer;
    recognizer.Init(nullptr, "eng", tesseract::OEM_LSTM_ONLY);
    recognizer.SetPageSegMode(tesseract::PSM_AUTO);  // as its own program does
    const CPix pix = Own(pixRead(picture.c_str()));
    recognizer.SetImage(pix.get());
    const std::unique_ptr<char[]> text(recognizer.GetUTF8Text());
    return text ? text.get() : "";
}

/// By their letters and digits, so that a lost comma is no lost word.
std::map<VObj::CUnicodeString, int32_t> CountWords(const std::string& text) {
    std::map<VObj::CUnicodeString, int32_t> counts;
    std::istringstream stream(text);
    for (std::string written; stream >> written;) {
        VObj::CUnicodeString word = VObj::FromUtf8(written);
        std::erase_if(word, [](char16_t letter) {
            return letter < 0x80 ? std::isalnum(letter) == 0 : letter >= 0x2000 && letter < 0x2070;
        });
        if (!word.empty()) {
            ++counts[word];
        }
    }
    return counts;
}

/// Of a hundred.
struct CLosses {
    double words = 0;
    double letters = 0;
};

CLosses Compare(const std::string& read, const std::string& wanted) {
    auto found = CountWords(read);
    int32_t all = 0;
    int32_t lost = 0;
    for (const auto& [word, count] : CountWords(wanted)) {
        all += count;
        lost += std::max(count - found[word], 0);
    }
    return all == 0 ? CLosses() : CLosses{100.0 * lost / all, std::min(CountErrors(read, {wanted}), 100.0)};
}

/// Whether all cells are there, each with most of its letters.
bool IsSameTable(const CTextTable& found, const CTextTable& wanted) {
    return std::ranges::equal(found, wanted, [](const auto& foundRow, const auto& wantedRow) {
        return std::ranges::equal(foundRow, wantedRow, [](const std::string& foundCell, const std::string& cell) {
            return WithoutBlanks(cell).empty() || CountErrors(foundCell, {cell}) < 50;
        });
    });
}

struct CResult {
    bool isRead = false;
    CLosses ours;
    CLosses others;
    int32_t foundTables = 0;
    int32_t tables = 0;
    int32_t foundPictures = 0;
    int32_t pictures = 0;
};

struct CPage {
    std::filesystem::path picture;
    /// Null for a page that somebody has scanned.
    const CPageKind* kind = nullptr;
};

void MakePage(const CPage& page) {
    // A new kind changes no other's text.
    const std::string_view name = page.kind->name;
    CSheet sheet(static_cast<std::size_t>(std::accumulate(name.begin(), name.end(), 0)));
    page.kind->draw(sheet);
    std::ofstream(std::filesystem::path(page.picture).replace_extension(".txt")) << sheet.GetText();
    Save(Scan(sheet.Print(), page.kind->scanning).get(), page.kind->scanning, page.picture);
}

CResult Measure(const CPage& page, const std::filesystem::path& folder) {
    if (page.kind != nullptr) {
        MakePage(page);
    }
    const CContent wanted = LoadTrueContent(std::filesystem::path(page.picture).replace_extension(".txt"));
    const CContent found = ReadOurContent(page.picture);
    std::ofstream(folder / page.picture.stem().concat(".read")) << found.text;
    CResult result;
    result.ours = Compare(found.text, wanted.text);
    result.others = Compare(ReadAlone(page.picture), wanted.text);
    result.tables = static_cast<int32_t>(wanted.tables.size());
    result.foundTables = static_cast<int32_t>(std::ranges::count_if(wanted.tables, [&](const CTextTable& table) {
        return std::ranges::any_of(found.tables, [&](const CTextTable& one) { return IsSameTable(one, table); });
    }));
    result.pictures = wanted.pictureCount;
    result.foundPictures = std::min(found.pictureCount, wanted.pictureCount);
    result.isRead = true;
    return result;
}

void Print(const std::string& name, const CResult& result) {
    const auto tell = [](int32_t found, int32_t all) {
        return all == 0 ? std::string("-") : std::to_string(found) + " of " + std::to_string(all);
    };
    if (result.isRead) {
        std::printf("%-36s %8.2f %8.2f   %8.2f %8.2f %10s %10s\n", name.c_str(), result.ours.words, result.others.words,
                    result.ours.letters, result.others.letters, tell(result.foundTables, result.tables).c_str(),
                    tell(result.foundPictures, result.pictures).c_str());
    } else {
        std::printf("%-36s was not read\n", name.c_str());
    }
    std::fflush(stdout);
}

CResult GetMean(std::span<const CResult> results) {
    CResult mean;
    mean.isRead = true;
    const auto share = 1 / static_cast<double>(results.size());
    for (const CResult& result : results) {
        mean.ours.words += share * (result.isRead ? result.ours.words : 100);
        mean.ours.letters += share * (result.isRead ? result.ours.letters : 100);
        mean.others.words += share * result.others.words;
        mean.others.letters += share * result.others.letters;
        mean.foundTables += result.foundTables;
        mean.tables += result.tables;
        mean.foundPictures += result.foundPictures;
        mean.pictures += result.pictures;
    }
    return mean;
}

const CSubject pages("pages", [] {
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "pages";
    std::filesystem::create_directories(folder);
    std::vector<CPage> pages;
    if (const char* const own = std::getenv("KAVARI_PAGES")) {
        for (const auto& file : std::filesystem::directory_iterator(own)) {
            const std::string ending = file.path().extension();
            if ((ending == ".png" || ending == ".tif" || ending == ".jpg") &&
                std::filesystem::exists(std::filesystem::path(file.path()).replace_extension(".txt"))) {
                pages.push_back({file.path()});
            }
        }
        std::ranges::sort(pages, {}, &CPage::picture);
        VObj::Verify(!pages.empty(), u"KAVARI_PAGES has no picture with a text beside it");
    } else {
        for (const CPageKind& kind : PageKinds) {
            pages.push_back(
                {folder / (kind.name + std::string(kind.scanning.isBlackAndWhite ? ".png" : ".jpg")), &kind});
        }
    }
    std::printf("%-36s %17s   %17s %10s %10s\n%-36s %8s %8s   %8s %8s\n", "", "lost words, %", "wrong letters, %",
                "tables", "pictures", "", "ours", "alone", "ours", "alone");
    const auto results = MeasureApart<CResult>(
        pages.size(), [&](std::size_t i) { return Measure(pages[i], folder); },
        [&](std::size_t i, const CResult& result) { Print(pages[i].picture.stem(), result); });
    Print("all " + std::to_string(pages.size()) + " pages", GetMean(results));
    std::printf("What was read lies in %s.\n", folder.c_str());
});

}  // namespace
