/*
 * Unpacks Flate, LZW and run-length streams for qpdf and counts what comes out against a limit. A
 * CScope makes a limit the current one of its thread, and a filter looks it up when it builds its
 * pipelines, so the scope must be open by then and the limit must outlive them. Data runs from the
 * decoder through the counter and the restorer of rows to qpdf's target; the last two are left out
 * where they aren't needed. The parameters must be set before the pipelines are built.
 */
#include "Pdf/StreamFilters.h"

#include "Pdf/Unpacked.h"

#include <qpdf/Pl_Flate.hh>
#include <qpdf/Pl_RunLength.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFStreamFilter.hh>

#include <array>
#include <cstdlib>
#include <stdexcept>

namespace PdfService {

/// That of the scope which a thread is in. Modules may have `thread_local` values as long as these need no destructor.
static constinit thread_local CStructureLimit* currentLimit = nullptr;

// A file of 1 MiB may unpack to 8 + 8 * 1 = 16 MiB.
CStructureLimit::CStructureLimit(int64_t fileSize) {
    constexpr int64_t always = 8 << 20;
    constexpr int64_t usualRatio = 8;
    left = always + usualRatio * fileSize;
}

// Subtracts before it checks: using up exactly what is left is fine, and after an excess even a
// call with 0 bytes throws.
void CStructureLimit::Take(std::size_t bytes) {
    left -= static_cast<int64_t>(bytes);
    if (left < 0) {
        throw std::runtime_error("the file's structure is too large");
    }
}

// Remembers the outer scope's limit before replacing it, so scopes may be nested. They must end in
// reverse order and on the thread where they began.
CStructureLimit::CScope::CScope(CStructureLimit& limit) : previous(currentLimit) {
    currentLimit = &limit;
}

CStructureLimit::CScope::~CScope() {
    currentLimit = previous;
}

namespace {

class CCounter final : public Pipeline {
public:
    CCounter(Pipeline* target, CStructureLimit& structureLimit) : Pipeline("counter", target), limit(structureLimit) {}

    void write(const unsigned char* data, std::size_t count) override {
        // Before passing the data on, so that a block beyond the limit doesn't reach the target.
        limit.Take(count);
        getNext()->write(data, count);
    }
    void finish() override { getNext()->finish(); }

private:
    CStructureLimit& limit;
};

/// How the rows of a stream were prepared for packing: as differences to their neighbours.
struct CPrediction {
    static constexpr int64_t Tiff = 2;
    static constexpr int64_t FirstOfPng = 10;

    // These defaults stay if a stream has no parameters: 1 means that rows weren't changed.
    int64_t predictor = 1;
    std::size_t pixelSize = 1;
    std::size_t rowSize = 1;

    /// False for what isn't known here.
    bool Read(QPDFObjectHandle parameters) {
        if (!parameters.isDictionary()) {
            return parameters.isNull();
        }
        const auto get = [&](const char* key, int64_t usual) {
            QPDFObjectHandle value = parameters.getKey(key);
            return value.isInteger() ? static_cast<int64_t>(value.getIntValue()) : usual;
        };
        predictor = get("/Predictor", 1);
        const int64_t colors = get("/Colors", 1);
        const int64_t bits = get("/BitsPerComponent", 8);
        const int64_t columns = get("/Columns", 1);
        constexpr int64_t mostColumns = 1'000'000;
        // Keeps the sizes below from overflowing, and a row at 64,000,000 bytes at most. A row
        // also has at least one byte, without which the loop in CRowsRestorer::write might not
        // end.
        if (colors < 1 || colors > 32 || bits < 1 || bits > 16 || columns < 1 || columns > mostColumns) {
            return false;
        }
        // Both are rounded up to whole bytes: 10 columns of 1 bit make a row of 2 bytes and a
        // pixel of 1.
        pixelSize = static_cast<std::size_t>((colors * bits + 7) / 8);
        rowSize = static_cast<std::size_t>((colors * bits * columns + 7) / 8);
        // The values from 10 on are treated alike because each row names its own method. For TIFF
        // the sums are made byte by byte, which fits 8 bits only.
        return predictor == 1 || (predictor == Tiff && bits == 8) || predictor >= FirstOfPng;
    }
};

class CRowsRestorer final : public Pipeline {
public:
    CRowsRestorer(Pipeline* target, const CPrediction& howPredicted)
        : Pipeline("rows", target),
          prediction(howPredicted),
          headSize(prediction.predictor == CPrediction::Tiff ? 0 : 1),
          row(headSize + prediction.rowSize),
          above(prediction.rowSize) {}

    void write(const unsigned char* data, std::size_t count) override {
        while (count > 0) {
            // Blocks needn't end where rows do. With 20 of 31 bytes filled, a block of 50 gives 11
            // to this row, 31 to the next and leaves 8 waiting.
            const std::size_t part = std::min(count, row.size() - filled);
            std::copy_n(data, part, row.begin() + static_cast<std::ptrdiff_t>(filled));
            filled += part;
            data += part;
            count -= part;
            if (filled == row.size()) {
                PassRow();
            }
        }
    }
    void finish() override {
        // A last row that is cut short is filled up with zeros; a lone head byte gives no row.
        if (filled > headSize) {
            std::fill(row.begin() + static_cast<std::ptrdiff_t>(filled), row.end(), uint8_t{0});
            PassRow();
        }
        getNext()->finish();
    }

private:
    // This and the head's size must be declared before the buffers, whose sizes are computed from
    // them.
    const CPrediction prediction;
    const std::size_t headSize;  ///< PNG tells for each row how it was prepared.
    VObj::CBytes row;
    VObj::CBytes above;
    std::size_t filled = 0;

    void PassRow() {
        uint8_t* const pixels = row.data() + headSize;
        const int how = headSize == 0 ? 1 : row[0];
        // Works in place from left to right, so the pixel to the left is already restored when it
        // is needed. The cast lets sums wrap as bytes do: 250 + 10 gives 4.
        for (std::size_t i = 0; i < prediction.rowSize; ++i) {
            const bool isFirst = i < prediction.pixelSize;
            const int left = isFirst ? 0 : pixels[i - prediction.pixelSize];
            const int corner = isFirst ? 0 : above[i - prediction.pixelSize];
            pixels[i] = static_cast<uint8_t>(pixels[i] + Predict(how, left, above[i], corner));
        }
        // The restored row is the next one's neighbour above, and is passed on from there without
        // its head.
        std::copy_n(pixels, prediction.rowSize, above.begin());
        filled = 0;
        getNext()->write(above.data(), above.size());
    }
    static int Predict(int how, int left, int up, int corner) {
        switch (how) {
            case 1:
                return left;
            case 2:
                return up;
            case 3:
                return (left + up) / 2;
            case 4: {
                // Distances from left + up - corner to the three neighbours. For 10, 20 and 10
                // they are 10, 0 and 10, so "up" is chosen. Ties go to left, then up, as PNG
                // demands.
                const int toLeft = std::abs(up - corner);
                const int toUp = std::abs(left - corner);
                const int toCorner = std::abs(left + up - 2 * corner);
                return toLeft <= toUp && toLeft <= toCorner ? left : toUp <= toCorner ? up : corner;
            }
            default:
                return 0;
        }
    }
};

class CLzwDecoder final : public Pipeline {
public:
    CLzwDecoder(Pipeline* target, bool growsEarly) : Pipeline("lzw", target), early(growsEarly ? 1 : 0) {}

    void write(const unsigned char* data, std::size_t count) override {
        for (std::size_t i = 0; i < count && !isAtEnd; ++i) {
            bits = bits << 8 | data[i];
            bitCount += 8;
            // A code has at least 9 bits, so one byte completes one code at most. Older bits
            // remain above and are masked away.
            if (bitCount >= width) {
                bitCount -= width;
                TakeCode(bits >> bitCount & ((1U << width) - 1));
            }
        }
    }
    void finish() override { getNext()->finish(); }

private:
    static constexpr uint32_t Clear = 256;
    static constexpr uint32_t End = 257;
    // One more than the highest code of 12 bits, so it can't be mistaken for a code.
    static constexpr uint32_t Nothing = 4096;

    /// A text is another one and a byte more.
    struct CText {
        uint32_t start = Nothing;
        uint32_t length = 1;
        uint8_t first = 0;
        uint8_t last = 0;
    };

    const uint32_t early;
    std::array<CText, 4096> texts{};
    uint32_t textCount = End + 1;
    uint32_t previous = Nothing;
    uint32_t bits = 0;
    uint32_t bitCount = 0;
    uint32_t width = 9;
    bool isAtEnd = false;

    void TakeCode(uint32_t code) {
        if (code == End) {
            isAtEnd = true;
            return;
        }
        if (code == Clear) {
            textCount = End + 1;
            width = 9;
            previous = Nothing;
            return;
        }
        // A code may equal textCount: it then means the text that is added just below. After 65
        // ("A"), code 258 is "A" and its own first byte, "AA". Without a previous text there is
        // nothing to build it from.
        if (code > textCount || (code == textCount && previous == Nothing)) {
            throw std::runtime_error("the stream is damaged");
        }
        // Must come before Pass, which may need the new text. A full table stays as it is until it
        // is cleared.
        if (previous != Nothing && textCount < texts.size()) {
            const CText& start = Get(previous);
            const uint8_t last = code == textCount ? start.first : Get(code).first;
            texts[textCount++] = {previous, start.length + 1, start.first, last};
        }
        previous = code;
        Pass(code);
        // With early growth, codes get 10 bits once textCount is 511, otherwise at 512.
        while (width < 12 && textCount + early >= 1U << width) {
            ++width;
        }
    }
    // Fills in the texts of single bytes when they are asked for, so read "first" and "last"
    // through this.
    CText& Get(uint32_t code) {
        if (code < Clear) {
            texts[code].first = texts[code].last = static_cast<uint8_t>(code);
        }
        return texts[code];
    }
    void Pass(uint32_t code) {
        std::array<uint8_t, 4096> text;
        const uint32_t length = Get(code).length;
        // Follows the links from the last byte to the first, hence writes backwards. The buffer
        // suffices: 3838 added texts make at most 3839 bytes.
        for (uint32_t i = length; i > 0; --i, code = texts[code].start) {
            text[i - 1] = Get(code).last;
        }
        getNext()->write(text.data(), length);
    }
};

enum class EPacking { Flate, Lzw, RunLength };

/// The pipelines of one stream, the last one first.
template <EPacking Packing>
class TFilter final : public QPDFStreamFilter {
public:
    bool setDecodeParms(QPDFObjectHandle parameters) override {
        if (parameters.isDictionary()) {
            QPDFObjectHandle early = parameters.getKey("/EarlyChange");
            growsEarly = !early.isInteger() || early.getIntValue() != 0;
        }
        return prediction.Read(parameters);
    }
    bool isSpecializedCompression() override { return Packing == EPacking::RunLength; }
    Pipeline* getDecodePipeline(Pipeline* next) override {
        // Must be asked about qpdf's own target, before "next" is replaced by a stage of this
        // filter.
        const bool isCounted = currentLimit != nullptr && !HasLimit(*next);
        if (prediction.predictor != 1) {
            next = Add<CRowsRestorer>(next, prediction);
        }
        // Stands directly behind the decoder, so the head bytes of PNG rows count too.
        if (isCounted) {
            next = Add<CCounter>(next, *currentLimit);
        }
        if constexpr (Packing == EPacking::Flate) {
            return Add<Pl_Flate>("flate", next, Pl_Flate::a_inflate);
        } else if constexpr (Packing == EPacking::Lzw) {
            return Add<CLzwDecoder>(next, growsEarly);
        } else {
            return Add<Pl_RunLength>("run length", next, Pl_RunLength::a_decode);
        }
    }

private:
    CPrediction prediction;
    bool growsEarly = true;
    // Owns the stages, which know each other by plain pointers, so the filter must live as long as
    // they are used.
    std::vector<std::unique_ptr<Pipeline>> pipelines;

    template <class Stage, class... Arguments>
    Pipeline* Add(Arguments&&... arguments) {
        return pipelines.emplace_back(std::make_unique<Stage>(std::forward<Arguments>(arguments)...)).get();
    }
};

}  // namespace

// Each call of a factory makes a new filter, since parameters and stages belong to a single
// stream. Must run before the streams are decoded.
void RegisterStreamFilters() {
    QPDF::registerStreamFilter("/FlateDecode", [] { return std::make_shared<TFilter<EPacking::Flate>>(); });
    QPDF::registerStreamFilter("/LZWDecode", [] { return std::make_shared<TFilter<EPacking::Lzw>>(); });
    QPDF::registerStreamFilter("/RunLengthDecode", [] { return std::make_shared<TFilter<EPacking::RunLength>>(); });
}

}  // namespace PdfService
