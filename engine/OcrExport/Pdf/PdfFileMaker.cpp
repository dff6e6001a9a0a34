/*
 * Builds one PDF file from the pages of documents, from pictures or from tasks prepared earlier.
 * Each way of adding runs inside TryToAdd, which takes the writer back to where it was if anything
 * throws, and sends its pages through a CBatch, which chooses the paper, places the content and
 * passes the page to the writer. The writer fills either the target itself or an intermediate file
 * that Finish copies or rewrites into the target. Only the end of Finish commits the target, so
 * all pages and the description have to come before it.
 */
#include "OcrExport/Pdf/PdfFileMaker.h"

#include "OcrExport/Page/DocumentPages.h"
#include "OcrExport/Page/Paper.h"
#include "OcrExport/Pdf/PagesInWork.h"

#include <VObj/Errors/ExportErrors.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>
#include <VObj/Modules/ClassRegistry.h>

#include <chrono>

namespace OcrExport {

namespace {

using Export::CExportSources;
using Kavari::TPdfExportOptions;

// The longest side of a page in points, which is 200 inches. Place shrinks larger pages to it.
constexpr double MostPoints = 14400;
/// The rest is for finishing.
constexpr int32_t MostPercentOfPages = 90;

// Keeps a picture page supplied for as long as this object lives. CPagesInWork shares it, so the
// page is released only after it has come out of the queue.
class CSuppliedImage {
public:
    CSuppliedImage(Export::IPageDataSupplier& pageSupplier, Kavari::CPageId pageId)
        : supplier(pageSupplier), id(pageId) {
        supplier.SupplyPage(id);
    }
    CSuppliedImage(const CSuppliedImage&) = delete;
    CSuppliedImage& operator=(const CSuppliedImage&) = delete;
    ~CSuppliedImage() {
        // This may run while another exception is on its way, so a failure to release must not
        // leave the destructor.
        VObj::WarnAndContinue([&] { supplier.ReleasePage(id); });
    }

private:
    Export::IPageDataSupplier& supplier;
    const Kavari::CPageId id;
};

/// The words that must stay legible stand for texts, which nobody asks for.
void MarkImportantAreas(const VObj::CArray<Export::CImportantArea>& areas, CPage& page) {
    for (const Export::CImportantArea& area : areas) {
        CBlock& block = page.blocks.emplace_back();
        block.rect = block.onPicture = area.rect;
        block.paragraphs.emplace_back().lines.emplace_back().rect = area.rect;
    }
}

}  // namespace

PdfService::CPdfFinish MakeFinish(const CPdfRules& rules) {
    PdfService::CPdfFinish finish;
    finish.isLinearized = rules.isLinearized;
    // Packed objects came with PDF 1.5, so files of the two older versions keep plain ones.
    finish.packsObjects = rules.isLinearized && rules.version != "1.3" && rules.version != "1.4";
    if (rules.isProtected) {
        finish.security = rules.params.security;
    }
    return finish;
}

/// The paper of pages, some of which are known by their sizes only.
class CPdfFileMaker::CPapers {
public:
    CPapers(const Export::CPaper& paper, const VObj::CArray<VObj::CSize>& sizes) : chooser(paper, sizes) {}

    /// In points.
    std::pair<double, double> Choose(const CPdfPage& page) const {
        constexpr int32_t twips = 1440;
        // The chooser works with whole numbers at a resolution, so points become twentieths: a
        // page of 595.28 by 841.89 points is measured as 11906 by 16838 at 1440 to the inch.
        const auto toTwips = [](double points) { return static_cast<int32_t>(std::lround(20 * points)); };
        CPage measured;
        measured.size = {toTwips(page.width), toTwips(page.height)};
        measured.resolution = twips;
        measured.blocks.emplace_back().rect = {toTwips(page.blocks[0]), toTwips(page.blocks[1]),
                                               toTwips(page.blocks[2]), toTwips(page.blocks[3])};
        const VObj::CSize chosen = chooser.Choose(measured, true);
        // A size that was not changed is answered from the page itself, not from the rounded
        // numbers. 11906 / 20 gives 595.3 instead of 595.28, a difference large enough for Place
        // to scale and move a page that fits already.
        return chosen == measured.size ? std::pair(page.width, page.height)
                                       : std::pair(chosen.width / 20.0, chosen.height / 20.0);
    }

private:
    const CPaperChooser chooser;
};

CPdfFileMaker::CPdfFileMaker(VObj::CUnicodeStringView path, const Export::CPdfParams& params,
                             VObj::CPtr<Export::IExportTaskExecutor> taskExecutor, bool comesInParts)
    : rules(params), executor(std::move(taskExecutor)), isInParts(comesInParts), target(path) {
    if (rules.pages.ShowsText()) {
        CheckFonts(rules.params.fonts.Get());
    }
    if (IsProtectionDropped(params)) {
        VObj::Warning(VObj::CCheckException(VObj::ERR_EXPORT_NOT_POSSIBLE, u"Protection",
                                            u"PDF/A allows none, so the file is open to everybody.", {}));
    }
    if (IsWrittenAnew()) {
        unfinished.OpenUnnamed(path, VObj::EBelongs::ToUser);
        // It may be what is to be protected, so nobody shall find it, whatever becomes of this process.
        VObj::CRollback deleting([&] { unfinished.Delete(); });
        // The open file can still be written and read without its name. If this throws, the
        // rollback deletes the file instead; afterwards there is no name left to delete.
        VObj::SystemCalls::Unlink(unfinished.GetFileName());
        deleting.Commit();
    }
    const auto now =
        std::chrono::duration_cast<std::chrono::seconds>(std::chrono::system_clock::now().time_since_epoch());
    writer = std::make_unique<CPdfWriter>(IsWrittenAnew() ? unfinished : target.Content(), rules,
                                          VObj::FileSystem::GetName(path), now.count());
    // These come before any mark is taken in TryToAdd, so undoing a failed batch does not remove
    // them.
    AddAttachments();
}

void CPdfFileMaker::AddAttachments() {
    for (const Export::CPdfAttachment& attachment : rules.params.attachments) {
        VObj::CFile file(attachment.path, VObj::EOpen::Read);
        const std::string date =
            MakePdfDate({}, Kavari::TPdfExportTimeZone::UTC, file.GetChangeTime().nanoseconds / 1'000'000'000);
        writer->GetAttachments().Add(attachment, file, date);
    }
}

// Adds one batch entirely or not at all. The mark is taken before anything is written, and an
// exception from the pages, the source files or the callback returns the writer to it. By then
// add() has unwound, so its CPagesInWork has already waited for work still going on. Batches added
// earlier stay.
template <class Add>
void CPdfFileMaker::TryToAdd(const CExportSources& sources, const Add& add) {
    const int32_t firstPage = writer->GetOutline().GetPageCount();
    const CPdfWriter::CMark mark = writer->GetMark();
    VObj::CRollback returning([&] { writer->ReturnTo(mark); });
    sources.callback.OnProgress(0);
    add();
    AddSourceFiles(sources);
    // Asked only while no earlier batch has brought pages, so that a document in parts does not
    // report the same lack with each part.
    if (firstPage == 0 && rules.Has(TPdfExportOptions::SaveToPdfUA)) {
        if (rules.params.information.title.empty()) {
            sources.callback.OnEvent(Export::EExportEvent::NoTitle, {});
        }
        if (!writer->HasLanguage()) {
            sources.callback.OnEvent(Export::EExportEvent::NoLanguage, {});
        }
    }
    returning.Commit();
}

/// What the files say and hold that the pages came from.
void CPdfFileMaker::AddSourceFiles(const CExportSources& sources) {
    if (sources.outline == nullptr) {
        return;
    }
    if (rules.Has(TPdfExportOptions::WriteSourceAttachments)) {
        for (const auto& file : sources.outline->GetEmbeddedFiles()) {
            writer->GetAttachments().Add(*file, true);
        }
    }
    // Last, since nothing brings the old bookmarks back.
    if (rules.params.outline.mode == Kavari::TPdfExportOutlineCreationMode::WriteSourcePdfFileOutline) {
        writer->GetOutline().SetNodes(sources.outline->GetOutline());
    }
}

CPdfPlacement CPdfFileMaker::Place(const CPdfPage& page, const CPapers& papers,
                                   Export::IExporterCallback& callback) const {
    auto [width, height] = papers.Choose(page);
    constexpr double leastPoints = 3;
    width = std::max(width, leastPoints);
    height = std::max(height, leastPoints);
    // Both sides shrink by the same factor to keep the shape: 28800 by 7200 becomes 14400 by 3600,
    // and the callback learns the number of the page.
    if (const double larger = std::max(width, height); larger > MostPoints) {
        callback.OnEvent(Export::EExportEvent::PdfBadPageSize, VObj::UnicodeStr(page.number));
        width *= MostPoints / larger;
        height *= MostPoints / larger;
    }
    if (std::abs(width - page.width) < 0.01 && std::abs(height - page.height) < 0.01) {
        return {page.width, page.height};
    }
    if (rules.params.paper.mode == Kavari::TPaperSizeExportMode::ShadowRect) {  // cut out, not shrunk
        // Centres the rectangle of the blocks at full size. It is measured from the top of the
        // page but the shift from the bottom, hence the page height in the second term. On a page
        // of 600 by 800 with blocks from 100, 100 to 300, 200 and paper of 240 by 140, the shift
        // is -80 and -580, which leaves 20 points on every side.
        const auto [left, top, right, bottom] = page.blocks;
        return {width, height, 1, (width - right + left) / 2 - left,
                (height - bottom + top) / 2 - page.height + bottom};
    }
    // The largest scale at which the whole page fits. A page of 600 by 800 on paper of 300 by 600
    // gets 0.5 and is moved up by 100 to the middle. The lower bounds keep a page without a size
    // from dividing by zero.
    const double fitting = std::min(width / std::max(page.width, 0.01), height / std::max(page.height, 0.01));
    // Content is enlarged only on request. On paper of 1200 by 1600 the same page could be
    // doubled, but otherwise stays at 1 with margins of 300 and 400.
    const double scale = rules.Has(TPdfExportOptions::FitPageContentToFixedSize) ? fitting : std::min(fitting, 1.0);
    return {width, height, scale, (width - scale * page.width) / 2, (height - scale * page.height) / 2};
}

/// Pages of one call.
class CPdfFileMaker::CBatch {
public:
    CBatch(CPdfFileMaker& fileMaker, const CExportSources& exportSources, std::size_t pageCount,
           const VObj::CArray<VObj::CSize>& sizes)
        : maker(fileMaker), sources(exportSources), count(pageCount), papers(maker.rules.params.paper, sizes) {
        if (sources.outline != nullptr && maker.rules.Has(TPdfExportOptions::WriteSourceAttachments)) {
            files = sources.outline->GetPageEmbeddedFiles();
        }
    }

    void Add(CPdfPage page) {
        const CPdfPlacement placement = maker.Place(page, papers, sources.callback);
        // The files are looked up by the position of the page in this batch, not by its number.
        // This is right only because pages arrive in the order in which they were started.
        maker.writer->Add(std::move(page), placement, sources.callback, files[static_cast<int32_t>(done)]);
        ++done;
        ReportProgress();
    }
    void ReportProgress() const {
        // A document in parts counts each batch up to 100, since its end reports no progress.
        // Otherwise pages stop at 90 and Finish goes on from there: 45 of 50 pages make 81.
        const std::size_t all = maker.isInParts ? 100 : MostPercentOfPages;
        sources.callback.OnProgress(static_cast<uint32_t>(all * done / std::max<std::size_t>(count, 1)));
    }

private:
    CPdfFileMaker& maker;
    const CExportSources& sources;
    const std::size_t count;
    const CPapers papers;
    std::size_t done = 0;
    VObj::CMap<int32_t, VObj::CArray<VObj::CPtr<PdfService::IPdfEmbeddedFile>>> files;
};

void CPdfFileMaker::AddPages(TextLayout::IDocumentSupplier& document, const CExportSources& sources) {
    TryToAdd(sources, [&] {
        const VObj::CArray<CExportedPage> pages = GetExportedPages(document);
        const auto global = document.GetGlobalData();
        const auto styles = global != nullptr ? global->GetStyles() : nullptr;
        const CReadingRules reading = MakeReadingRules(rules.pages);
        CBatch batch(*this, sources, pages.size(), MeasurePages(rules.params.paper, document, pages));
        // Declared after the batch and the styles, so it is destroyed before them: when something
        // throws, it waits for the work while they still exist.
        CPagesInWork inWork(
            rules.params.threadCount, executor.Get(), [&](CPdfPage page) { batch.Add(std::move(page)); },
            [&] { batch.ReportProgress(); });
        int32_t index = 0;
        for (const CExportedPage& exported : pages) {
            // The index counts exported pages only and has to advance with each of them, or parts
            // would be hidden on the wrong page.
            CHiddenParts hidden = GetHiddenParts(sources.paintedOver, index++);
            const auto supplied = std::make_shared<CSuppliedPage>(document, exported.id);
            if (executor != nullptr) {
                inWork.Start(supplied, VObj::Make<CPdfPageTask>(exported.id, exported.number, rules.pages,
                                                                std::move(hidden), styles.Get()));
            } else {
                // Without an executor the page is read here, on the calling thread, and only
                // PreparePage is left to the other threads.
                inWork.Start(supplied, ReadPage(supplied->GetData(), exported.number, reading, styles.Get(), hidden),
                             rules.pages);
            }
        }
        // Needed for the last pages, and inside TryToAdd, so that a failure among them undoes the
        // batch too.
        inWork.Finish();
    });
}

void CPdfFileMaker::AddImagePages(Export::IPageDataSupplier& supplier, const CExportSources& sources) {
    TryToAdd(sources, [&] {
        const std::set<Kavari::CPageId> exported = supplier.GetPageIds();
        // A copy, so that the rules of the file keep their mode. The threads refer to it, so it
        // has to be declared before inWork.
        CPdfPageRules imageRules = rules.pages;
        imageRules.mode = Kavari::TPdfExportMode::ImageOnly;
        const CReadingRules reading = MakeReadingRules(imageRules);
        CBatch batch(*this, sources, exported.size(), {});
        // The function for waiting is empty because only pages with a task call it, and there are
        // none without an executor.
        CPagesInWork inWork(
            rules.params.threadCount, nullptr, [&](CPdfPage page) { batch.Add(std::move(page)); }, [] {});
        int32_t index = 0;
        int32_t number = 0;
        for (const Kavari::CPageId id : supplier.GetAllPageIds()) {
            // Counts all pages, while the index counts exported ones: if only pages 2 and 4 are
            // exported, their numbers are 2 and 4 and their indexes 0 and 1.
            ++number;
            if (!exported.contains(id)) {
                continue;
            }
            const CHiddenParts hidden = GetHiddenParts(sources.paintedOver, index++);
            const auto supplied = std::make_shared<CSuppliedImage>(supplier, id);
            CPage page = ReadPicture(*supplier.GetPageData(id), number, reading, hidden);
            MarkImportantAreas(supplier.GetImportantAreas(id), page);
            inWork.Start(supplied, std::move(page), imageRules);
        }
        inWork.Finish();
    });
}

void CPdfFileMaker::AddPreparedPages(Export::IProcessedExportTaskSupplier& supplier, const CExportSources& sources) {
    TryToAdd(sources, [&] {
        const VObj::CArray<Kavari::CPageId> ids = supplier.GetPageIds();
        // Checks that the page is there and that its task is a CPdfPageTask, the kind that
        // PreparePage of the exporter makes.
        const auto findPage = [&](Kavari::CPageId id) {
            VObj::Verify(supplier.HasPage(id));
            const auto task = VObj::As<CPdfPageTask>(supplier.GetPageTask(id));
            VObj::Verify(task != nullptr);
            return task;
        };
        VObj::CArray<VObj::CSize> sizes;
        // Sizes are collected beforehand only if the paper depends on all pages. They are in
        // twentieths of a point, as CPapers measures them.
        if (CPaperChooser::NeedsAllPages(rules.params.paper)) {
            for (const Kavari::CPageId id : ids) {
                const auto task = findPage(id);
                sizes.push_back({static_cast<int32_t>(std::lround(20 * task->GetPage().width)),
                                 static_cast<int32_t>(std::lround(20 * task->GetPage().height))});
            }
        }
        CBatch batch(*this, sources, ids.size(), sizes);
        for (const Kavari::CPageId id : ids) {
            batch.Add(findPage(id)->GetPage());
        }
    });
}

// Only the information and the bookmarks are replaced at the end, since the other rules have
// already shaped the pages written.
void CPdfFileMaker::Describe(const Export::CPdfParams& params) {
    rules.params.information = params.information;
    rules.params.outline.nodes = params.outline.nodes;
}

void CPdfFileMaker::Finish(Export::IExporterCallback* callback) {
    // Each page takes 20 KB of memory when a file is put into the order in which it is read from far away.
    constexpr int32_t mostLinearized = 5000;
    const int32_t pageCount = writer->GetOutline().GetPageCount();
    if (pageCount == 0) {
        VObj::GenerateCheck(VObj::ERR_EXPORT_NOT_POSSIBLE, u"A PDF file", u"there are no pages.");
    }
    writer->Finish();
    // A very long file is copied as it is, without being put into reading order: 5000 pages would
    // already take about 100 MB. A protected one goes through the finishing service whatever its
    // length, because that is where the security is applied.
    if (IsWrittenAnew() && !rules.isProtected && pageCount > mostLinearized) {
        // CopyRest goes on from the current position, which is not the start after writing.
        unfinished.Seek(0);
        VObj::CopyRest(unfinished, target.Content());
    } else if (IsWrittenAnew()) {
        VObj::CreateObject<PdfService::IPdfFinishing>(u"PdfService.Finishing")
            ->Finish(unfinished, target.Content(), MakeFinish(rules), [&](int32_t percent) {
                if (callback != nullptr) {
                    callback->OnProgress(
                        static_cast<uint32_t>(MostPercentOfPages + (100 - MostPercentOfPages) * percent / 100));
                }
            });
    }
    // In the remaining case the writer has filled the target directly, and only this step is left.
    // An exception anywhere above leaves the target uncommitted.
    target.Commit();
}

}  // namespace OcrExport
