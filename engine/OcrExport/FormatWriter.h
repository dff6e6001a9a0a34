#pragma once

#include "OcrExport/Files/SideFolder.h"
#include "OcrExport/Page/PageReading.h"

#include <Export/IExporter.h>

namespace OcrExport {

/// What a writer is made with beside its parameters. All of it outlives the writer.
struct CWriterTools {
    VObj::CBaseFile& file;
    /// For all that doesn't go into the file.
    CSideFolder& sideFolder;
    Export::IExporterCallback& callback;
    /// The content of the file that is replaced; null without one.
    VObj::CBaseFile* oldFile = nullptr;
    // What the document knows of its styles; both may be null.
    const TextLayout::IStyleCollection* styles = nullptr;
    Export::IStyleNameSupport* styleNames = nullptr;
    /// How many the file gets.
    int32_t pageCount = 1;

    /// That of a paragraph style; empty when nobody has named it.
    VObj::CUnicodeString GetStyleName(const VObj::CGuid& id) const {
        if (styleNames != nullptr) {
            return styleNames->GetStyleNameById(id);
        }
        const auto style = styles != nullptr ? styles->FindParagraphStyle(id) : std::nullopt;
        return style ? style->name : VObj::CUnicodeString();
    }
};

/// Writes a file of one format. Pages come in their order and are gone afterwards.
///
/// A new format is a class in files of its own and a line in Formats.cpp. The class says what it is told, which of that
/// acts when pages are read, and what it is made with:
///
///     class CTextWriter final : public IFormatWriter {
///     public:
///         using Params = Export::CTextParams;
///         static CReadingRules GetReadingRules(const Params& params);
///         CTextWriter(const Params& params, const CWriterTools& tools);
class IFormatWriter {
public:
    virtual ~IFormatWriter() = default;
    virtual void AddPage(const CPage& page) = 0;
    /// Nothing may be added afterwards.
    virtual void Finish() = 0;
};

}  // namespace OcrExport
