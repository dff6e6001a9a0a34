#include "Recognition/Texts/TextEngine.h"

#include "Recognition/Texts/LetterNetworks.h"

#include <omp.h>
#include <sys/mman.h>
#include <tesseract/ocrclass.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <mutex>
#include <thread>

namespace Recognition {

namespace {

/// A file without a name, for the words that an engine reads when it is made.
class CWordsFile {
public:
    explicit CWordsFile(const VObj::CString& words) : file(memfd_create("words", MFD_CLOEXEC)) {
        for (std::size_t written = 0; written < words.size();) {
            const ssize_t count = write(file, words.data() + written, words.size() - written);
            if (count <= 0) {
                VObj::GenerateCheck(VObj::ERR_RECOGNITION_FAILED);
            }
            written += static_cast<std::size_t>(count);
        }
    }
    CWordsFile(const CWordsFile&) = delete;
    CWordsFile& operator=(const CWordsFile&) = delete;
    ~CWordsFile() { close(file); }

    VObj::CString GetPath() const { return "/proc/self/fd/" + std::to_string(file); }

private:
    const int file;
};

/// Asks whether to go on, from inside the engine, where no exception may pass.
class CMonitor {
public:
    explicit CMonitor(const Ocr::CProgress& callerProgress) : progress(callerProgress) {
        monitor.cancel_this = this;
        monitor.cancel = [](void* self, int) { return static_cast<CMonitor*>(self)->IsStopped(); };
    }

    tesseract::ETEXT_DESC* Get() { return &monitor; }
    /// Raises what the caller raised.
    bool WasStopped() const {
        if (raised) {
            std::rethrow_exception(raised);
        }
        return isStopped;
    }

private:
    const Ocr::CProgress& progress;
    tesseract::ETEXT_DESC monitor;
    std::exception_ptr raised;
    bool isStopped = false;

    bool IsStopped() {
        constexpr int32_t last = 68;  // where the engine's own count ends
        try {
            isStopped = isStopped || (progress && !progress(std::min<int32_t>(monitor.progress * 100 / last, 100)));
        } catch (...) {
            raised = std::current_exception();
            isStopped = true;
        }
        return isStopped;
    }
};

void MakeSilent(tesseract::TessBaseAPI& api) {
    api.SetVariable("debug_file", "/dev/null");
    setMsgSeverity(L_SEVERITY_NONE);
}

/// Told by every fourth pixel each way.
bool IsMostlyBlack(PIX* part) {
    const CPix sample(pixScaleBySampling(part, 0.25f, 0.25f));  // null for a line of pixels
    return GetBlackShare(Checked(pixConvertTo1(sample ? sample.get() : part, 128)).get()) > 0.5f;
}

/// Engines that nobody uses, the last used one at the end.
struct CEngineCache {
    struct CEntry {
        CEngineSetup setup;
        std::unique_ptr<CTextEngine> engine;
    };
    std::mutex mutex;
    VObj::CArray<CEntry> idle;
    std::size_t limit = std::max(std::thread::hardware_concurrency(), 1U);
    bool isReleasedAtExit = false;
};

/// Never destroyed, but emptied while the process ends: the library has a cache of its own, which goes after that.
CEngineCache& Cache() {
    static auto* const cache = new CEngineCache;
    return *cache;
}

/// Takes out the oldest engines beyond the limit, to be destroyed without the lock.
VObj::CArray<CEngineCache::CEntry> TakeSurplus(CEngineCache& cache) {
    VObj::CArray<CEngineCache::CEntry> surplus;
    const auto count = static_cast<std::ptrdiff_t>(cache.idle.size() - std::min(cache.idle.size(), cache.limit));
    std::move(cache.idle.begin(), cache.idle.begin() + count, std::back_inserter(surplus));
    cache.idle.erase(cache.idle.begin(), cache.idle.begin() + count);
    return surplus;
}

void SetCacheLimit(std::size_t limit) {
    VObj::CArray<CEngineCache::CEntry> surplus;
    const std::lock_guard lock(Cache().mutex);
    Cache().limit = limit;
    surplus = TakeSurplus(Cache());
}

/// To be called once an engine was made, and thus the library's own cache.
void ReleaseEnginesAtExit() {
    const std::lock_guard lock(Cache().mutex);
    if (!std::exchange(Cache().isReleasedAtExit, true)) {
        std::atexit([] { SetCacheLimit(0); });
    }
}

}  // namespace

void CTesseract::SetPage(const Ocr::CPreparedPixels& page, const VObj::CRect& part) {
    const CPixView view(page.pixels);
    SetImage(view);
    SetSourceResolution(page.resolution);
    SetRectangle(part.left, part.top, Width(part), Height(part));
    if (part == BoundsOf(view)) {  // a copy of all pixels takes longer than the question
        isMostlyBlack = IsMostlyBlack(view);
        return;
    }
    CPix cut = Cut(view, part);
    isMostlyBlack = IsMostlyBlack(cut.get());
    SetInputImage(cut.release());  // in a part as wide as the page, lines would be read at the page's other end
}

bool CTesseract::Threshold(PIX** binary) {
    const bool isDone = TessBaseAPI::Threshold(binary);
    if (isDone && isMostlyBlack != (GetBlackShare(*binary) > 0.5f)) {
        pixInvert(*binary, *binary);
    }
    return isDone;
}

CTextEngine::CTextEngine(const CEngineSetup& setup) {
    VObj::CString models;
    for (const VObj::CString& model : setup.models) {
        models += (models.empty() ? "" : "+") + model;
    }
    // Without any, an engine is made, and reading ends the process.
    VObj::Verify(!models.empty());
    MakeSilent(api);
    // Some are read only now, and only so they hold for all models.
    std::vector<std::string> names;
    std::vector<std::string> values;
    for (const auto& [name, value] : setup.variables) {
        names.push_back(name);
        values.push_back(value);
    }
    std::unique_ptr<CWordsFile> words;
    if (!setup.words.empty()) {
        words = std::make_unique<CWordsFile>(setup.words);
        names.emplace_back("user_words_file");
        values.push_back(words->GetPath());
    }
    const int result =
        api.Init(setup.folder.c_str(), 0, models.c_str(), setup.kind, nullptr, 0, &names, &values, false, ReadModel);
    std::vector<std::string> loaded;  // an engine is also made when only some models can be read
    if (result == 0) {
        api.GetLoadedLanguagesAsVector(&loaded);
    }
    if (!std::ranges::all_of(setup.models, [&](const VObj::CString& model) {
            return std::ranges::find(loaded, model) != loaded.end();
        })) {
        VObj::GenerateCheck(VObj::ERR_RECOGNITION_FAILED);
    }
    ReleaseEnginesAtExit();
}

void CTextEngine::SetPage(const Ocr::CPreparedPixels& page, const VObj::CRect& part, tesseract::PageSegMode mode) {
    // Anything else ends the process.
    VObj::Verify(!part.IsEmpty() &&
                 VObj::CRect{0, 0, page.pixels.size.width, page.pixels.size.height}.IncludesRect(part));
    // For this thread: the library's own threads make it many times slower on a busy machine.
    omp_set_max_active_levels(0);
    api.SetPageSegMode(mode);
    api.SetPage(page, part);
}

std::unique_ptr<tesseract::PageIterator> CTextEngine::FindLayout() {
    return std::unique_ptr<tesseract::PageIterator>(api.AnalyseLayout());
}

std::unique_ptr<tesseract::ResultIterator> CTextEngine::Read(const Ocr::CProgress& progress) {
    omp_set_max_active_levels(0);
    CMonitor monitor(progress);
    const bool isDone = api.Recognize(monitor.Get()) == 0;
    if (monitor.WasStopped()) {
        return nullptr;
    }
    std::unique_ptr<tesseract::ResultIterator> read(isDone ? api.GetIterator() : nullptr);
    if (read == nullptr) {
        VObj::GenerateCheck(VObj::ERR_RECOGNITION_FAILED);
    }
    return read;
}

VObj::COptional<COrientation> CTextEngine::DetectOrientation() {
    omp_set_max_active_levels(0);
    int degrees = 0;
    float confidence = 0;
    const char* script = nullptr;
    float scriptConfidence = 0;
    if (!api.DetectOrientationScript(&degrees, &confidence, &script, &scriptConfidence)) {
        return std::nullopt;
    }
    // The model finds letters in pictures too, and is up to 3.3 sure how they stand. Twenty words make it surer.
    constexpr float sure = 3.5;
    constexpr float sureOfScript = 5;
    return COrientation{confidence > sure ? VObj::COptional<int32_t>((360 - degrees) / 90 % 4) : std::nullopt,
                        script != nullptr ? script : "", scriptConfidence > sureOfScript};
}

CEngineLease::CEngineLease(CEngineSetup engineSetup) : setup(std::move(engineSetup)) {
    {
        CEngineCache& cache = Cache();
        const std::lock_guard lock(cache.mutex);
        const auto found = std::ranges::find(cache.idle, setup, &CEngineCache::CEntry::setup);
        if (found != cache.idle.end()) {
            engine = std::move(found->engine);
            cache.idle.erase(found);
        }
    }
    if (!engine) {
        engine = std::make_unique<CTextEngine>(setup);
    }
}

CEngineLease::~CEngineLease() {
    VObj::WarnAndContinue([this] {
        engine->Clear();
        CEngineCache& cache = Cache();
        VObj::CArray<CEngineCache::CEntry> surplus;
        const std::lock_guard lock(cache.mutex);
        cache.idle.push_back({std::move(setup), std::move(engine)});
        surplus = TakeSurplus(cache);
    });
}

void SetEngineCacheFactor(double factor) {
    const double processors = std::max(std::thread::hardware_concurrency(), 1U);
    SetCacheLimit(static_cast<std::size_t>(std::ceil(std::clamp(factor, 0.0, 16.0) * processors)));
}

bool IsEngineVariable(const VObj::CString& name, const VObj::CString& value) {
    // Has the variables and no models. Never destroyed, as it is asked until the process ends.
    static const tesseract::TessBaseAPI& api = *[] {
        auto* const made = new tesseract::TessBaseAPI;
        MakeSilent(*made);
        return made;
    }();
    int integer = 0;
    bool isSet = false;
    double number = 0;
    if (api.GetIntVariable(name.c_str(), &integer)) {
        return VObj::Value<int32_t>(VObj::FromUtf8(value)).has_value();
    }
    if (api.GetBoolVariable(name.c_str(), &isSet)) {
        return VObj::Value<bool>(VObj::FromUtf8(value)).has_value();
    }
    if (api.GetDoubleVariable(name.c_str(), &number)) {
        return VObj::Value<double>(VObj::FromUtf8(value)).has_value();
    }
    return api.GetStringVariable(name.c_str()) != nullptr;
}

}  // namespace Recognition
