#pragma once

#include "engine/ExportedPages.h"
#include "support/Files.h"

#include "Brisca/PdfText.h"
#include "Zlib/ZlibFile.h"

#include <Export/PdfParams.h>
#include <PdfService/IPdfServices.h>

#include <VObj/Files/File.h>
#include <VObj/Modules/ClassRegistry.h>

/// PDF files on their way out and in again.
namespace Tests {

struct CExport {
    VObj::CPtr<Export::IPdfExportParams> object = VObj::Make<Export::IPdfExportParams>();
    Export::CPdfParams& params = object->values;
    VObj::CPtr<Export::IPdfExporter> exporter = VObj::CreateObject<Export::IPdfExporter>(u"OCRExport.PDFExporter");
    CExportHost host;

    CExport() {
        params.information.creationDate = params.information.modificationDate = u"D:20240131120000Z";
        exporter->SetParams(object);
    }
    void Run(CExportedDocument& document, VObj::CUnicodeStringView path, const Export::CExportSources& sources) const {
        exporter->BeginDocument(path);
        exporter->AddPages(document, sources);
        exporter->EndDocument();
    }
    void Run(CExportedDocument& document, VObj::CUnicodeStringView path) { Run(document, path, {host}); }
};

/// What the engine's own reader finds in a file.
class CReadBack {
public:
    explicit CReadBack(VObj::CUnicodeStringView path, VObj::CUnicodeString password = {})
        : file(path, VObj::EOpen::Read),
          document(VObj::CreateObject<PdfService::IPdfServices>(u"PdfService.IPdfServices")
                       ->OpenDocument(file, VObj::Make<CPassword>(std::move(password)))) {}

    bool IsOpen() const { return document != nullptr; }
    PdfService::IPdfDocument& Get() const { return *document; }
    /// Places are pixels of 300 dpi.
    AuxInfo::CPdfText GetLetters(int32_t page = 0) const {
        const auto layer = document->GetAuxData()->MakePageAuxData(page, 300, nullptr)->GetTextLayer();
        const auto text = VObj::As<AuxInfo::IPdfTextContent>(layer);
        return text != nullptr ? text->GetText() : AuxInfo::CPdfText();
    }
    VObj::CString GetText(int32_t page = 0) const {
        VObj::CString all;
        for (const auto& letter : GetLetters(page).letters) {
            const char32_t code = letter.code;
            all += VObj::ToUtf8(code > 0xFFFF ? VObj::CUnicodeString{static_cast<char16_t>(0xD7C0 + (code >> 10)),
                                                                     static_cast<char16_t>(0xDC00 + (code & 0x3FF))}
                                              : VObj::CUnicodeString(1, static_cast<char16_t>(code)));
            all += letter.endsWord ? " " : "";
        }
        return all;
    }

private:
    class CPassword final : public PdfService::IPdfProcessingCallback {
    public:
        explicit CPassword(VObj::CUnicodeString known) : password(std::move(known)) {}
        VObj::COptional<VObj::CUnicodeString> GetPassword() override { return password; }
        bool ReportWarning(int32_t, VObj::CUnicodeStringView text) override {
            ADD_FAILURE() << VObj::ToUtf8(text);
            return true;
        }

    private:
        const VObj::CUnicodeString password;
    };
    VObj::CFile file;
    VObj::CPtr<PdfService::IPdfDocument> document;
};

/// The file with all that is packed in it beside it.
inline std::string Unpack(VObj::CUnicodeStringView path) {
    std::string all = ReadText(path);
    const std::string packed = all;
    constexpr std::string_view begin = "stream\n";
    for (std::size_t at = packed.find(begin); at != std::string::npos; at = packed.find(begin, at + 1)) {
        VObj::CMemoryFile file(
            VObj::CBytes(packed.begin() + static_cast<std::ptrdiff_t>(at + begin.size()), packed.end()), u"stream");
        VObj::Swallow<VObj::CException>([&] {
            Zlib::CZlibFile zlib(file, Zlib::EDirection::Reading);
            std::string block(65536, '\0');
            for (std::size_t count = 1; count > 0;) {
                count = zlib.Read(block.data(), block.size());
                all.append(block, 0, count);
            }
        });
    }
    return all;
}

}  // namespace Tests
