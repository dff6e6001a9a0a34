#include "Drawings.h"
#include "Languages.h"
#include "Pictures.h"
#include "Texts.h"

#include <poll.h>
#include <poppler-document.h>
#include <poppler-image.h>
#include <poppler-page-renderer.h>
#include <poppler-page.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/syscall.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>
#include <thread>

/// Shows pages of PDF files and turns drawings into PDF files, for an engine that may end this process at any time:
/// a small file can keep any renderer busy for ever.
namespace PdfReader {

/// Puts results where the engine finds them.
class CResult {
public:
    CResult() { isGood = ftruncate(ResultDescriptor, 0) == 0; }

    void Write(const void* bytes, std::size_t count) {
        const char* const from = static_cast<const char*>(bytes);
        for (std::size_t done = 0; isGood && done < count;) {
            const ssize_t written = pwrite(ResultDescriptor, from + done, count - done, size);
            isGood = written > 0;
            done += static_cast<std::size_t>(std::max<ssize_t>(written, 0));
            size += written;
        }
    }
    bool IsGood() const { return isGood; }
    CAnswer GetAnswer() const { return {isGood ? size : -1}; }

private:
    bool isGood = false;
    int64_t size = 0;
};

static CAnswer ShowPage(const poppler::page& page, const CRequest& request) {
    const auto [width, height] = GetShownSize(page);
    if (!(width > 0 && height > 0) || request.width <= 0 || request.height <= 0) {
        return {};
    }
    poppler::page_renderer renderer;
    renderer.set_image_format(request.isInColors ? poppler::image::format_rgb24 : poppler::image::format_gray8);
    // Without hinting: parts of fonts often lack what it takes, and their letters would not be seen.
    for (const auto hint : {poppler::page_renderer::antialiasing, poppler::page_renderer::text_antialiasing}) {
        renderer.set_render_hint(hint, true);
    }
    const poppler::image image = renderer.render_page(&page, 72 * request.width / width, 72 * request.height / height,
                                                      0, 0, request.width, request.height);
    if (!image.is_valid() || image.width() != request.width || image.height() != request.height) {
        return {};
    }
    CResult result;
    const std::string head = (request.isInColors ? "P6\n" : "P5\n") + std::to_string(request.width) + ' ' +
                             std::to_string(request.height) + "\n255\n";
    result.Write(head.data(), head.size());
    const std::size_t rowSize = static_cast<std::size_t>(request.width) * (request.isInColors ? 3 : 1);
    const auto stride = static_cast<std::size_t>(image.bytes_per_row());
    if (stride == rowSize) {
        result.Write(image.const_data(), rowSize * static_cast<std::size_t>(request.height));
    } else {
        for (std::size_t y = 0; y < static_cast<std::size_t>(request.height) && result.IsGood(); ++y) {
            result.Write(image.const_data() + y * stride, rowSize);
        }
    }
    return result.GetAnswer();
}

static CAnswer FindPageLanguages(const poppler::page& page) {
    const poppler::byte_array text = page.text().to_utf8();
    const std::vector<CLanguage> languages = FindLanguages({text.begin(), text.end()});
    CResult result;
    result.Write(languages.data(), languages.size() * sizeof(CLanguage));
    return result.GetAnswer();
}

static CAnswer WriteText(const poppler::page& page) {
    const CPageText text = ReadText(page);
    CResult result;
    result.Write(&text.head, sizeof(text.head));
    result.Write(text.fonts.data(), text.fonts.size() * sizeof(CFont));
    result.Write(text.letters.data(), text.letters.size() * sizeof(CLetter));
    return result.GetAnswer();
}

/// What is said of the whole document, without the PDF library.
static CAnswer AnswerOther(const CRequest& request) {
    const std::string path = "/proc/self/fd/" + std::to_string(DocumentDescriptor);
    CResult result;
    const auto write = [&](const void* bytes, std::size_t count) {
        result.Write(bytes, count);
        return result.IsGood();
    };
    bool isDone = true;
    if (request.task == ETask::ConvertSvg) {
        isDone = ConvertSvg(DocumentDescriptor, write);
    } else if (request.task == ETask::ConvertXps) {
        isDone = ConvertXps(path, write);
    } else if (request.task == ETask::MeasurePictures) {
        const std::vector<CPictureSize> sizes = MeasurePictures(path);
        result.Write(sizes.data(), sizes.size() * sizeof(CPictureSize));
    } else {
        const std::string picture = ShowPicture(path, request.page);
        result.Write(picture.data(), picture.size());
    }
    return isDone ? result.GetAnswer() : CAnswer();
}

class CReader {
public:
    CAnswer Answer(const CRequest& request) {
        if (request.task >= ETask::ConvertSvg) {
            return AnswerOther(request);
        }
        const std::string password(request.password, strnlen(request.password, sizeof(request.password)));
        std::unique_ptr<poppler::document> smallFile;
        if (request.isSmallFile) {
            smallFile = Open(SmallFileDescriptor, {});
        } else if (!document) {
            document = Open(DocumentDescriptor, password);
        }
        const std::unique_ptr<poppler::document>& source = request.isSmallFile ? smallFile : document;
        const std::unique_ptr<poppler::page> page(source ? source->create_page(request.page) : nullptr);
        if (!page) {
            return {};
        }
        return request.task == ETask::FindLanguages ? FindPageLanguages(*page)
               : request.task == ETask::ReadText    ? WriteText(*page)
                                                    : ShowPage(*page, request);
    }

private:
    std::unique_ptr<poppler::document> document;

    static std::unique_ptr<poppler::document> Open(int descriptor, const std::string& password) {
        const std::string path = "/proc/self/fd/" + std::to_string(descriptor);
        std::unique_ptr<poppler::document> opened(poppler::document::load_from_file(path, password, password));
        return opened && !opened->is_locked() ? std::move(opened) : nullptr;
    }
};

/// Ends this process as soon as nobody is left to ask it. The socket alone doesn't tell, since a process that the
/// engine has forked may hold it, too.
static void WatchEngine() {
    const auto engine = static_cast<int>(syscall(SYS_pidfd_open, getppid(), 0));
    pollfd ends[] = {{SocketDescriptor, POLLRDHUP, 0}, {engine, POLLIN, 0}};
    while (poll(ends, std::size(ends), -1) < 1) {
    }
    _exit(0);
}

static void SetLimits() {
    constexpr rlimit noDumps{0, 0};
    setrlimit(RLIMIT_CORE, &noDumps);
#ifndef __SANITIZE_ADDRESS__  // which takes far more addresses than memory
    constexpr rlimit memory{rlim_t{2} << 30, rlim_t{2} << 30};
    setrlimit(RLIMIT_AS, &memory);
#endif
    close_range(ResultDescriptor + 1, ~0U, 0);
}

}  // namespace PdfReader

int main() {
    using namespace PdfReader;
    SetLimits();
    std::thread(WatchEngine).detach();
    poppler::set_debug_error_function([](const std::string&, void*) {}, nullptr);
    CReader reader;
    for (CRequest request; Receive(SocketDescriptor, request);) {
        const CAnswer answer = reader.Answer(request);
        if (send(SocketDescriptor, &answer, sizeof(answer), MSG_NOSIGNAL) != sizeof(answer)) {
            break;
        }
    }
    _exit(0);  // the watching thread is still there
}
