#pragma once

#include "OcrExport/Files/PackedPicture.h"
#include "OcrExport/Files/ZipWriter.h"

#include <Export/BookParams.h>

namespace OcrExport {

/// A book as EPUB 2.0.1 and 3 describe it: chapters and what they show, packed into one file, with lists of all that is
/// in it, of the order in which it is read, and of its headings.
class CEpubPackage {
public:
    CEpubPackage(VObj::CBaseFile& file, const Export::CBookParams& bookParams);

    /// Fixed pages exist since version 3.
    bool IsFixed() const { return params.layout == Kavari::TEpubExportBookLayoutMode::Fixed; }
    bool IsNew() const { return params.version == Kavari::TEpubExportVersion::Ver3 || IsFixed(); }

    /// All that stands before the text of a chapter. A chapter without a title has the book's.
    std::string MakeHead(VObj::CUnicodeStringView title, std::string_view ownHead = {}) const;
    static constexpr std::string_view ChapterEnd = "</body>\n</html>\n";

    /// The next one to be read. What it shows must be there.
    void AddChapter(std::string_view name, CZipText& text, bool hasDrawing = false);
    bool HasChapters() const { return !firstChapter.empty(); }
    /// Answers its name.
    std::string AddPicture(const CPackedPicture& picture, bool isCover);
    void AddFile(std::string_view name, std::string_view type, std::string_view bytes);
    /// The place is a chapter's name, or an element of it behind a "#".
    void AddHeading(int32_t level, std::string place, VObj::CUnicodeString text);

    /// The language may be unknown.
    void Finish(std::string language, std::string_view styleSheet);

private:
    struct CHeading {
        int32_t level = 1;
        std::string place;
        VObj::CUnicodeString text;
    };

    const Export::CBookParams& params;
    CZipWriter zip;
    int32_t fileCount = 0;
    int32_t pictureCount = 0;
    std::string manifest;
    std::string spine;
    std::string firstChapter;
    std::string coverId;
    VObj::CArray<CHeading> headings;

    std::string Name(std::string_view name, std::string_view type, std::string_view properties = {});
    VObj::CUnicodeString GetTitle() const;
    std::string MakeMetadata(const std::string& id, const std::string& language) const;
    std::string MakeContents(const std::string& id) const;
    std::string MakeItems(std::size_t& next, int32_t above) const;
};

}  // namespace OcrExport
