/// A document in a folder, which any number of hosts may open at once.

#include "Host.h"

#include <Kavari/IDocument.h>
#include <Kavari/IDocumentProcessor.h>

#include <VObj/Files/FileSystem.h>
#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>
#include <cstdio>

namespace Host {

using namespace Kavari;
using VObj::CPtr;

static constinit const VObj::TError<1> NoSuchPage{u"HOST_NO_SUCH_PAGE", u"There is no page %0."};

static CPtr<IDocument> OpenDocument(const VObj::CUnicodeString& folder) {
    auto document = VObj::CreateObject<IDocument>(u"Kavari.Document");
    if (VObj::FileSystem::AccessDir(folder)) {
        document->Open(folder);
    } else {
        document->Create(folder);
    }
    return document;
}

static CDocumentPagesArray FindPages(IDocument& document, CArguments numbers) {
    CDocumentPagesArray pages;
    for (const VObj::CUnicodeString& number : numbers) {
        pages.push_back(document.GetPages().FindPage(VObj::Value<int32_t>(number).value_or(0)));
        if (!pages.back()) {
            VObj::GenerateCheck(NoSuchPage, number);
        }
    }
    return pages;
}

static void List(IDocument& document) {
    CDocumentPagesArray pages = document.GetPages().GetAllPages();
    std::ranges::sort(pages, {}, [](const auto& page) { return page->GetIndex(); });
    for (const auto& page : pages) {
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

void WorkOnDocument(const VObj::CUnicodeString& folder, CArguments work) {
    const CPtr<IDocument> document = OpenDocument(folder);
    IDocumentPages& pages = document->GetPages();
    const VObj::CUnicodeString task = work.empty() ? u"" : work.front();
    const CArguments rest = work.subspan(work.empty() ? 0 : 1);
    if (task == u"add") {
        document->GetProcessor().AddImageFiles({rest.begin(), rest.end()}, nullptr, nullptr);
    } else if (task == u"move" && rest.size() == 2) {
        const CPtr<IDocumentPage> behind = pages.FindPage(VObj::Value<int32_t>(rest[1]).value_or(0));
        pages.MovePages(FindPages(*document, rest.first(1)), behind.Get());
    } else if (task == u"delete") {
        pages.DeletePages(FindPages(*document, rest));
    } else if (task == u"hold") {
        const CDocumentPagesArray held = FindPages(*document, rest);
        pages.LockAndUnlockPages(held, {});
        List(*document);
        std::getchar();
        pages.LockAndUnlockPages({}, held);
    }
    List(*document);
    document->Close();
}

}  // namespace Host
