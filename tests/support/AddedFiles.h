#pragma once

#include "engine/Images.h"
#include "support/Documents.h"
#include "support/Files.h"

#include <Kavari/IDocumentProcessor.h>

#include <functional>

/// Files that become pages, and a host that looks on.
namespace Tests {

/// Writes pages of 60, 61, 62... pixels in width.
inline void WriteImageFile(VObj::CUnicodeStringView path, Image::EFileFormat format, int32_t pageCount = 1) {
    const auto writer = GetImageServices()->GetFormats()->FindFormat(format)->OpenWriter(path);
    for (int32_t page = 0; page < pageCount; ++page) {
        writer->AddPage(*MakeSample(Image::EColorType::Gray, {60 + page, 40}), nullptr);
    }
    writer->Close();
}

/// Keeps what it is told as text, and answers what the test says.
class CAddingHost final : public Kavari::IDocumentAddImagesCallback, public Kavari::IProcessingCallback {
public:
    void OnProgress(int32_t pagesDone, int32_t pageCount, int32_t filesDone, int32_t fileCount) override {
        progress = std::to_string(pagesDone) + "/" + std::to_string(pageCount) + " " + std::to_string(filesDone) + "/" +
                   std::to_string(fileCount);
        onProgress(pagesDone);
    }
    void OnFileError(VObj::CUnicodeStringView fileName, const Kavari::CProcessingMessage& message) override {
        errors.push_back(VObj::ToUtf8(VObj::FileSystem::GetNameExt(fileName)) + ": " + VObj::ToUtf8(message.text));
    }
    bool RequestPassword(VObj::CUnicodeStringView, VObj::CUnicodeString& given, bool, int32_t) override {
        given = password;
        return !password.empty();
    }
    void SelectPages(VObj::CUnicodeStringView path, VObj::CUnicodeStringView, VObj::CArray<int32_t>& pages) override {
        selectPages(path, pages);
    }

    VObj::COptional<int32_t> GetStorageMode(const Kavari::CAddPageInfo& page) override {
        imageFormat = page.imageFormat;
        return std::nullopt;
    }

    void ProcessMessages() override {}
    bool IsCancelled() override { return isCancelled; }
    void SetProgress(int32_t value) override {
        percent = value;
        onPercent(value);
    }
    void ReportMessage(const Kavari::CProcessingMessage& message) override { messages += VObj::ToUtf8(message.text); }
    void BeginStage() override { ++openStages; }
    void EndStage() override { --openStages; }

    /// For everything that happens on the way.
    Kavari::CAddImagesParams GetParams(const Kavari::IDocumentPage* before = nullptr) {
        return {.callback = VObj::CPtr<IProcessingCallback>(this),
                .addImagesCallback = VObj::CPtr<IDocumentAddImagesCallback>(this),
                .before = before};
    }

    std::function<void(int32_t pagesDone)> onProgress = [](int32_t) {};
    std::function<void(int32_t percent)> onPercent = [](int32_t) {};
    std::function<void(VObj::CUnicodeStringView path, VObj::CArray<int32_t>& pages)> selectPages =
        [](VObj::CUnicodeStringView, VObj::CArray<int32_t>&) {};
    VObj::CUnicodeString password;
    /// Of the page that was described last.
    Image::EFileFormat imageFormat{};
    bool isCancelled = false;
    std::string progress;
    std::vector<std::string> errors;
    std::string messages;
    int32_t percent = -1;
    int32_t openStages = 0;
};

/// All pages by their numbers, each with its source's name and its place there: "1:a.png[0] 2:b.tif[1]".
inline std::string SourcesOf(Kavari::CBatch& document) {
    auto pages = document.Pages().GetPages();
    Kavari::SortPagesByNumber(pages);
    std::string text;
    for (const auto& page : pages) {
        const auto event = page->GetCreateEvent();
        text += (text.empty() ? "" : " ") + std::to_string(page->GetIndex()) + ":" +
                VObj::ToUtf8(VObj::FileSystem::GetNameExt(event->GetSourceFilePath())) + "[" +
                std::to_string(event->GetSourceFileIndex()) + "]";
    }
    return text;
}

}  // namespace Tests
