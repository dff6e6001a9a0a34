#pragma once

#include <cstdint>

/// The PDF library unpacks the streams that hold a file's structure whole, whatever their size, and takes 150 bytes for
/// each number or name in them: 100 KB of a file could fill 8 GB. So this module brings the filters that unpack, and
/// counts.
namespace PdfService {

/// How much the structure of one file may still unpack to. What `Unpack` is asked for has a limit of its own.
class CStructureLimit {
public:
    explicit CStructureLimit(int64_t fileSize);

    /// Throws when there is no room left.
    void Take(std::size_t bytes);

    /// Counts for this limit what the calling thread unpacks meanwhile.
    class CScope {
    public:
        explicit CScope(CStructureLimit& limit);
        CScope(const CScope&) = delete;
        CScope& operator=(const CScope&) = delete;
        ~CScope();

    private:
        CStructureLimit* const previous;
    };

private:
    int64_t left;
};

/// To be called once, before the first file is opened. Outside of every scope the filters do what the library's own do,
/// for whoever else in this process uses it.
void RegisterStreamFilters();

}  // namespace PdfService
