/// A document in a folder, which any number of hosts may open at once.

#include "Host.h"
#include "Progress.h"

#include <Kavari/IDocument.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <cstdio>

namespace Host {

using namespace Kavari;
using VObj::CPtr;
namespace FileSystem = VObj::FileSystem;

static constinit const VObj::TError<1> NoSuchPage{u"HOST_NO_SUCH_PAGE", u"There is no page %0."};
static constinit const VObj::TError<1> NoDocument{u"HOST_NO_DOCUMENT", u"There is no document in \"%0\"."};
static constinit const VObj::TError<1> OtherArguments{
    u"HOST_OTHER_ARGUMENTS", u"\"%0\" needs other things behind it. \"./run help\" lists them."};
static constinit const VObj::TError<1> FolderInUse{u"HOST_FOLDER_IN_USE",
                                                   u"\"%0\" is not empty. A new document needs a folder of its own."};
static constinit const VObj::TError<1> PagesInUse{u"HOST_PAGES_IN_USE",
                                                  u"Pages that others are working on, which aren't shown: %0."};

static CPtr<IDocumentPage> FindPage(IDocument& document, const VObj::CUnicodeString& number) {
    CPtr<IDocumentPage> page = document.GetPages().FindPage(VObj::Value<int32_t>(number).value_or(0));
    if (!page) {
        VObj::GenerateCheck(NoSuchPage, number);
    }
    return page;
}

/// "3" or "3-20"
static CDocumentPagesArray FindPages(IDocument& document, CArguments numbers) {
    CDocumentPagesArray pages;
    for (const VObj::CUnicodeString& number : numbers) {
        const std::size_t dash = number.find(u'-');
        const auto first = VObj::Value<int32_t>(number.substr(0, dash));
        const auto last = dash != number.npos ? VObj::Value<int32_t>(number.substr(dash + 1)) : first;
        if (!first || !last || *last < *first) {
            VObj::GenerateCheck(NoSuchPage, number);
        }
        for (int32_t next = *first; next <= *last; ++next) {
            pages.push_back(FindPage(document, VObj::UnicodeStr(next)));
        }
    }
    return pages;
}

/// Those that are named, or all in their order.
static CDocumentPagesArray ChoosePages(IDocument& document, CArguments numbers) {
    if (!numbers.empty()) {
        return FindPages(document, numbers);
    }
    CDocumentPagesArray pages = document.GetPages().GetAllPages();
    std::ranges::sort(pages, {}, [](const auto& page) { return page->GetIndex(); });
    return pages;
}

static void List(IDocument& document) {
    for (const auto& page : ChoosePages(document, {})) {
        std::printf("%d: %s", page->GetIndex(), VObj::ToUtf8(page->GetCreateEvent()->GetSourceFilePath()).c_str());
        if (page->IsLocked()) {
            const auto holder = page->GetLockInfo();
            std::printf(", held by %s on %s", VObj::ToUtf8(holder->GetUserName()).c_str(),
                        VObj::ToUtf8(holder->GetWorkstationName()).c_str());
        }
        std::printf("\n");
    }
    std::fflush(stdout);
}

// What can be done with the pages, by its name and the fewest and most arguments.

/// Holds the page meanwhile.
static void Edit(IDocument& document, CArguments work) {
    const CDocumentPagesArray page = FindPages(document, work.first(1));
    document.GetPages().LockAndUnlockPages(page, {});
    const VObj::CRollback unlocking([&] { document.GetPages().LockAndUnlockPages({}, page); });
    EditPicture(*page.front(), work.subspan(1));
}

static void Move(IDocument& document, CArguments pages) {
    const CPtr<IDocumentPage> behind = pages[1] == u"0" ? nullptr : FindPage(document, pages[1]);
    document.GetPages().MovePages(FindPages(document, pages.first(1)), behind.Get());
}

static void Delete(IDocument& document, CArguments pages) {
    document.GetPages().DeletePages(FindPages(document, pages));
}

static void Hold(IDocument& document, CArguments pages) {
    const CDocumentPagesArray held = FindPages(document, pages);
    document.GetPages().LockAndUnlockPages(held, {});
    List(document);
    std::fprintf(stderr, "Nobody else can change these pages until you press Enter.\n");
    std::getchar();
    document.GetPages().LockAndUnlockPages({}, held);
}

static void Recognize(IDocument& document, CArguments pages) {
    Host::Recognize(document, ChoosePages(document, pages));
}

static void Export(IDocument& document, CArguments work) {
    const bool isEach = work.back() == u"--each";
    const CArguments pages = work.subspan(1, work.size() - (isEach ? 2 : 1));
    Host::Export(document, ChoosePages(document, pages), work.front(), isEach);
}

static void Inject(IDocument& document, CArguments work) {
    Host::Inject(document, ChoosePages(document, work.subspan(1)), work.front());
}

static void Pack(IDocument& document, CArguments work) {
    Host::Pack(document, ChoosePages(document, work.subspan(1)), work.front());
}

static void Synthesize(IDocument& document, CArguments pages) {
    Host::Synthesize(document, ChoosePages(document, pages));
}

static void ShowStyles(IDocument& document, CArguments) {
    const CDocumentPagesArray pages = ChoosePages(document, {});
    document.GetPages().LockAndUnlockPages(pages, {});
    const VObj::CRollback unlocking([&] { document.GetPages().LockAndUnlockPages({}, pages); });
    Host::ShowStyles(document, pages);
}

/// Others may be at work on some of the pages, and some may be damaged. That doesn't keep the rest from being shown.
template <void (*show)(IDocumentPage&)>
static void Show(IDocument& document, CArguments numbers) {
    int32_t passedOver = 0;
    bool areAllWhole = true;
    for (const auto& page : ChoosePages(document, numbers)) {
        if (!VObj::Swallow<VObj::CCheckException>([&] { document.GetPages().LockAndUnlockPages({page}, {}); })) {
            ++passedOver;
            continue;
        }
        const VObj::CRollback unlocking([&] { document.GetPages().LockAndUnlockPages({}, {page}); });
        try {
            show(*page);
        } catch (const VObj::CCheckException& exception) {
            std::fprintf(stderr, "page %d, error: %s\n", page->GetIndex(), exception.what());
            areAllWhole = false;
        }
    }
    if (passedOver > 0) {
        VObj::GenerateCheck(PagesInUse, VObj::UnicodeStr(passedOver));
    }
    if (!areAllWhole) {
        VObj::GenerateCheck(Unfinished);
    }
}

struct CTask {
    VObj::CUnicodeStringView name;
    std::size_t least;
    std::size_t most;
    void (*run)(IDocument& document, CArguments arguments);
    bool makesDocument = false;
    bool listsPages = true;
};
constexpr CTask Tasks[] = {
    {u"", 0, 0, [](IDocument&, CArguments) {}},
    {u"new", 0, 0, [](IDocument&, CArguments) {}, true},
    {u"add", 1, SIZE_MAX, AddFiles, true},
    {u"move", 2, 2, Move},
    {u"delete", 1, SIZE_MAX, Delete},
    {u"edit", 2, SIZE_MAX, Edit},
    {u"preview", 2, 2, [](IDocument& document, CArguments work) { SavePreview(*FindPage(document, work[0]), work[1]); },
     false, false},
    {u"history", 1, 1, [](IDocument& document, CArguments page) { ShowHistory(*FindPage(document, page[0])); }, false,
     false},
    {u"hold", 1, SIZE_MAX, Hold},
    {u"recognise", 0, SIZE_MAX, Recognize},
    {u"synthesise", 0, SIZE_MAX, Synthesize},
    {u"export", 1, SIZE_MAX, Export, false, false},
    {u"inject", 1, SIZE_MAX, Inject, false, false},
    {u"pack", 1, SIZE_MAX, Pack, false, false},
    {u"unpack", 1, 1, [](IDocument& document, CArguments work) { Unpack(document, work.front()); }, true},
    {u"styles", 0, 0, ShowStyles, false, false},
    {u"text", 0, SIZE_MAX, Show<ShowText>, false, false},
    {u"words", 0, SIZE_MAX, Show<ShowWords>, false, false},
};

static CPtr<IDocument> OpenDocument(const VObj::CUnicodeString& folder, const CTask& task) {
    const bool isInUse = FileSystem::AccessDir(folder) && !FileSystem::List(folder).empty();
    // Of a damaged document only a part may be there.
    const bool isNew = !isInUse || (FileSystem::List(folder, u"header.*").empty() &&
                                    !FileSystem::AccessDir(FileSystem::MergePath(folder, u"data")));
    if (isNew && (!task.makesDocument || FileSystem::AccessFile(folder))) {
        VObj::GenerateCheck(NoDocument, folder);
    }
    if (isInUse && (isNew || task.name == u"new")) {
        VObj::GenerateCheck(FolderInUse, folder);
    }
    auto document = VObj::CreateObject<IDocument>(u"Kavari.Document");
    CDocumentSettings settings = document->GetSettings();
    settings.sourceImageMode = TSourceImageMode::CopyAll;  // scans may be deleted or moved once they are pages
    document->SetSettings(settings);
    isNew ? document->Create(folder) : document->Open(folder);
    return document;
}

/// The folder gets its name when all pages are there. What a killed run leaves says by its own that it is no document
/// yet, and the next run replaces it.
static void UnpackIntoNewFolder(const VObj::CUnicodeString& folder, const VObj::CUnicodeString& package) {
    const VObj::CUnicodeString unfinished = folder + u".unpacking";
    const auto document = VObj::CreateObject<IDocument>(u"Kavari.Document");
    document->Create(unfinished);
    VObj::CRollback deleting([&] { document->Delete(); });
    Unpack(*document, package);
    deleting.Commit();
    document->Close();
    if (FileSystem::AccessDir(folder)) {
        FileSystem::DelDir(folder);
    }
    FileSystem::MoveTree(unfinished, folder);
}

void WorkOnDocument(VObj::CUnicodeStringView folder, CArguments work) {
    const VObj::CUnicodeString name = work.empty() ? u"" : ReadVerb(work.front());
    const CArguments arguments = work.subspan(work.empty() ? 0 : 1);
    const CTask* const task = std::ranges::find(Tasks, name, &CTask::name);
    if (task == std::end(Tasks)) {
        RefuseArgument(VObj::JoinStrings(work, u" "));
    }
    if (arguments.size() < task->least || arguments.size() > task->most) {
        VObj::GenerateCheck(OtherArguments, name);
    }
    const VObj::CUnicodeString path = FileSystem::CanonicalizePath(folder);
    const bool isFree = FileSystem::AccessDir(path) ? FileSystem::List(path).empty() : !FileSystem::AccessFile(path);
    if (task->name == u"unpack" && isFree) {
        UnpackIntoNewFolder(path, arguments.front());
        return WorkOnDocument(path, {});
    }
    const CPtr<IDocument> document = OpenDocument(path, *task);
    const auto end = [&] {
        if (task->listsPages) {
            List(*document);
        }
        document->Close();
    };
    try {
        task->run(*document, arguments);
    } catch (const VObj::CCheckException&) {
        end();  // some of it may have been done
        throw;
    }
    end();
}

}  // namespace Host
