/// Files that become pages, and the pictures of pages.

#include "Host.h"

#include <Kavari/IDocumentPageImageInfo.h>
#include <Kavari/IDocumentProcessor.h>
#include <Kavari/IImageFormatsInfo.h>
#include <Kavari/IImageOperationData.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>
#include <VObj/Undo/UndoManager.h>

#include <unistd.h>
#include <algorithm>
#include <cstdio>
#include <functional>
#include <iostream>
#include <set>

namespace Host {

using namespace Kavari;
using VObj::CPtr;

namespace {

constexpr VObj::TError<1> NotAdded{u"HOST_NOT_ADDED", u"Files that could not be added: %0."};
constexpr VObj::TError<0> NoFiles{u"HOST_NO_FILES", u"There are no files to add. Folders in a folder are passed over."};
constexpr VObj::TError<1> NoPreview{u"HOST_NO_PREVIEW", u"Page %0 has no picture that can be shown."};

/// Shows how far it is, and what can't be added. Passwords are typed in, or are the lines of the standard input.
class CAddingCallback final : public IDocumentAddImagesCallback {
public:
    ~CAddingCallback() override {
        if (isTerminal) {
            std::fprintf(stderr, "\r\033[K");
        }
    }

    void OnProgress(int32_t pagesDone, int32_t pageCount, int32_t, int32_t) override {
        if (isTerminal) {
            std::fprintf(stderr, "\r%d of %d pages", pagesDone, pageCount);
        }
    }
    void OnFileError(VObj::CUnicodeStringView, const CProcessingMessage& message) override {
        std::fprintf(stderr, "%s%s\n", isTerminal ? "\r\033[K" : "", VObj::ToUtf8(message.text).c_str());
        errorCount += message.kind == EMessageKind::Error ? 1 : 0;
    }
    bool RequestPassword(VObj::CUnicodeStringView fileName, VObj::CUnicodeString& password, bool, int32_t) override {
        std::string typed;
        if (isatty(STDIN_FILENO) == 0) {
            std::getline(std::cin, typed);
        } else if (const char* const line = getpass(("Password for " + VObj::ToUtf8(fileName) + ": ").c_str())) {
            typed = line;
        }
        password = VObj::FromUtf8(typed);
        return !password.empty();
    }

    int32_t errorCount = 0;

private:
    const bool isTerminal = isatty(STDERR_FILENO) != 0;
};

using CStep = std::function<void(IDocumentPage& page, Undo::CUndoManager& history)>;

constexpr std::pair<VObj::CUnicodeStringView, TImageOperation> Edits[] = {
    {u"invert", TImageOperation::Invert},
    {u"flip", TImageOperation::FlipVerticalAxis},
    {u"mirror", TImageOperation::FlipHorizontalAxis},
    {u"crop", TImageOperation::CropAutomatically},
    {u"whiten", TImageOperation::BackgroundWhiten},
    {u"binarise", TImageOperation::DiscardToBlackAndWhite},
};

void Rotate(IDocumentPage& page, int32_t degrees) {
    const int32_t turn = (degrees % 360 + 360) % 360;
    if (turn == 90) {
        page.ModifyImage(TImageOperation::RotateClockwise, nullptr);
    } else if (turn == 180) {
        page.ModifyImage(TImageOperation::RotateUpsideDown, nullptr);
    } else if (turn == 270) {
        page.ModifyImage(TImageOperation::RotateCounterClockwise, nullptr);
    } else {
        CRotateImageOperationData rotation;
        rotation.angle = turn;
        page.ModifyImage(TImageOperation::Rotate, &rotation);
    }
}

/// Takes the words of one edit off the front; null for what is none.
CStep TakeStep(CArguments& words) {
    const VObj::CUnicodeString name = ReadVerb(words.front());
    words = words.subspan(1);
    if (name == u"rotate" && !words.empty()) {
        const auto degrees = VObj::Value<int32_t>(words.front());
        words = words.subspan(1);
        return degrees ? [degrees = *degrees](IDocumentPage& page, auto&) { Rotate(page, degrees); } : CStep();
    }
    if (name == u"deskew") {
        return [](IDocumentPage& page, auto&) {
            const CDeskewImageOperationData anyText;
            page.ModifyImage(TImageOperation::Deskew, &anyText);
        };
    }
    if (name == u"undo") {
        return [](IDocumentPage&, Undo::CUndoManager& history) {
            if (history.CanUndo()) {
                history.Undo();
            } else {
                std::fprintf(stderr, "There is nothing to undo: only edits of the same command can be.\n");
            }
        };
    }
    for (const auto& [known, operation] : Edits) {
        if (name == known) {
            return [operation = operation](IDocumentPage& page, auto&) { page.ModifyImage(operation, nullptr); };
        }
    }
    return {};
}

void ShowEvent(const char* name, const CPtr<IDocumentPageEvent>& event) {
    if (event && !event->GetUserName().empty()) {
        std::printf("%s by %s on %s\n", name, VObj::ToUtf8(event->GetUserName()).c_str(),
                    VObj::ToUtf8(event->GetWorkstationName()).c_str());
    }
}

/// Orders names as people count: "scan" comes before "scan2", and that before "scan10". Each number is led by its
/// length.
VObj::CUnicodeString GetOrderKey(const VObj::FileSystem::CEntry& entry) {
    const auto isDigit = [](char16_t c) { return c >= u'0' && c <= u'9'; };
    const VObj::CUnicodeStringView name = VObj::CUnicodeStringView(entry.name).substr(0, entry.name.rfind(u'.'));
    VObj::CUnicodeString key;
    for (auto next = name.begin(); next != name.end();) {
        const auto end = std::find_if_not(next, name.end(), isDigit);
        if (next == end) {
            key += *next++;
            continue;
        }
        next = std::find_if(next, end, [](char16_t c) { return c != u'0'; });
        key += static_cast<char16_t>(u'0' + (end - next));
        key.append(next, end);
        next = end;
    }
    return key;
}

}  // namespace

void AddFiles(IDocument& document, CArguments files) {
    namespace FileSystem = VObj::FileSystem;
    VObj::CArray<VObj::CUnicodeString> paths;
    for (const VObj::CUnicodeString& file : files) {
        const VObj::CUnicodeString path = FileSystem::CanonicalizePath(file);
        if (!FileSystem::AccessDir(path)) {
            paths.push_back(path);
            continue;
        }
        auto entries = FileSystem::List(path);
        std::ranges::stable_sort(entries, {}, GetOrderKey);
        for (const FileSystem::CEntry& entry : entries) {
            if (!entry.isFolder && !entry.name.starts_with(u'.')) {
                paths.push_back(FileSystem::MergePath(path, entry.name));
            }
        }
    }
    if (paths.empty()) {
        VObj::GenerateCheck(NoFiles);
    }
    const auto callback = VObj::Make<CAddingCallback>();
    document.GetProcessor().AddImageFiles(paths, {.addImagesCallback = callback});
    if (callback->errorCount > 0) {
        VObj::GenerateCheck(NotAdded, VObj::UnicodeStr(callback->errorCount));
    }
}

void EditPicture(IDocumentPage& page, CArguments edits) {
    std::vector<CStep> steps;
    for (CArguments rest = edits; !rest.empty();) {
        steps.push_back(TakeStep(rest));
        if (!steps.back()) {
            RefuseArgument(VObj::JoinStrings(edits, u" "));
        }
    }
    const auto history = VObj::Make<Undo::CUndoManager>();
    page.SetUndoManager(history.Get());
    const VObj::CRollback letting([&] { page.SetUndoManager(nullptr); });
    const bool hadBlocks = page.HasSignificantBlocks();
    for (const CStep& step : steps) {
        step(page, *history);
    }
    if (hadBlocks && !page.HasSignificantBlocks()) {
        std::fprintf(stderr, "The page's text went with the old picture: recognise the page again.\n");
    }
}

void SavePreview(IDocumentPage& page, const VObj::CUnicodeString& path) {
    const auto formats = VObj::CreateObject<IImageFormatsInfo>(u"Kavari.ImageFormatsInfo");
    const VObj::CUnicodeString extension = VObj::FileSystem::GetExt(path);
    CPtr<Image::IImageFileFormat> format;
    std::set<VObj::CUnicodeString> endings;
    for (int32_t index = 0; index < formats->GetSaveFormatCount() && !format; ++index) {
        for (const VObj::CUnicodeString& known : formats->GetSaveFormatInfo(index).extensions) {
            endings.insert(u"." + known);
            format = VObj::EqualsNoCase(extension, u"." + known)
                         ? formats->GetFormatDescriptor(formats->GetSaveFormat(index))
                         : format;
        }
    }
    if (!format) {
        RefuseEnding(path, {endings.begin(), endings.end()});
    }
    const auto preview = page.GetPreview({800, 800}, false);
    if (!preview) {
        VObj::GenerateCheck(NoPreview, VObj::UnicodeStr(page.GetIndex()));
    }
    const auto writer = format->OpenWriter(VObj::FileSystem::CanonicalizePath(path));
    writer->AddPage(*VObj::As<Image::IImage>(preview->image), nullptr);
    writer->Close();
}

void ShowHistory(IDocumentPage& page) {
    const CPtr<IDocumentPageImageInfo> image = page.GetImageInfo();
    ShowEvent("added", page.GetCreateEvent());
    if (const auto source = image->GetSourceImageInfo()) {
        std::printf("from an image of %d x %d, %d dpi\n", source->GetSize().width, source->GetSize().height,
                    source->GetResolution().width);
    }
    const std::pair<bool, const char*> steps[] = {
        {image->IsPreprocessed(), "prepared"},
        {image->IsOrientationCorrectedAutomatically(true), "set upright"},
        {image->IsOrientationCorrectedByExif(), "turned as the camera was"},
        {image->IsDeskewed(), "deskewed"},
        {image->IsSplit(), "split"},
        {image->IsInverted(), "inverted"},
        {image->IsFlippedHorizontally(), "mirrored"},
        {image->IsFlippedVertically(), "flipped"},
        {image->IsDespeckled(), "despeckled"},
        {image->HasModifiedRegions(), "painted over"},
        {image->IsResolutionCorrectedAutomatically(), "given another resolution"},
    };
    for (const auto& [isDone, name] : steps) {
        if (isDone) {
            std::printf("%s\n", name);
        }
    }
    if (const VObj::rational angle = image->GetRotationAngle(); angle != VObj::rational(0)) {
        std::printf("turned by %g degrees\n", double{1} * angle.Numerator() / angle.Denominator());
    }
    ShowEvent("picture changed", page.GetImageChangeEvent());
    ShowEvent("layout changed", page.GetLayoutChangeEvent());
    ShowEvent("recognised", page.GetRecognizeEvent());
    ShowEvent("text changed", page.GetEditEvent());
    if (const auto size = image->GetImageSize()) {
        std::printf("now %d x %d, %d dpi\n", size->width, size->height, image->GetImageResolution().value_or(0));
    }
}

}  // namespace Host
