#include "Recognition/BlockReader.h"

#include "Recognition/Layout/Marks/Barcodes.h"
#include "Recognition/Layout/Marks/Checkmarks.h"
#include "Recognition/Page/Turns.h"
#include "Recognition/PageTips.h"
#include "Recognition/RecognizerSession.h"
#include "Recognition/Texts/Amounts.h"
#include "Recognition/Texts/CutLines.h"
#include "Recognition/Texts/DecimalMarks.h"
#include "Recognition/Texts/DrawnSigns.h"
#include "Recognition/Texts/FormFields.h"
#include "Recognition/Texts/IllegibleWords.h"
#include "Recognition/Texts/LetterShapes.h"
#include "Recognition/Texts/LinesReadTwice.h"
#include "Recognition/Texts/LoneLetters.h"
#include "Recognition/Texts/LookAlikes.h"
#include "Recognition/Texts/ReadText.h"
#include "Recognition/Texts/SeenLooks.h"
#include "Recognition/Texts/SignShapes.h"
#include "Recognition/Texts/TextComparison.h"
#include "Recognition/Texts/TickCircles.h"

#include <VObj/Files/FileSystem.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace Recognition {

namespace {

using DocumentProcessing::ETip;
using DocumentProcessing::IBlock;
using DocumentProcessing::ITableBlock;
using DocumentProcessing::ITextBlock;
using Recognizer::TRecognizerTextType;

/// Texts that are written by hand or in magnetic ink only.
bool IsReadable(const Recognizer::CRecognizerParams& params) {
    return !IsOnly(params,
                   {TRecognizerTextType::HandWritten, TRecognizerTextType::MicrE13B, TRecognizerTextType::MicrCmc7});
}

/// Whether a text is to be prepared by itself, apart from its page.
bool IsReadApart(const ITextBlock& block) {
    return block.textParams.skewCorrection == Kavari::TSkewCorrectionMode::Always ||
           block.recognizerParams.fieldMarking != Recognizer::TRecognizerFieldMarking::SimpleText;
}

/// Whether all that was found is a speck, which the engine takes for a bullet and the like. No sign of print is as
/// small but a point or a short dash, which may be all that a cell has. An upright line alone there is the side of a
/// box to fill in.
bool IsDust(const TextLayout::CRecognizedText& text, int32_t resolution, bool isCell) {
    if (isCell && text.text == u"|") {
        return true;
    }
    if (text.chars.size() != 1 || (isCell && (text.text == u"." || text.text == u"-"))) {
        return false;
    }
    const VObj::CRect& speck = text.chars.front().rect;
    return std::max(Width(speck), Height(speck)) * 50 <= resolution;
}

}  // namespace

void CBlockReader::Add(const CBlocks& blocks) {
    for (const VObj::CPtr<IBlock>& block : blocks) {
        VObj::Verify(block && !block->id.IsNull());
        if (!ids.insert(block->id).second) {
            continue;
        }
        const std::size_t firstJob = jobs.size();
        if (const VObj::CPtr<ITableBlock> table = VObj::As<ITableBlock>(block)) {
            for (const DocumentProcessing::CTableCell& cell : table->GetCells()) {
                VObj::Verify(!cell.content->id.IsNull());
                if (ids.insert(cell.content->id).second) {
                    AddText(cell.content, table->region->GetBoundingRect());
                }
            }
        } else {
            AddText(block);
        }
        groups.push_back({block, firstJob, jobs.size()});
    }
}

void CBlockReader::AddText(const VObj::CPtr<IBlock>& block, const VObj::COptional<VObj::CRect>& table) {
    const VObj::CPtr<ITextBlock> text = VObj::As<ITextBlock>(block);
    if (text == nullptr) {
        return;
    }
    if (!IsReadable(text->recognizerParams)) {
        report.Tip(ETip::WrongTextType, text.Get());
        return;
    }
    const Recognizer::CRecognizerParams& params = text->recognizerParams;
    if (!params.userPatternPath.empty() && jobs.empty()) {
        report.Tip(ETip::PatternNotTrained, text.Get(), VObj::FileSystem::GetName(params.userPatternPath));
    }
    if (params.languages.size() > 1 && jobs.empty()) {  // whoever hears of it knows how many are too many
        const bool areDetected = params.flags.Has(Recognizer::TRecognizerFlag::DetectLanguage);
        report.Tip(areDetected ? ETip::TooManyBaseLanguagesForDetection : ETip::TooManyBaseLanguages, text.Get());
    }
    Recognizer::CRecognizerParams own = params;
    if (text->direction == 1) {
        own.variables.emplace(RunsDownwards);
    }
    jobs.push_back({text, table || text->isInCell, table, page.GetRecognizer().GetParamsId(own), {}, -1, {}, {}});
}

VObj::CArray<VObj::CArray<VObj::CRect>> CBlockReader::FindFileRegions(const CFileText& file) const {
    VObj::CArray<VObj::CRect> taken;
    for (const CGroup& group : groups) {
        std::ranges::copy(group.block->region->GetRects(), std::back_inserter(taken));
    }
    VObj::CArray<VObj::CArray<VObj::CRect>> regions;
    std::ranges::transform(jobs, std::back_inserter(regions),
                           [](const CJob& job) { return job.block->region->GetRects(); });
    for (const VObj::CRect& word : file.FindWordsOutside(taken)) {
        const auto getShare = [&](const CJob& job) { return job.block->region->GetCommonArea(word); };
        const auto most = std::ranges::max_element(jobs, {}, getShare);
        if (5 * getShare(*most) >= 2 * Area(word)) {
            regions[static_cast<std::size_t>(most - jobs.begin())].push_back(word);
        }
    }
    return regions;
}

void CBlockReader::TakeFileText() {
    using enum Recognizer::TRecognizerFlag;
    const CFileText* const file = jobs.empty() ? nullptr : page.GetFileText(jobs.front().block->recognizerParams);
    if (file == nullptr) {
        return;
    }
    const auto wants = [&](const CJob& job, Recognizer::TRecognizerFlag flag) {
        return job.block->recognizerParams.flags.Has(flag);
    };
    const VObj::CArray<VObj::CArray<VObj::CRect>> regions = FindFileRegions(*file);
    VObj::CArray<VObj::CArray<VObj::CRect>> pictures(jobs.size());  // in cells
    for (std::size_t i = 0; i < jobs.size(); ++i) {
        CJob& job = jobs[i];
        const Recognizer::CRecognizerParams& params = job.block->recognizerParams;
        const bool isUsed =
            job.block->extractionParams.xInfoMode != Kavari::TObjectsExtractionXInfoMode::OnlyRasterInfo;
        if (isUsed && file->IsWanted(params)) {
            if (job.isCell) {
                pictures[i] = file->FindPicturesInCell(regions[i]);
            }
            CFileText::CBlockText found = file->Read(regions[i], params, pictures[i]);
            if (found.isWhole || wants(job, UseOnlyPdfText)) {
                job.text = std::move(found.content.text);
                job.fonts = std::move(found.content.fonts);
            }
        }
    }
    const CJob& longest = *std::ranges::max_element(jobs, {}, GetFileLength);
    const bool isChecked = file->GetLayer().IsStrange() || !wants(longest, AlwaysTrustPdfText);
    const bool isWrong = isChecked && !wants(longest, UseOnlyPdfText) && !IsFileConfirmed();
    for (std::size_t i = 0; i < jobs.size(); ++i) {
        CJob& job = jobs[i];
        if (wants(job, UseOnlyPdfText)) {
            continue;
        }
        if (isWrong || (wants(job, PullAndRecognize) && !IsConfirmed(job))) {
            job.text.reset();
            job.fonts.clear();
        } else if (job.text && job.text->GetLength() > 0) {
            AddDrawnSigns(*file, regions[i], job);
            AddPicturesInLines(*file, regions[i], pictures[i], job);
        }
    }
}

/// But for those that were read as signs, such as that of a currency. Cells may have larger ones with their text.
void CBlockReader::AddPicturesInLines(const CFileText& file, const VObj::CArray<VObj::CRect>& region,
                                      const VObj::CArray<VObj::CRect>& inCell, CJob& job) {
    AuxInfo::CPdfBlockText block{std::move(*job.text), std::move(job.fonts)};
    const auto isFree = [&](const VObj::CRect& picture) {
        return std::ranges::none_of(block.text.chars, [&](const TextLayout::CRecognizedChar& letter) {
            return CoversMost(picture, letter.rect) || CoversMost(letter.rect, picture);
        });
    };
    for (const VObj::CRect& picture : file.FindPicturesInLines(region)) {
        if (isFree(picture)) {
            InsertSign({&TextLayout::SmallPicture, 1}, picture, block);
        }
    }
    for (const VObj::CRect& picture : inCell) {
        if (isFree(picture)) {
            InsertPicture(picture, block);
        }
    }
    job.text = std::move(block.text);
    job.fonts = std::move(block.fonts);
}

/// Each is read with its line.
void CBlockReader::AddDrawnSigns(const CFileText& file, const VObj::CArray<VObj::CRect>& region, CJob& job) const {
    constexpr std::size_t most = 5;  // more are a drawing
    const VObj::CArray<VObj::CRect> signs = file.FindDrawnSigns(region);
    if (signs.empty() || signs.size() > most || file.IsRightToLeft()) {
        return;
    }
    const CStraightPage& straight = page.GetStraight(job.block->recognizerParams);
    AuxInfo::CPdfBlockText block{std::move(*job.text), std::move(job.fonts)};
    for (const VObj::CRect& sign : signs) {
        VObj::CRect place = sign;
        for (const TextLayout::CRecognizedLine& line : block.text.lines) {
            const VObj::CRect rect = straight.placement.FromPicture(line.rect);
            place = rect.top <= MiddleOf(sign).y && MiddleOf(sign).y < rect.bottom ? Joined(place, rect) : place;
        }
        VObj::COptional<TextLayout::CRecognizedText> read;
        VObj::WarnAndContinue([&] {  // without a model for the language, there is still all that the file tells
            read = page.GetRecognizer().Read({GetPixels(straight.pix.normalized.get()), straight.resolution, -1},
                                             {place}, job.paramsId, false, [this](int32_t) { return report.GoOn(); });
        });
        const VObj::CUnicodeString found = read ? FindSign(*read, sign) : VObj::CUnicodeString();
        if (!found.empty()) {
            InsertSign(found, straight.placement.ToPicture(sign), block);
        }
    }
    job.text = std::move(block.text);
    job.fonts = std::move(block.fonts);
}

int32_t CBlockReader::GetFileLength(const CJob& job) {
    return job.text ? job.text->GetLength() : 0;
}

/// By the longest text. One of a few words may be black on dark ground, so then others are asked, too.
bool CBlockReader::IsFileConfirmed() const {
    constexpr int32_t few = 40;
    constexpr std::size_t asked = 3;
    VObj::CArray<const CJob*> texts;
    for (const CJob& job : jobs) {
        if (job.text) {  // the others tell nothing of the file
            texts.push_back(&job);
        }
    }
    std::ranges::stable_sort(texts, std::ranges::greater(), [](const CJob* job) { return GetFileLength(*job); });
    texts.resize(std::min(texts.size(), !texts.empty() && GetFileLength(*texts.front()) < few ? asked : 1));
    return texts.empty() || std::ranges::any_of(texts, [this](const CJob* job) { return IsConfirmed(*job); });
}

/// Recognises a few lines of a text from the file and compares them.
bool CBlockReader::IsConfirmed(const CJob& job) const {
    constexpr std::size_t enoughToTell = 150;
    constexpr double leastShare = 0.6;  // wrong letters leave less than a fifth, a wrong language nine tenths
    if (!job.text) {
        return true;
    }
    const Recognizer::CRecognizerParams& params = job.block->recognizerParams;
    const CStraightPage& straight = page.GetStraight(params);
    VObj::CUnicodeString known;
    VObj::CArray<VObj::CRect> lines;
    for (const TextLayout::CRecognizedLine& line : job.text->lines) {
        if (known.size() < enoughToTell) {
            known += job.text->text.substr(static_cast<std::size_t>(line.begin),
                                           static_cast<std::size_t>(line.end - line.begin));
            lines.push_back(straight.placement.FromPicture(line.rect));
        }
    }
    if (!IsWrittenIn(known, params.languages)) {
        return true;  // recognition would know less than the file
    }
    const auto read = page.GetRecognizer().Read({GetPixels(straight.pix.normalized.get()), straight.resolution, -1},
                                                lines, job.paramsId, false, [this](int32_t) { return report.GoOn(); });
    // Small letters are read as capitals of the same shape where nothing tells their height, as in "xxxx".
    return read &&
           GetCommonShare(TextLayout::ToSmallLetters(known), TextLayout::ToSmallLetters(read->text)) >= leastShare;
}

void CBlockReader::Read() {
    for (const CGroup& group : groups) {
        const auto barcode = VObj::As<DocumentProcessing::IBarcodeBlock>(group.block);
        if (barcode && barcode->symbols.empty()) {
            ReadBarcode(*barcode);
        }
        if (const auto mark = VObj::As<DocumentProcessing::ICheckmarkBlock>(group.block)) {
            const CStraightPage prepared = page.GetPrepared();
            ReadCheckmark(prepared.pix.binary.get(), prepared.placement.FromPicture(mark->region->GetBoundingRect()),
                          *mark);
        }
    }
    if (jobs.empty() || !report.GoOn()) {
        return;
    }
    page.GetStraight(jobs.front().block->recognizerParams);  // made by one thread, for all that read
    for (CJob& job : jobs) {
        job.script = page.GetScriptFor(job.block->recognizerParams, job.block->textParams.filterLanguages);
    }
    ChooseLanguages();
    report.BeginStage(100);
    ReadJobs();
    JoinLettersInBoxes();
    DropRepeatedLines();
    CompareTexts();
}

/// The boxes for single letters that a text stands in; null for none.
const CLetterBoxes* CBlockReader::FindLetterBoxes(const CJob& job) const {
    const CStraightPage& straight = page.GetStraight(job.block->recognizerParams);
    const VObj::CRect place = GetPlace(job, straight, job.block->region->GetBoundingRect());
    const auto found = std::ranges::find_if(straight.letterBoxes, [&](const CLetterBoxes& boxes) {
        return CoversMost(boxes.rect, place) && CoversMost(place, boxes.rect);
    });
    return found != straight.letterBoxes.end() ? &*found : nullptr;
}

void CBlockReader::JoinLettersInBoxes() {
    for (CJob& job : jobs) {
        const CLetterBoxes* const boxes = job.text ? FindLetterBoxes(job) : nullptr;
        if (boxes != nullptr) {
            const CPlacement& placement = page.GetStraight(job.block->recognizerParams).placement;
            JoinLettersInCells(Width(placement.ToPicture(boxes->rect)) / boxes->count, *job.text, job.fonts);
        }
    }
}

/// But for the labels of pictures, which are told apart from texts.
void CBlockReader::DropRepeatedLines() {
    VObj::CArray<CTextOfRegion> texts;
    VObj::CArray<CTextOfRegion> pictured;
    for (CJob& job : jobs) {
        if (job.text && job.fonts.empty() && !job.isLabel) {
            texts.push_back({&*job.text, job.block->region.Get()});
            pictured.push_back({job.pictured ? &*job.pictured : &*job.text, job.block->region.Get()});
        }
    }
    if (std::ranges::any_of(jobs, [](const CJob& job) { return job.pictured.has_value(); })) {
        DropLinesReadTwice(pictured);
    }
    DropLinesReadTwice(texts);
}

/// Of the picture; none where a file has told all texts.
VObj::CArray<CTickBox> CBlockReader::FindTickCircles() const {
    const auto isRead = [](const CJob& job) { return job.text && job.fonts.empty(); };
    if (std::ranges::none_of(jobs, isRead)) {
        return {};
    }
    const CStraightPage& straight = page.GetStraight(jobs.front().block->recognizerParams);
    VObj::CArray<CTickBox> circles = FindTickCirclesOfPage(straight.pix.normalized.get(), straight.resolution);
    std::ranges::for_each(circles, [&](CTickBox& circle) { circle.rect = straight.placement.ToPicture(circle.rect); });
    return circles;
}

/// What other cells of a table, or texts of the page, tell of one that was recognised.
void CBlockReader::CompareTexts() {
    for (const CGroup& group : groups) {
        VObj::CArray<TextLayout::CRecognizedText*> cells;
        for (CJob& job : std::span(jobs).subspan(group.firstJob, group.endJob - group.firstJob)) {
            if (job.isCell && job.text && job.fonts.empty()) {
                cells.push_back(&*job.text);
            }
        }
        TellLoneLetters(cells);
        RestoreLoneFigures(cells);
        RestoreDecimalPoints(cells);
    }
    VObj::CArray<TextLayout::CRecognizedText*> texts;
    VObj::CArray<TextLayout::CRecognizedText*> pictured;
    VObj::CArray<TextLayout::CRecognizedText*> upright;
    const VObj::CArray<CTickBox> circles = FindTickCircles();
    for (CJob& job : jobs) {
        if (job.text && job.fonts.empty()) {
            TellTickCircles(circles, *job.text);
            if (job.pictured) {
                TellTickCircles(circles, *job.pictured);
            }
            texts.push_back(&*job.text);
            pictured.push_back(job.pictured ? &*job.pictured : &*job.text);
            if (job.block->graphic.turn <= DocumentProcessing::ETurn::None) {
                upright.push_back(pictured.back());
            }
        }
    }
    if (texts.empty()) {
        return;  // a file has told all
    }
    const CStraightPage& straight = page.GetStraight(jobs.front().block->recognizerParams);
    const Ocr::CDictionary dictionary = page.GetRecognizer().GetDictionary(jobs.front().paramsId, jobs.front().script);
    const auto toPage = [&](const VObj::CRect& rect) { return straight.placement.FromPicture(rect); };
    const auto compare = [&](std::span<TextLayout::CRecognizedText* const> some) {
        TellSignsByShape(some, straight.pix.normalized.get(), toPage);
        TellLettersByShape(some, straight.pix.normalized.get(), toPage, dictionary);
        RestoreAmounts(some);
        TellLookAlikes(some);
    };
    compare(texts);
    if (pictured != texts) {
        compare(pictured);
    }
    TellLooks(upright, straight.pix.normalized.get(), toPage);
}

void CBlockReader::ReadJobs() {
    VObj::CArray<CJob*> open;
    int64_t area = 0;
    for (CJob& job : jobs) {
        if (!job.text) {
            open.push_back(&job);
            area += Area(job.block->region->GetBoundingRect()) + 1;
        }
    }
    const int32_t threadCount = std::min(page.GetRecognizer().GetThreadCount(), static_cast<int32_t>(open.size()));
    if (threadCount > 1) {
        ReadWithThreads(threadCount, open);
        return;
    }
    int64_t done = 0;
    for (CJob* const job : open) {
        const int64_t own = Area(job->block->region->GetBoundingRect()) + 1;
        report.Show(job->block->region->GetRects());
        ReadJob(*job, [&](int32_t percent) {
            return report.GoOn(static_cast<int32_t>((done * 100 + own * percent) / area));
        });
        done += own;
        if (!report.GoOn(static_cast<int32_t>(done * 100 / area))) {
            return;
        }
    }
}

/// The callback is asked from this thread only.
void CBlockReader::ReadWithThreads(int32_t threadCount, const VObj::CArray<CJob*>& open) {
    std::atomic<std::size_t> next = 0;
    std::atomic<bool> isStopped = false;
    std::mutex mutex;
    std::condition_variable changed;
    std::exception_ptr raised;
    int32_t running = threadCount;
    std::size_t done = 0;
    const auto work = [&] {
        try {
            for (std::size_t i = next++; i < open.size() && !isStopped; i = next++) {
                ReadJob(*open[i], [&](int32_t) { return !isStopped; });
                const std::lock_guard lock(mutex);
                ++done;
            }
        } catch (...) {
            const std::lock_guard lock(mutex);
            raised = std::current_exception();
            isStopped = true;
        }
        const std::lock_guard lock(mutex);
        --running;
        changed.notify_one();
    };
    {
        VObj::CArray<std::jthread> threads;
        // Whatever the callback throws, the threads come to their end first.
        const VObj::CRollback stop([&] { isStopped = true; });
        for (int32_t i = 0; i < threadCount; ++i) {
            threads.emplace_back(work);
        }
        std::unique_lock lock(mutex);
        while (running > 0) {
            changed.wait_for(lock, std::chrono::milliseconds(50));
            const auto percent = static_cast<int32_t>(done * 100 / open.size());
            lock.unlock();
            if (!report.GoOn(percent)) {
                isStopped = true;
            }
            lock.lock();
        }
    }
    if (raised) {
        std::rethrow_exception(raised);
    }
}

/// A part of a block on the straight page.
VObj::CRect CBlockReader::GetPlace(const CJob& job, const CStraightPage& straight, const VObj::CRect& part) {
    return job.table ? straight.placement.FromPicture(part, *job.table) : straight.placement.FromPicture(part);
}

void CBlockReader::ReadJob(CJob& job, const Ocr::CProgress& progress) const {
    const CStraightPage& straight = page.GetStraight(job.block->recognizerParams);
    const int32_t turned = straight.placement.GetQuarters();
    const int32_t known = (ToQuarters(job.block->graphic.turn, turned) - turned + 4) % 4;
    ReadAsItStands(job, known, progress);
    if (!job.block->textParams.detectOrientation) {
        return;
    }
    constexpr std::size_t enoughToTell = 3;
    for (int32_t i = 1; i < 4 && job.text && GetConfidence(*job.text) < LegibleConfidence; ++i) {
        const int32_t quarters = (known + i) % 4;
        CJob other = job;
        ReadApart(other, quarters, progress);
        if (!other.text) {
            job.text.reset();  // it was stopped
        } else if (other.text->chars.size() >= enoughToTell && GetConfidence(*other.text) >= LegibleConfidence) {
            job.text = std::move(other.text);
            job.pictured.reset();
            job.block->graphic.turn = ToTurn(turned + quarters);
        }
    }
}

void CBlockReader::KeepIllegibleLines(CJob& job, const Ocr::CPreparedPixels& pixels,
                                      const Ocr::CProgress& progress) const {
    const auto readAgain = [&](PIX* line) {
        return page.GetRecognizer().Read({GetPixels(line), pixels.resolution, pixels.script}, {BoundsOf(line)},
                                         job.paramsId, false, [&](int32_t) { return progress(100); });
    };
    VObj::COptional<TextLayout::CRecognizedText> pictured = job.text;
    const CPixView view(pixels.pixels);
    if (pictured && (!Recognition::KeepIllegibleLines(view, readAgain, *pictured) ||
                     (!job.isCell && !KeepIllegibleWords(view, readAgain, *pictured)))) {
        job.text.reset();  // it was stopped
    } else if (pictured && pictured->text != job.text->text) {
        job.pictured = std::move(pictured);
    }
}

/// What was drawn in a cell, as a tick by hand, would be lost where nothing was read.
void CBlockReader::KeepUnreadDrawing(CJob& job, const VObj::CRect& cell) const {
    const CStraightPage& straight = page.GetStraight(job.block->recognizerParams);
    const VObj::CRect drawing = FindUnreadDrawing(straight.pix.binary.get(), cell, straight.resolution);
    if (!drawing.IsEmpty()) {
        job.pictured.emplace();
        job.pictured->AddLine(drawing);
        job.pictured->AddWord(job.block->recognizerParams.languages.front().name);
        job.pictured->AddChar({&TextLayout::SmallPicture, 1}, {drawing, SeenConfidence, false});
    }
}

void CBlockReader::ReadAsItStands(CJob& job, int32_t quarters, const Ocr::CProgress& progress) const {
    const CStraightPage& straight = page.GetStraight(job.block->recognizerParams);
    if (quarters != 0 || IsReadApart(*job.block) || FindLetterBoxes(job) != nullptr) {
        ReadApart(job, quarters, progress);
        return;
    }
    VObj::CArray<VObj::CRect> lines;
    std::ranges::transform(job.block->region->GetRects(), std::back_inserter(lines),
                           [&](const VObj::CRect& rect) { return GetPlace(job, straight, rect); });
    if (job.table) {
        const VObj::CRect table = GetPlace(job, straight, *job.table);
        std::ranges::transform(lines, lines.begin(), [&](const VObj::CRect& cell) {
            return WithWholeLines(straight.pix.binary.get(), cell, table, straight.resolution);
        });
    }
    const Ocr::CPreparedPixels pixels{GetPixels(straight.pix.normalized.get()), straight.resolution, job.script};
    job.text = Read(job, pixels, lines, progress);
    if (job.text && IsDust(*job.text, straight.resolution, job.isCell)) {
        job.text.emplace();
    } else if (!job.isLabel) {
        KeepIllegibleLines(job, pixels, progress);
    }
    if (job.isCell && job.text && job.text->text.empty()) {
        KeepUnreadDrawing(job, FrameOf(lines));
    }
    for (VObj::COptional<TextLayout::CRecognizedText>* const text : {&job.text, &job.pictured}) {
        if (*text) {
            MapRects(**text, [&](const VObj::CRect& rect) { return straight.placement.ToPicture(rect); });
        }
    }
}

/// A text that stands otherwise than its page, or in the field of a form.
void CBlockReader::ReadApart(CJob& job, int32_t quarters, const Ocr::CProgress& progress) const {
    const Recognizer::CRecognizerParams& params = job.block->recognizerParams;
    const CStraightPage& straight = page.GetStraight(params);
    const VObj::CRect place =
        Common(GetPlace(job, straight, job.block->region->GetBoundingRect()), BoundsOf(straight.pix.normalized.get()));
    if (place.IsEmpty()) {
        job.text.emplace();
        return;
    }
    const CPixView view(straight.pix.normalized.get());
    CPix upright = Checked(pixRotateOrth(Cut(view, place).get(), quarters));
    const bool isLevelled = job.block->textParams.skewCorrection == Kavari::TSkewCorrectionMode::Always;
    const double skew = isLevelled ? MakeLevel(upright, Checked(pixConvertTo1(upright.get(), 128)).get()) : 0;
    const CPlacement placement({Width(place), Height(place)}, quarters, skew,
                               {pixGetWidth(upright.get()), pixGetHeight(upright.get())});
    VObj::COptional<CFormField> field;
    if (const CLetterBoxes* const boxes = FindLetterBoxes(job)) {  // their lines are gone
        field.emplace(upright.get(), Recognizer::TRecognizerFieldMarking::SimpleComb, boxes->count);
    } else if (params.fieldMarking != Recognizer::TRecognizerFieldMarking::SimpleText) {
        field.emplace(upright.get(), params.fieldMarking, params.cellsCount);
    }
    PIX* const text = field ? field->Get() : upright.get();
    job.text = Read(job, {GetPixels(text), straight.resolution, job.script}, {BoundsOf(text)}, progress);
    if (job.text) {
        MapRects(*job.text, [&](const VObj::CRect& rect) {
            const VObj::CRect own = placement.ToPicture(field ? field->ToField(rect) : rect);
            return straight.placement.ToPicture(Moved(own, place.left, place.top));
        });
    }
}

void CBlockReader::ReadBarcode(DocumentProcessing::IBarcodeBlock& block) const {
    const CStraightPage prepared = page.GetPrepared();
    const int32_t margin = prepared.resolution / 15;
    const VObj::CRect place = prepared.placement.FromPicture(block.region->GetBoundingRect());
    const VObj::CArray<CBarcode> codes = FindBarcodes(prepared, Widened(place, margin, margin), block.params);
    if (!codes.empty()) {
        SetContent(block, codes.front());
    }
}

void CBlockReader::GiveTips() const {
    CReadTexts texts;
    for (const CGroup& group : groups) {
        for (std::size_t i = group.firstJob; i < group.endJob && !IsPicture(*group.block); ++i) {
            if (jobs[i].text && jobs[i].fonts.empty()) {
                texts.push_back(&*jobs[i].text);
            }
        }
    }
    if (!texts.empty()) {
        Recognition::GiveTips(page, *jobs.front().block, texts, report);
    }
}

}  // namespace Recognition
