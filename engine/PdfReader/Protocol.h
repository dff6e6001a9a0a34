#pragma once

#include <unistd.h>

#include <cstddef>
#include <cstdint>

/// What the engine and the page reader say to each other: the engine sends a `CRequest`, the reader does the work,
/// leaves its result in shared memory and sends a `CAnswer`. The reader ends when the engine does.
namespace PdfReader {

/// What the reader finds open when it starts.
inline constexpr int DocumentDescriptor = 3;
/// Shared memory for small files that the engine makes for one request.
inline constexpr int SmallFileDescriptor = 4;
inline constexpr int SocketDescriptor = 5;
/// Shared memory for results.
inline constexpr int ResultDescriptor = 6;

enum class ETask : int32_t {
    ShowPage,       ///< Gives an image file, a binary PGM or PPM.
    FindLanguages,  ///< Gives those of the page's text, a `CLanguage` for each.
    ReadText,       ///< Gives a `CTextHead`, then the fonts and the letters.

    // Without the PDF library:

    ConvertSvg,       ///< Makes a PDF file of the document, which is an SVG file.
    ConvertXps,       ///< Makes a PDF file of the document, which is an XPS file.
    MeasurePictures,  ///< Gives a `CPictureSize` for each page of the document, which is a DjVu or HD Photo file.
    ShowPicture,      ///< Gives a page of it as an image file, a binary PBM or PPM.
};

struct CPictureSize {
    int32_t width;
    int32_t height;
    /// 0 when the file tells none.
    int32_t resolution;
};

struct CLanguage {
    /// The 16-bit identifier.
    uint16_t id;
    /// In bytes of UTF-8.
    int32_t length;
};

struct CTextHead {
    /// Of the page as it is shown, in points.
    float width;
    float height;
    int32_t fontCount;
    int32_t letterCount;
    /// Whether a language was found in the text.
    bool hasLanguage;
};
struct CFont {
    char name[124];
    /// In points.
    float size;
};
/// Places count from the upper left corner of the page as it is shown, in points.
struct CLetter {
    char32_t code;
    float left;
    float top;
    float right;
    float bottom;
    int32_t font;
    bool endsWord;
    bool isBeforeBlank;
};

struct CRequest {
    ETask task;
    /// Of the small file instead of the document.
    bool isSmallFile;
    bool isInColors;
    int32_t page;
    /// In pixels; the page is stretched to it.
    int32_t width;
    int32_t height;
    /// The bytes that opened the document, ended by a zero.
    char password[128];
};

struct CAnswer {
    /// Of the result; -1 when the file is damaged.
    int64_t size = -1;
};

/// False when the other side is gone.
template <class T>
bool Receive(int descriptor, T& value) {
    char* const bytes = reinterpret_cast<char*>(&value);
    for (std::size_t done = 0; done < sizeof(value);) {
        const ssize_t count = read(descriptor, bytes + done, sizeof(value) - done);
        if (count <= 0) {
            return false;
        }
        done += static_cast<std::size_t>(count);
    }
    return true;
}

}  // namespace PdfReader
