#include "Export/ClipboardExporter.h"

#include "Layout/Translators/EngineToDPLayoutTranslator.h"
#include "Library/StepCallback.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/TempFile.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

/// What a kind of data is written as, and how the bytes of that file become what clipboards hold.
struct CClipboardForm {
    Export::EClipboardFormat format;
    std::ptrdiff_t droppedBytes;
    std::size_t addedZeros;
};

static CClipboardForm GetForm(TClipboardDataKind kind) {
    using Export::EClipboardFormat;
    constexpr CClipboardForm forms[] = {
        {EClipboardFormat::Rtf, 0, 0},
        {EClipboardFormat::UnicodeText, 2, 2},  // without its mark
        {EClipboardFormat::Text, 0, 1},
        {EClipboardFormat::Html, 0, 0},
    };
    const auto index = static_cast<std::size_t>(kind);
    VObj::Verify(index < std::size(forms));
    return forms[index];
}

void CClipboardExporter::Prepare(const VObj::CArray<Export::CClipboardItem>& selected, ILayout& pageLayout,
                                 VObj::CPtr<IProcessingCallback> processingCallback, uint32_t exporterFlags) {
    VObj::Verify(!selected.empty() && processingCallback != nullptr);
    layout = CEngineToDPLayoutTranslator({}).Run(pageLayout);
    items = selected;
    callback = VObj::Make<CStepCallback>(std::move(processingCallback), 0, 100);
    flags = exporterFlags;
}

VObj::CBytes CClipboardExporter::GetClipboardData(TClipboardDataKind kind) {
    VObj::Verify(layout != nullptr);
    const CClipboardForm form = GetForm(kind);
    const VObj::CUnicodeString path = VObj::TempFile::NewInDir(VObj::FileSystem::GetVirtualRootDir(), u"tmp", u"tmp");
    const VObj::CRollback deletingFile([&] { VObj::TempFile::Delete(path); });
    try {
        VObj::CreateObject<Export::IExporter>(u"OCRExport.Exporter")
            ->ExportToClipboard(form.format, path, *layout, *callback, items, flags);
    } catch (const VObj::CUserException&) {
        return {};
    }
    VObj::CBytes data = VObj::CFile(path, VObj::EOpen::Read).ReadToEnd<VObj::CBytes>();
    data.erase(data.begin(), data.begin() + std::min(form.droppedBytes, std::ssize(data)));
    data.resize(data.size() + form.addedZeros);
    return data;
}

}  // namespace Kavari
