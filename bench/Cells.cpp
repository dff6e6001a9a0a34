/// How well the tables of real reports are found, counted by neighbouring cells as competitions do. KAVARI_PAGES names
/// a folder with PDF files, and beside each the cells of its tables: `NAME-str.xml`, in elements `table`, `region`
/// (`page` from 1), `cell` (`start-row`, `start-col`, `end-row`, `end-col`) and `content`. Each page is read as its
/// file tells it, and as a scan.

#include "Bench.h"
#include "DrawnSheets.h"
#include "PagesApart.h"
#include "support/Xml.h"

#include <Brisca/IPdfDocumentsCache.h>

#include <fstream>
#include <map>
#include <set>

namespace Bench::Cells {

namespace {

using CPath = std::filesystem::path;

/// Where each cell lies, in columns and rows.
using CTable = std::vector<std::pair<VObj::CRect, std::string>>;
/// By their pages.
using CTables = std::map<int32_t, std::vector<CTable>>;

/// Pairs of neighbouring cells.
struct CCounts {
    // Pairs that are both found and wanted, so never more than either of the other two. Compare
    // fills the three fields by position, so their order matters.
    int32_t right = 0;
    int32_t found = 0;
    int32_t wanted = 0;

    // Pages of one paper are added up as counts, and shares are taken from the sums. A page with
    // many pairs therefore weighs more than one with few.
    void Add(const CCounts& other) {
        right += other.right;
        found += other.found;
        wanted += other.wanted;
    }
};

/// Of the pairs that were found, and of those that are wanted.
struct CShares {
    double precision = 0;
    double recall = 0;

    // With 6 right of 8 found and 12 wanted, precision is 0.75, recall is 0.5 and F is 0.6. The
    // lower bound of 1 avoids a division by zero: where nothing was found, precision is 0. Without
    // counts all shares are 0, which GetMean starts from.
    explicit CShares(const CCounts& counts = {})
        : precision(double{1} * counts.right / std::max(counts.found, 1)),
          recall(double{1} * counts.right / std::max(counts.wanted, 1)) {}
    double GetF() const { return precision + recall > 0 ? 2 * precision * recall / (precision + recall) : 0; }
};

// What one paper yields. Measure sets isRead as its last step; a result left at its defaults is
// printed as not read and enters the mean with zeros.
struct CResult {
    bool isRead = false;
    CCounts file;
    CCounts scan;
};

// Used both to make a scan from a page and to save it, so that the two agree on the resolution.
constexpr CScanning Scanning{.degreesAskew = 0.4, .resolution = 200, .grain = 12};

CTables LoadTrueTables(const CPath& path) {
    // For a/report.pdf this opens a/report-str.xml. The subject looks for files by the same rule,
    // so both places must change together.
    std::ifstream file(CPath(path).replace_extension().concat("-str.xml"));
    const Tests::CXmlElement xml = Tests::ReadXml({std::istreambuf_iterator<char>(file), {}});
    CTables tables;
    for (const Tests::CXmlElement* const table : xml.FindAll("table")) {
        // Cells of this one table by page. Regions on the same page join into one table, while a
        // table that runs from page 2 to page 3 becomes two, because pages are compared one by
        // one.
        std::map<int32_t, CTable> parts;
        for (const Tests::CXmlElement* const region : table->FindAll("region")) {
            const auto number = [](const Tests::CXmlElement& element, const char* name, int32_t absent) {
                const std::string value = element.Get(name);
                return value.empty() ? absent : std::stoi(value);
            };
            // The increments shift all cells of a region, so that regions which continue a table
            // do not lie on top of its first cells.
            const int32_t column = number(*region, "col-increment", 0);
            const int32_t row = number(*region, "row-increment", 0);
            for (const Tests::CXmlElement* const cell : region->FindAll("cell")) {
                const int32_t left = number(*cell, "start-col", 0);
                const int32_t top = number(*cell, "start-row", 0);
                // The file names the last column and row of a cell, while a rectangle ends behind
                // them, hence the + 1. A cell from start-col 2 to end-col 3 gets left 2 and right
                // 4. Without an end it covers one column and one row. A cell without a content
                // element makes at() throw.
                parts[number(*region, "page", 1)].emplace_back(
                    VObj::CRect{column + left, row + top, column + number(*cell, "end-col", left) + 1,
                                row + number(*cell, "end-row", top) + 1},
                    cell->FindAll("content").at(0)->text);
            }
        }
        for (const auto& [page, cells] : parts) {
            tables[page].push_back(cells);
        }
    }
    return tables;
}

std::vector<CTable> GetTables(const CReadPage& page) {
    std::vector<CTable> tables;
    // Looks only at the blocks directly below the root; a table inside another block is not
    // counted as found.
    for (const auto& block : page.layout->root->children) {
        if (const auto table = VObj::As<DocumentProcessing::ITableBlock>(block)) {
            tables.emplace_back();
            for (const DocumentProcessing::CTableCell& cell : table->GetCells()) {
                tables.back().emplace_back(cell.place, page.TextOf(*cell.content));
            }
        }
    }
    return tables;
}

/// Its letters and digits, without which a cell is blank. True texts may have small letters for large ones.
std::string GetKey(const std::string& text) {
    // Works on UTF-16, so that the ranges below test whole characters and not bytes of UTF-8.
    VObj::CUnicodeString key = VObj::FromUtf8(text);
    std::erase_if(key, [](char16_t letter) {
        // Below 0x80 only letters and digits stay. From 0x80 to 0xBF everything goes, such as the
        // no-break space, and so does 0x2000 to 0x206F, with its dashes and curly quotes. "12.5 %"
        // becomes "125", and a cell with only a dash becomes blank.
        return letter < 0x80 ? std::isalnum(letter) == 0 : letter < 0xC0 || (letter >= 0x2000 && letter < 0x2070);
    });
    std::ranges::transform(key, key.begin(), [](char16_t letter) {
        return letter < 0x80 ? static_cast<char16_t>(std::tolower(letter)) : letter;
    });
    return VObj::ToUtf8(key);
}

/// Each cell with the next ones to the right and below, beyond blank ones.
std::multiset<std::string> GetPairs(const std::vector<CTable>& tables) {
    std::multiset<std::string> pairs;
    for (const CTable& table : tables) {
        // Each position that a cell covers points to that cell, so a merged cell is there several
        // times. Blank cells are left out, which lets the search below pass over them. The
        // pointers lead into the table, which must outlive the grid.
        std::map<std::pair<int32_t, int32_t>, const CTable::value_type*> grid;
        int32_t end = 0;
        for (const auto& cell : table) {
            if (!GetKey(cell.second).empty()) {
                for (int32_t y = cell.first.top; y < cell.first.bottom; ++y) {
                    for (int32_t x = cell.first.left; x < cell.first.right; ++x) {
                        grid[{x, y}] = &cell;
                    }
                }
                // One bound for both directions, the larger of width and height. Steps beyond the
                // shorter side find nothing and do no harm.
                end = std::max({end, cell.first.right, cell.first.bottom});
            }
        }
        // A tall cell meets the same neighbour from each of its rows, but the pair counts once.
        // Cells are told apart by address, not by text, so equal texts in different places still
        // give a pair each.
        std::set<std::tuple<const void*, const void*, char>> known;
        const auto add = [&](int32_t x, int32_t y, int32_t stepX, int32_t stepY) {
            const auto* const cell = grid.at({x, y});
            // Walks on until it meets another cell. If a cell covers columns 0 and 1, column 2 is
            // blank and the next cell is in column 3, the walk passes 1 and 2 and stops at 3.
            // Starting again from column 1 gives the same pair, which is known by then.
            while (x < end && y < end) {
                x += stepX;
                y += stepY;
                const auto next = grid.find({x, y});
                if (next != grid.end() && next->second != cell) {
                    const char sign = stepX > 0 ? '>' : 'v';
                    if (known.emplace(cell, next->second, sign).second) {
                        pairs.insert(GetKey(cell->second) + " " + sign + " " + GetKey(next->second->second));
                    }
                    break;
                }
            }
        };
        for (const auto& [place, cell] : grid) {
            add(place.first, place.second, 1, 0);
            add(place.first, place.second, 0, 1);
        }
    }
    return pairs;
}

/// Writes the tables, and which pairs are missing and too many.
CCounts Compare(const std::vector<CTable>& found, const std::vector<CTable>& wanted, std::ostream& report) {
    for (const CTable& table : found) {
        int32_t row = 0;
        for (const auto& [place, text] : table) {
            // The first number is the column, with the last one behind it if the cell is wider
            // than one. A cell in columns 2 and 3 begins with "[2-3]". A new line starts when a
            // cell lies lower than the one before it.
            report << (place.top > row ? "\n" : "") << "[" << place.left
                   << (place.right - place.left > 1 ? "-" + std::to_string(place.right - 1) : "")
                   << (place.bottom - place.top > 1 ? " down to " + std::to_string(place.bottom - 1) : "") << "] ";
            row = place.top;
            std::ranges::replace_copy(text, std::ostreambuf_iterator<char>(report), '\n', ' ');
        }
        report << "\n\n";
    }
    const auto pairs = GetPairs(found);
    const auto truePairs = GetPairs(wanted);
    // Writes the pairs that the others lack and returns how many are common to both. Repeated
    // pairs count by number: three here against two there leave one. Both sides must be sorted
    // alike, which multisets are.
    const auto list = [&](const char* sign, const auto& these, const auto& others) {
        std::vector<std::string> rest;
        std::ranges::set_difference(these, others, std::back_inserter(rest));
        for (const std::string& pair : rest) {
            report << sign << pair << '\n';
        }
        return static_cast<int32_t>(these.size() - rest.size());
    };
    // Called only for its lines in the report. The number of right pairs comes from the call
    // below: 8 pairs found, 2 of them wrong, give 6.
    list("missing: ", truePairs, pairs);
    return {list("wrong: ", pairs, truePairs), static_cast<int32_t>(pairs.size()),
            static_cast<int32_t>(truePairs.size())};
}

CResult Measure(const CPath& path, const CPath& folder) {
    const auto open = [](const CPath& picture) {
        return VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")
            ->Open(VObj::FromUtf8(picture.string()), nullptr);
    };
    // Not const, because wanted[i + 1] makes an empty list for a page without true tables.
    // Whatever is found on such a page then counts as wrong.
    CTables wanted = LoadTrueTables(path);
    const auto file = open(path);
    const auto source = VObj::CreateObject<Brisca::IPdfDocumentsCache>(u"Brisca.BriscaPdfDocumentsCache")
                            ->GetDocumentAuxData(VObj::FromUtf8(path.string()), u"");
    std::ofstream fileReport(folder / path.stem().concat(".file.cells"));
    std::ofstream scanReport(folder / path.stem().concat(".scan.cells"));
    CResult result;
    for (int32_t i = 0; i < file->GetPageCount(); ++i) {
        const auto image = file->GetPageImage(i);
        const CPath scan = folder / path.stem().concat("-" + std::to_string(i + 1) + ".jpg");
        // The scan goes through a file and is opened again from there, so what is read is the
        // saved picture. It is read without the data of the PDF file, which only the first reading
        // gets.
        Save(Scan(CopyImage(*image), Scanning).get(), Scanning, scan);
        fileReport << "--- page " << i + 1 << "\n";
        scanReport << "--- page " << i + 1 << "\n";
        result.file.Add(Compare(GetTables(ReadAsUsual(image, source->MakePageAuxData(i, 300, nullptr))), wanted[i + 1],
                                fileReport));
        result.scan.Add(Compare(GetTables(ReadAsUsual(open(scan)->GetPageImage(0))), wanted[i + 1], scanReport));
    }
    result.isRead = true;
    return result;
}

void Print(const std::string& name, const CShares& file, const CShares& scan, bool isRead = true) {
    // The widths match those of the heading that the subject prints. Flushing shows each paper as
    // soon as it is done, also when the output goes to a file.
    std::printf("%-36s   %9.3f %6.3f %6.3f   %9.3f %6.3f %6.3f%s\n", name.c_str(), file.precision, file.recall,
                file.GetF(), scan.precision, scan.recall, scan.GetF(), isRead ? "" : "   was not read");
    std::fflush(stdout);
}

/// Each paper counts as much as any other.
CShares GetMean(const std::vector<CResult>& results, CCounts CResult::*counts) {
    // Averages the shares, not the counts: papers with 1 of 1 and 50 of 100 right give 0.75,
    // though 51 of 101 pairs are right. F of the mean is then computed from the mean precision and
    // recall.
    CShares mean;
    for (const CResult& result : results) {
        const CShares shares(result.*counts);
        mean.precision += shares.precision / static_cast<double>(results.size());
        mean.recall += shares.recall / static_cast<double>(results.size());
    }
    return mean;
}

const CSubject cells("cells", [] {
    std::vector<CPath> files;
    if (const char* const own = std::getenv("KAVARI_PAGES")) {
        for (const auto& file : std::filesystem::directory_iterator(own)) {
            // Takes report.pdf if report-str.xml lies beside it. That XML file is not taken
            // itself, as it would need a report-str-str.xml.
            if (std::filesystem::exists(CPath(file.path()).replace_extension().concat("-str.xml"))) {
                files.push_back(file.path());
            }
        }
    }
    if (files.empty()) {
        std::printf("KAVARI_PAGES names no folder with PDF files and the cells of their tables.\n");
        return;
    }
    // A directory is listed in no certain order; sorting makes the lines of two runs comparable.
    std::ranges::sort(files);
    // Two levels above the program: for /work/build/bin/benchmark the results go to
    // /work/build/pages, whatever the current directory is.
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "pages";
    std::filesystem::create_directories(folder);
    std::printf("%-36s   %24s   %24s\n%-36s   %9s %6s %6s   %9s %6s %6s\n", "pairs of neighbouring cells", "files",
                "scans", "", "precision", "recall", "F", "precision", "recall", "F");
    const auto results = MeasureApart<CResult>(
        files.size(), [&](std::size_t i) { return Measure(files[i], folder); },
        [&](std::size_t i, const CResult& result) {
            Print(files[i].stem(), CShares(result.file), CShares(result.scan), result.isRead);
        });
    Print("mean of " + std::to_string(files.size()) + " files", GetMean(results, &CResult::file),
          GetMean(results, &CResult::scan));
    std::printf("What was read lies in %s.\n", folder.c_str());
});

}  // namespace

}  // namespace Bench::Cells
