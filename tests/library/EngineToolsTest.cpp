#include "Library/EngineTools.h"

#include "Foundation/Serialization/MultiFileDataAccessor.h"
#include "Library/CreatablePropertySet.h"
#include "Library/KavariOptions.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/StoredNumber.h"
#include "support/Warnings.h"

#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {
namespace {

using testing::ElementsAre;

class CImpatientHost final : public IWaitCallback {
public:
    bool OnWait(int32_t milliseconds) override {
        waits.push_back(milliseconds);
        return waits.size() < 3;
    }

    std::vector<int32_t> waits;
};

TEST(EngineTools, HostDecidesHowLongContainersWait) {
    const Tests::CTestFolder folder;
    const VObj::CFile held(folder / u"header", VObj::EOpen::Create);
    const auto host = VObj::Make<CImpatientHost>();
    GetKavariOptions()->SetWaitCallback(host);

    CMultiFileFile file;
    CMultiFileDataAccessor accessor;
    EXPECT_THROW(accessor.Open(file, folder / u"header", folder / u"data", VObj::EOpen::Update), VObj::CFileException);
    EXPECT_EQ(host->waits.size(), 3u);

    GetKavariOptions()->SetWaitCallback(nullptr);
    EXPECT_TRUE(CEngineSharedFileCallback().OnWait(1));
    EXPECT_EQ(host->waits.size(), 3u);
}

TEST(EngineTools, HashesHeadAndTailOfFiles) {
    const Tests::CTestFolder folder;
    const auto hashOf = [](std::string_view bytes) {
        VeskTools::CMD5Context hash;
        hash.Update(bytes.data(), bytes.size());
        return hash.GetHash();
    };
    std::string text;
    for (int i = 0; text.size() < 200000; ++i) {
        text += std::to_string(i);
    }
    for (const std::size_t size : {0, 4095, 5000, 8190, 8191, 200000}) {
        const std::string content = text.substr(0, size);
        Tests::WriteText(folder / u"file", content);
        const bool isWhole = size <= 2 * 4095;
        const CFileFingerprint quick = CalculateFileHeadTailHash(folder / u"file", 4095);
        EXPECT_EQ(quick.hash, hashOf(isWhole ? content : content.substr(0, 4095) + content.substr(size - 4095)));
        EXPECT_EQ(quick.length, static_cast<int64_t>(size));
        EXPECT_EQ(CalculateFileHeadTailHash(folder / u"file", WholeFile).hash, hashOf(content));
    }
    EXPECT_THROW(CalculateFileHeadTailHash(folder / u"missing", 4095), VObj::CFileException);
}

TEST(EngineTools, CleansUpWithoutRaisingErrors) {
    const Tests::CTestFolder folder;
    const auto temporaryFolder = VObj::TempFile::NewDirInDir(folder.Path());
    const auto temporaryFile = VObj::TempFile::NewInDir(folder.Path(), u"", u"tmp");
    VObj::FileSystem::MakeDir(folder / u"own/inner");
    Tests::WriteText(folder / u"file", "");
    DeleteFolderIgnoringErrors(temporaryFolder);
    DeleteFolderIgnoringErrors(folder / u"own");
    DeleteFileIgnoringErrors(temporaryFile);
    DeleteFileIgnoringErrors(folder / u"file");
    DeleteFileIgnoringErrors(folder / u"missing");
    EXPECT_TRUE(VObj::FileSystem::List(folder.Path()).empty());

    Tests::CWarnings warnings;
    VObj::FileSystem::MakeDir(folder / u"used");
    {
        const VObj::CFile held(folder / u"used/file", VObj::EOpen::Create);
        DeleteFolderIgnoringErrors(folder / u"used");
        DeleteFileIgnoringErrors(folder / u"used/file");
    }
    EXPECT_EQ(warnings.texts.size(), 1u);
    EXPECT_TRUE(VObj::FileSystem::AccessFile(folder / u"used/file"));
    EXPECT_INTERNAL_ERROR(DeleteFolderIgnoringErrors(u""));
}

class CSmallDocument final : public VObj::IObject {
public:
    bool IsOpen() const { return isOpen; }
    void Close() {
        isOpen = false;
        ++closed;
        VObj::GenerateInternalError();
    }

    bool isOpen = true;
    int closed = 0;
};

TEST(EngineTools, ClosesTheDocumentThatItHolds) {
    Tests::CWarnings warnings;
    const auto document = VObj::Make<CSmallDocument>();
    { const CDocumentFilesHolder holder(document); }
    { const CDocumentFilesHolder holder(document); }
    EXPECT_EQ(document->closed, 1);
    EXPECT_EQ(warnings.texts.size(), 1u);
    EXPECT_INTERNAL_ERROR(CDocumentFilesHolder(VObj::CPtr<CSmallDocument>()));
}

TEST(CreatablePropertySet, IsStoredInsideOthers) {
    const auto inner = VObj::CreateObject<IPropertySet>(u"Kavari.CreatablePropertySet");
    const auto outer = VObj::CreateObject<IPropertySet>(u"Kavari.CreatablePropertySet");
    inner->SetProperty(u"number", VObj::Make<Tests::CStoredNumber>());
    inner->SetProperty(u"unnamed class", VObj::Make<CSmallDocument>());
    outer->SetProperty(u"inner", inner);

    const CCreatablePropertySet copy(*outer);
    const auto copied = VObj::As<const IPropertySet>(copy.GetPropertyConst(u"inner"));
    EXPECT_NE(copied, inner);
    EXPECT_THAT(copied->GetPropertyNames(), ElementsAre(u"number"));
}

}  // namespace
}  // namespace Kavari
