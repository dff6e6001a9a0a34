#pragma once

#include "TextPages.h"

#include "Document/Add/SvgToPdf.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>

#include <cstring>
#include <filesystem>
#include <iterator>
#include <numbers>
#include <sstream>

/// Printed pages with their true texts, and what scanners and cameras make of them.
namespace Bench {

/// In colours.
inline CPix CopyImage(const Image::IImage& source) {
    const auto image = source.ConvertTo(Image::EColorType::Color);
    const Image::CPixels pixels = image->GetPixels();
    CPix pix = Own(pixCreate(pixels.size.width, pixels.size.height, 32));
    std::memcpy(
        pixGetData(pix.get()), pixels.words,
        sizeof(uint32_t) * static_cast<std::size_t>(pixels.wordsPerRow) * static_cast<std::size_t>(pixels.size.height));
    return pix;
}

enum class ETableLook { Open, Lined, DarkHead };

/// A sheet of paper, in points. Whatever is written on it is to be read, in the same order.
class CSheet {
public:
    /// Each page begins elsewhere in the story.
    explicit CSheet(std::size_t firstWord) : next(firstWord) {}

    int32_t width = 595;
    int32_t height = 842;

    /// Any SVG, with nothing to read.
    void Draw(const std::string& svg) { drawing << svg; }
    /// Lines, the first one upon that height. Attributes are those of SVG, as "fill='red'". Answers where the next line
    /// would stand.
    double Write(double x, double y, double size, const std::string& lines, const std::string& attributes = {}) {
        text << lines << '\n';
        std::istringstream stream(lines);
        for (std::string line; std::getline(stream, line); y += 1.2 * size) {
            Set(x, y, size, line, attributes);
        }
        return y;
    }
    /// So many lines of the story, which goes on with each call.
    double Tell(double x, double y, double size, double lineWidth, int32_t lineCount,
                const std::string& attributes = {}) {
        static const std::vector<std::string> words = [] {
            std::istringstream stream(Story);
            return std::vector<std::string>(std::istream_iterator<std::string>(stream), {});
        }();
        std::string lines;
        for (int32_t i = 0; i < lineCount; ++i) {
            std::string line = words[next++ % words.size()];
            while (static_cast<double>(line.size() + 1 + words[next % words.size()].size()) * 0.44 * size < lineWidth) {
                line += " " + words[next++ % words.size()];
            }
            lines += (i == 0 ? "" : "\n") + line;
        }
        return Write(x, y, size, lines, attributes);
    }
    /// Rows of cells with tabs between them; those that begin with a digit stand on the right. Answers where the next
    /// row would stand.
    double Tabulate(double x, double y, double size, const std::vector<double>& widths, const std::string& rows,
                    ETableLook look) {
        text << '\n' << rows << "\n\n";
        std::istringstream stream(rows);
        bool isDark = look == ETableLook::DarkHead;
        for (std::string row; std::getline(stream, row); y += 1.8 * size, isDark = false) {
            std::istringstream cells(row);
            double left = x;
            for (const double cellWidth : widths) {
                std::string cell;
                std::getline(cells, cell, '\t');
                const bool isNumber = !cell.empty() && cell.front() >= '0' && cell.front() <= '9';
                if (look != ETableLook::Open) {
                    Frame(left, y - 1.2 * size, cellWidth, 1.8 * size,
                          isDark ? "fill='#234'" : "fill='none' stroke='black' stroke-width='0.7'");
                }
                Set(isNumber ? left + cellWidth - 5 : left + 5, y, size, cell,
                    isDark     ? "fill='white'"
                    : isNumber ? "text-anchor='end'"
                               : "");
                left += cellWidth;
            }
        }
        return y;
    }
    void Frame(double x, double y, double frameWidth, double frameHeight,
               const std::string& attributes = "fill='none' stroke='black' stroke-width='0.7'") {
        drawing << "<rect x='" << x << "' y='" << y << "' width='" << frameWidth << "' height='" << frameHeight << "' "
                << attributes << "/>";
    }
    /// A box to tick and what it stands for, upon that height.
    void Offer(double x, double y, double size, const std::string& choice) {
        text << "☐ " << choice << '\n';
        Frame(x, y - 9, 10, 10);
        Set(x + 20, y, size, choice, {});
    }
    /// Any SVG that is a picture with all that stands in it.
    void DrawPicture(const std::string& svg) {
        text << "\n[picture]\n\n";
        Draw(svg);
    }
    /// A photo of nothing in particular.
    void Photo(double x, double y, double photoWidth, double photoHeight) {
        DrawPicture("");
        drawing << "<svg x='" << x << "' y='" << y << "' width='" << photoWidth << "' height='" << photoHeight
                << "'><rect width='100%' height='100%' fill='#99a'/>";
        std::mt19937 random(7);
        for (int32_t i = 0; i < 150; ++i) {
            const std::uint32_t light = random() % 200;
            drawing << "<ellipse cx='" << random() % 100 << "%' cy='" << random() % 100 << "%' rx='" << random() % 25
                    << "%' ry='" << random() % 20 << "%' fill-opacity='0.4' fill='rgb(" << light + random() % 50 << ","
                    << light + random() % 40 << "," << light << ")'/>";
        }
        drawing << "</svg>";
    }

    std::string GetText() const { return text.str(); }
    std::string GetDrawing() const { return drawing.str(); }
    /// In colours, at 300 dots per inch.
    CPix Print() const {
        const VObj::CUnicodeString path = VObj::TempFile::NewInDir(VObj::FileSystem::GetVirtualRootDir(), {}, u"svg");
        std::ostringstream svg;
        svg << "<svg xmlns='http://www.w3.org/2000/svg' width='" << width << "pt' height='" << height
            << "pt' viewBox='0 0 " << width << " " << height
            << "' font-family='Liberation Serif'><rect width='100%' height='100%' fill='white'/>" << drawing.str()
            << "</svg>";
        VObj::CFile(path, VObj::EOpen::Create).Write(svg.str().data(), svg.str().size());
        const VObj::CUnicodeString pdf = Kavari::ConvertSvgToPdf(path);
        CPix pix = CopyImage(
            *VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices")->Open(pdf, nullptr)->GetPageImage(0));
        VObj::TempFile::Delete(pdf);
        VObj::TempFile::Delete(path);
        return pix;
    }

private:
    static constexpr const char* Story = R"(
        The ferry left the harbour shortly after six, when the lamps along the quay were still burning. Anna had
        found a seat behind the wheelhouse, out of the wind, and opened the parcel that her uncle had pressed into
        her hands on the stairs. It held a pair of gloves, four apples and a map of the northern islands, folded so
        often that the paper had worn through at the corners. Somebody had marked a path across the largest of them
        with a blue pencil. She knew neither the writing nor the names of the villages, and yet the line ended
        exactly where her grandfather's house must have stood. "You will want to keep that dry," said a voice. The
        man beside her wore the grey jacket of the lighthouse service; on his knees lay a box with brass hinges. He
        explained that he measured the depth of the channel twice a year, because the sand moved faster than the
        charts could be printed. Between 1911 and 1948 the entrance had shifted by nearly 300 metres. Most people
        thought of an island as a thing that stays in its place, he added, but whoever lives on one learns
        otherwise. By noon the clouds had broken up. Gulls followed the ship in a long, untidy column, and the first
        rocks appeared on the left: black, wet and much closer than she had expected. The engine slowed. A boy with
        a rope jumped ashore before anyone could forbid it, tied a quick knot around the iron post and waved his
        cap. There were no cars, only a cart with two wheels and a patient horse. Anna paid for the crossing,
        thanked the surveyor and asked him which road led to the chapel. He looked at the map once more, turned it
        upside down and laughed. "Whoever drew this," he said, "came from the other side.")";

    std::ostringstream drawing;
    std::ostringstream text;
    std::size_t next;

    void Set(double x, double y, double size, const std::string& line, const std::string& attributes) {
        drawing << "<text xml:space='preserve' x='" << x << "' y='" << y << "' font-size='" << size << "' "
                << attributes << ">";
        for (const char letter : line) {
            letter == '<' ? drawing << "&lt;" : letter == '&' ? drawing << "&amp;" : drawing << letter;
        }
        drawing << "</text>";
    }
};

/// How a sheet was scanned.
struct CScanning {
    /// To the right.
    int32_t quarterTurns = 0;
    double degreesAskew = 0;
    int32_t resolution = 300;
    /// How light black ink is, of 255.
    int32_t ink = 20;
    /// By how much a pixel may be lighter or darker.
    int32_t grain = 8;
    /// The light at the right edge, as a part of that at the left.
    double lightAtEdge = 1;
    bool isBlackAndWhite = false;
    int32_t jpegQuality = 80;
};

inline CPix Scan(CPix page, const CScanning& scanning) {
    page = Own(pixRotateOrth(page.get(), scanning.quarterTurns));
    if (scanning.degreesAskew != 0) {
        page = Own(pixRotate(page.get(), static_cast<float>(scanning.degreesAskew * std::numbers::pi / 180),
                             L_ROTATE_AREA_MAP, L_BRING_IN_WHITE, 0, 0));
    }
    if (scanning.resolution != 300) {
        const float scale = static_cast<float>(scanning.resolution) / 300;
        page = Own(pixScale(page.get(), scale, scale));
    }
    std::mt19937 random(1);
    const int32_t width = pixGetWidth(page.get());
    for (int32_t y = 0; y < pixGetHeight(page.get()); ++y) {
        l_uint32* const row = pixGetData(page.get()) + static_cast<std::ptrdiff_t>(y) * pixGetWpl(page.get());
        for (int32_t x = 0; x < width; ++x) {
            const double light = 1 - (1 - scanning.lightAtEdge) * x / width;
            const auto spread = static_cast<uint32_t>(scanning.grain);
            const auto noise = static_cast<int32_t>(random() % (2 * spread + 1)) - scanning.grain;
            for (const int32_t color : {COLOR_RED, COLOR_GREEN, COLOR_BLUE}) {
                const int32_t shown = scanning.ink + GET_DATA_BYTE(row + x, color) * (245 - scanning.ink) / 255;
                SET_DATA_BYTE(row + x, color, std::clamp(static_cast<int32_t>(shown * light) + noise, 0, 255));
            }
        }
    }
    if (scanning.isBlackAndWhite) {
        const CPix gray = Own(pixConvertRGBToLuminance(page.get()));
        page = Own(pixThresholdToBinary(gray.get(), 150));
    }
    pixSetResolution(page.get(), scanning.resolution, scanning.resolution);
    return page;
}

/// As PNG in black and white, else as JPEG.
inline void Save(PIX* scan, const CScanning& scanning, const std::filesystem::path& path) {
    if (scanning.isBlackAndWhite) {
        pixWrite(path.c_str(), scan, IFF_PNG);
    } else {
        pixWriteJpeg(path.c_str(), scan, scanning.jpegQuality, 0);
    }
}

}  // namespace Bench
