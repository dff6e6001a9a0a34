/// Makes files from the pages of a document.

#include "Host.h"
#include "Progress.h"

#include <Kavari/IDocumentExporter.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Host {

using namespace Kavari;
namespace FileSystem = VObj::FileSystem;

static constinit const VObj::TError<2> UnknownEnding{u"HOST_UNKNOWN_ENDING",
                                                     u"The end of \"%0\" says no format. These are known: %1."};
static constinit const VObj::TError<0> NotExported{u"HOST_NOT_EXPORTED", u"Not all files could be made."};

namespace {

/// The longer endings first.
constexpr std::pair<VObj::CUnicodeStringView, TDocumentExportFormat> Documents[] = {
    {u".alto.xml", TDocumentExportFormat::Alto}, {u".pdf", TDocumentExportFormat::Pdf},
    {u".docx", TDocumentExportFormat::Rtf_C},    {u".odt", TDocumentExportFormat::Rtf_D},
    {u".rtf", TDocumentExportFormat::Rtf_A},     {u".doc", TDocumentExportFormat::Rtf_B},
    {u".xlsx", TDocumentExportFormat::XL_B},     {u".xls", TDocumentExportFormat::XL_A},
    {u".pptx", TDocumentExportFormat::Ppt},      {u".html", TDocumentExportFormat::Html},
    {u".htm", TDocumentExportFormat::Html},      {u".epub", TDocumentExportFormat::Epub},
    {u".fb2", TDocumentExportFormat::Ebook},     {u".txt", TDocumentExportFormat::Text},
    {u".csv", TDocumentExportFormat::Csv},       {u".xml", TDocumentExportFormat::Xml},
    {u".json", TDocumentExportFormat::Json},     {u".djvu", TDocumentExportFormat::Djvu},
    {u".xps", TDocumentExportFormat::Xps},
};
/// With all colours.
constexpr std::pair<VObj::CUnicodeStringView, TImageSaveFormat> Pictures[] = {
    {u".png", TImageSaveFormat::PngColor},      {u".tif", TImageSaveFormat::TiffColorZip},
    {u".tiff", TImageSaveFormat::TiffColorZip}, {u".jpg", TImageSaveFormat::JpegColor},
    {u".jpeg", TImageSaveFormat::JpegColor},    {u".jp2", TImageSaveFormat::Jpeg2000Color},
    {u".bmp", TImageSaveFormat::BmpColor},
};

template <class Formats>
const auto* FindFormat(const Formats& formats, VObj::CUnicodeStringView path) {
    VObj::CUnicodeString lower(path);
    std::ranges::transform(lower, lower.begin(),
                           [](char16_t c) { return c >= u'A' && c <= u'Z' ? static_cast<char16_t>(c + 32) : c; });
    const auto* const found =
        std::ranges::find_if(formats, [&](const auto& format) { return lower.ends_with(format.first); });
    return found != std::end(formats) ? found : nullptr;
}

VObj::CArray<VObj::CUnicodeString> GetKnownEndings() {
    VObj::CArray<VObj::CUnicodeString> endings;
    const auto add = [&](const auto& format) { endings.emplace_back(format.first); };
    std::ranges::for_each(Documents, add);
    std::ranges::for_each(Pictures, add);
    return endings;
}

/// "a.alto.xml" becomes "a - 0001.alto.xml" and so on; the library knows of the last part of such an ending only.
class CFilePerPage final : public IExportPagesSplit {
public:
    explicit CFilePerPage(std::size_t endingLength) : length(endingLength) {}

    CPagesSplit Split(const CDocumentPagesArray& pages, VObj::CUnicodeStringView path) override {
        constexpr VObj::CUnicodeStringView simple = u".x";
        const VObj::CUnicodeStringView ending = path.substr(path.size() - length);
        CPagesSplit split = VObj::CreateObject<IExportPagesSplit>(u"Kavari.FilePerPageSplit")
                                ->Split(pages, VObj::CUnicodeString(path.substr(0, path.size() - length)) += simple);
        for (CSplitFile& file : split.files) {
            file.path.replace(file.path.size() - simple.size(), simple.size(), ending);
        }
        return split;
    }

private:
    const std::size_t length;
};

CExportTarget MakeTarget(const VObj::CUnicodeString& file, VObj::CUnicodeStringView ending, bool isEach) {
    const VObj::CUnicodeString path = FileSystem::CanonicalizePath(file);
    return isEach ? CExportTarget{path, TExportPagesSplitKind::Custom, VObj::Make<CFilePerPage>(ending.size())}
                  : CExportTarget{path, TExportPagesSplitKind::SingleFile, nullptr};
}

/// Whoever presses Ctrl-C too late has his files, and is told so.
void CheckIsDone(bool areAllThere) {
    if (!areAllThere) {
        CInterruptible::Check();
        VObj::GenerateCheck(NotExported);
    }
}

}  // namespace

void RefuseEnding(const VObj::CUnicodeString& file, const VObj::CArray<VObj::CUnicodeString>& known) {
    VObj::GenerateCheck(UnknownEnding, file, VObj::JoinStrings(known, u" "));
}

void Export(IDocument& document, const CDocumentPagesArray& pages, const VObj::CUnicodeString& file, bool isEach) {
    const CInterruptible interruptible;
    const auto callback = VObj::Make<CHostCallback>();
    IDocumentExporter& exporter = document.GetExporter();
    bool areAllThere = false;
    VObj::CArray<VObj::CUnicodeString> made;
    if (const auto* const format = FindFormat(Documents, file)) {
        const CExportTarget target = MakeTarget(file, format->first, isEach);
        for (const CExportFileName& name : exporter.GetExportFileNames(pages, format->second, target)) {
            made.push_back(name.path);
        }
        areAllThere = exporter.Export(pages, format->second, {}, target, pages.size() > 1, callback.Get(), nullptr) ==
                      TExportResult::Exported;
    } else if (const auto* const picture = FindFormat(Pictures, file)) {
        const bool holdsAll = pages.size() == 1 || picture->first.starts_with(u".tif");
        const CExportTarget target = MakeTarget(file, picture->first, isEach || !holdsAll);
        made = exporter.GetImageExportFileNames(pages, target);
        areAllThere = exporter.ExportPagesAsImages(pages, picture->second, target, callback.Get(), nullptr).IsEmpty();
    } else {
        RefuseEnding(file, GetKnownEndings());
    }
    CheckIsDone(areAllThere);
    for (const VObj::CUnicodeString& path : made) {
        std::printf("%s\n", VObj::ToUtf8(path).c_str());
    }
}

void Inject(IDocument& document, const CDocumentPagesArray& pages, const VObj::CUnicodeString& file) {
    const CInterruptible interruptible;
    const VObj::CUnicodeString path = FileSystem::CanonicalizePath(file);
    CInjectTextLayerSettings settings;
    settings.usesWorkers = pages.size() > 1;
    const TExportResult result =
        document.GetExporter().InjectTextLayer(pages, path, settings, VObj::Make<CHostCallback>().Get());
    CheckIsDone(result == TExportResult::Exported && !pages.empty());
    std::printf("%s\n", VObj::ToUtf8(path).c_str());
}

}  // namespace Host
