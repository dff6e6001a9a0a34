#include "Export/ExportPlan.h"

#include "support/AddedFiles.h"
#include "support/Documents.h"
#include "support/Files.h"
#include "support/KilledProcess.h"
#include "support/PicturePages.h"

#include <VObj/Modules/ClassRegistry.h>

#include <gtest/gtest.h>

#include <unistd.h>

#include <chrono>
#include <filesystem>

namespace Kavari {
namespace {

/// Gives each page the file that the test names for it.
class CNamedSplit final : public IExportPagesSplit {
public:
    explicit CNamedSplit(VObj::CArray<VObj::CUnicodeString> fileNames) : names(std::move(fileNames)) {}

    CPagesSplit Split(const CDocumentPagesArray& pages, VObj::CUnicodeStringView) override {
        CPagesSplit split;
        for (std::size_t i = 0; i < names.size(); ++i) {
            split.files.push_back({names[i], i < pages.size() ? CDocumentPagesArray{pages[i]} : CDocumentPagesArray()});
        }
        return split;
    }

private:
    const VObj::CArray<VObj::CUnicodeString> names;
};

class ExportPlan : public testing::Test {
protected:
    const Tests::CTestFolder folder;
    const VObj::CPtr<CBatch> document = Tests::CreateDocument(folder / u"document");
    const CBatchPagesArray pages{Tests::AddPage(*document), Tests::AddPage(*document), Tests::AddPage(*document)};

    CExportPlan Plan(VObj::CArray<VObj::CUnicodeString> names) const {
        return PlanExport(*document, *VObj::Make<CNamedSplit>(std::move(names)), pages, u"any");
    }
};

TEST_F(ExportPlan, GivesEachFileANameOfItsOwn) {
    // Names differ by their case alone, or are one behind links; the last file
    // has no pages.
    ASSERT_EQ(symlink(".", VObj::ToUtf8(folder / u"link").c_str()), 0);
    const auto plan =
        Plan({folder / u"\u00C4.txt", folder / u"x/../\u00E4.TXT", folder / u"link/\u00C4.txt", u"empty"});
    ASSERT_EQ(plan.files.size(), 3u);
    EXPECT_EQ(plan.files[0].path, folder / u"\u00C4.txt");
    EXPECT_EQ(plan.files[1].path, folder / u"\u00E4 - 2.TXT");
    EXPECT_EQ(plan.files[2].path, folder / u"\u00C4 - 3.txt");
    EXPECT_EQ(Plan({}).warnings.at(0).text, u"There are no pages to save.");
}

TEST_F(ExportPlan, ReplacesWhatALinkLeadsToAndKeepsOtherFiles) {
    Tests::WriteText(folder / u"real.html", "old");
    ASSERT_EQ(symlink("real.html", VObj::ToUtf8(folder / u"link.html").c_str()), 0);
    VObj::FileSystem::MakeDir(folder / u"real_files");
    Tests::WriteText(folder / u"real_files/1.png", "old");
    Tests::WriteText(folder / u"real_files/mine.txt", "mine");
    const auto plan = Plan({folder / u"link.html", folder / u"given up.html"});
    {
        CFilesInWork work(*document, plan.files);
        for (const CExportFile& file : plan.files) {
            const VObj::CUnicodeString path = work.GetWorkPath(file);
            work.TakeOldContent(file);
            Tests::WriteText(path, (VObj::FileSystem::AccessFile(path) ? Tests::ReadText(path) : "") + " and new");
            VObj::FileSystem::MakeDir(GetSideFolder(path));
            Tests::WriteText(VObj::FileSystem::MergePath(GetSideFolder(path), u"1.png"), "new");
        }
        work.SetReady(plan.files[0]);
        work.MoveIntoPlace();
    }
    EXPECT_EQ(Tests::ReadText(folder / u"link.html"), "old and new");
    EXPECT_EQ(VObj::FileSystem::GetEntryType(folder / u"link.html"), VObj::FileSystem::EEntryType::Link);
    EXPECT_EQ(Tests::ReadText(folder / u"real_files/1.png"), "new");
    EXPECT_EQ(Tests::ReadText(folder / u"real_files/mine.txt"), "mine");
    EXPECT_EQ(VObj::FileSystem::List(folder.Path()).size(), 4u);  // the document, too
}

/// Though they are not exported themselves.
TEST_F(ExportPlan, PagesKeepThePictureOfAFileThatIsReplaced) {
    const VObj::CUnicodeString scan = folder / u"scan.png";
    Tests::WriteImageFile(scan, Image::EFileFormat::Png);
    const auto page = VObj::As<CBatchPage>(document->GetProcessor().AddImageFiles({scan}, {}).at(0));
    const auto split = VObj::Make<CNamedSplit>(VObj::CArray<VObj::CUnicodeString>{scan});
    const auto plan = PlanExport(*document, *split, {pages[0]}, u"any");
    EXPECT_EQ(plan.files.at(0).path, scan);
    CFilesInWork(*document, plan.files);
    Tests::WriteText(scan, "exported");
    Tests::LockPages({page});
    EXPECT_EQ(Tests::GetPictureSize(*page), (VObj::CSize{60, 40}));
    Tests::UnlockPages({page});
}

TEST_F(ExportPlan, FoldersForPicturesHavePlainNames) {
    EXPECT_EQ(GetSideFolder(u"/of a/two\nlines.html"), u"/of a/two lines_files");
}

/// Each file is the old one or the new one, whole.
TEST_F(ExportPlan, AKilledProcessLosesNoFile) {
    const Tests::CTestFolder quick{VObj::FileSystem::GetVirtualRootDir()};  // much is tried
    Tests::CreateDocument(quick / u"document")->Close();
    const auto plan = Plan({quick / u"a.txt", quick / u"b.txt"});
    Tests::ForEveryKill(
        [&] {
            for (const CExportFile& file : plan.files) {
                Tests::WriteText(file.path, "old");
            }
        },
        [&] {
            const auto inMemory = Tests::OpenDocument(quick / u"document");
            CFilesInWork work(*inMemory, plan.files);
            for (const CExportFile& file : plan.files) {
                Tests::WriteText(work.GetWorkPath(file), "new");
                work.SetReady(file);
            }
            work.MoveIntoPlace();
        },
        [&](bool hasSucceeded) {
            for (const CExportFile& file : plan.files) {
                const std::string text = Tests::ReadText(file.path);
                EXPECT_TRUE(text == "new" || (text == "old" && !hasSucceeded)) << text;
            }
        });
}

TEST_F(ExportPlan, WhatKilledProcessesLeftGoesWithTheNextExport) {
    const auto leave = [&](const char16_t* name, const char16_t* file) {
        VObj::FileSystem::MakeDir(folder / name);
        const VObj::CUnicodeString path = VObj::FileSystem::MergePath(folder / name, file);
        Tests::WriteText(path, "half a file");
        std::filesystem::last_write_time(VObj::ToUtf8(path),
                                         std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
        return path;
    };
    leave(u"export.0A1B2C3D", u"export.lock");
    const VObj::CFile inUse(leave(u"export.1A1B2C3D", u"export.lock"), VObj::EOpen::Update);
    leave(u"export.20240131", u"mine.txt");
    const auto plan = Plan({folder / u"a.txt"});
    CFilesInWork(*document, plan.files);
    EXPECT_FALSE(VObj::FileSystem::AccessDir(folder / u"export.0A1B2C3D"));
    EXPECT_TRUE(VObj::FileSystem::AccessDir(folder / u"export.1A1B2C3D"));
    EXPECT_TRUE(VObj::FileSystem::AccessDir(folder / u"export.20240131"));
    EXPECT_EQ(VObj::FileSystem::List(folder.Path()).size(), 3u);  // the document, too
}

}  // namespace
}  // namespace Kavari
