#include "Document/Storage/FolderCopy.h"
#include "Library/KavariOptions.h"
#include "support/Documents.h"
#include "support/Expect.h"
#include "support/Files.h"
#include "support/KilledProcess.h"
#include "support/PassingFault.h"
#include "support/RegisteredClass.h"
#include "support/Warnings.h"

#include <Kavari/ITechBatch.h>

namespace {

using namespace Kavari;
using Tests::CTestFolder;
using Tests::ReadText;

/// A reader for documents that are a file "pages" with a label.
class CReader final : public ITechBatch {
public:
    void Convert(VObj::CUnicodeStringView folder, IDocument& document) override {
        const std::string label = ReadText(VObj::FileSystem::MergePath(folder, u"old/pages"));
        VObj::Verify(label != "broken");
        Tests::SetLabel(Tests::AddPage(dynamic_cast<CBatch&>(document)), VObj::FromUtf8(label));
        EXPECT_RAISES(Tests::OpenDocument(document.GetPath()), ERR_KV_BATCH_FOLDER_BUSY);
    }
};

class BatchConversion : public testing::Test {
protected:
    const CTestFolder folder;
    const VObj::CPtr<IKavariOptions> options = GetKavariOptions();
    const VObj::CEnumSet<TKavariOptions> attributes = options->GetAttributes();
    const VObj::CPtr<CBatch> document = Tests::MakeDocument();

    void SetUp() override {
        options->SetAttributes({TKavariOptions::AutomaticallyConvertTechBatches});
        VObj::FileSystem::MakeDir(folder / u"old");
        Tests::WriteText(folder / u"old/pages", "one");
        Tests::WriteText(folder / u"_PLBatch.pac", "");
    }
    void TearDown() override { options->SetAttributes(attributes); }

    std::string OpenAgain() {
        const auto opened = Tests::OpenDocument(folder.Path());
        const std::string labels = Tests::LabelsOf(*opened);
        opened->Close();
        return labels;
    }
    void ExpectUntouched() {
        EXPECT_FALSE(document->IsOpen());
        EXPECT_EQ(VObj::FileSystem::List(folder.Path()).size(), 2u);
        EXPECT_TRUE(VObj::FileSystem::AccessFile(folder / u"old/pages"));
    }
};

TEST_F(BatchConversion, FillsANewDocument) {
    const Tests::CRegisteredClass reader(VObj::Creatable<CReader>(u"Kavari.TechBatch"));
    document->SetFlushingPolicy(TFlushingPolicy::InMemory);
    document->Open(folder.Path());
    EXPECT_EQ(Tests::LabelsOf(*document), "1:one");
    EXPECT_TRUE(VObj::FileSystem::AccessFile(folder / u"_TechBatch/_PLBatch.pac"));
    Tests::SetLabel(document->Pages().GetPages().front(), u"edited");
    document->Close();
    EXPECT_EQ(OpenAgain(), "1:edited");

    // Somebody restores a backup.
    Tests::WriteText(folder / u"_PLBatch.pac", "");
    const Tests::CWarnings warnings;
    EXPECT_EQ(OpenAgain(), "1:edited");
    EXPECT_EQ(warnings.texts.size(), 1u);
}

class InterruptedConversion : public BatchConversion {
protected:
    const Tests::CRegisteredClass reader{VObj::Creatable<CReader>(u"Kavari.TechBatch")};
    std::unique_ptr<CTestFolder> copy;

    void Prepare() {
        copy = std::make_unique<CTestFolder>(VObj::FileSystem::GetVirtualRootDir());
        CopyFolder(folder.Path(), copy->Path());
    }
    void Convert() const {
        const auto converted = Tests::OpenDocument(copy->Path());
        EXPECT_EQ(Tests::LabelsOf(*converted), "1:one");
        converted->Close();
    }
    void Check() const {
        Convert();
        EXPECT_EQ(ReadText(*copy / u"_TechBatch/old/pages"), "one");
        EXPECT_TRUE(VObj::FileSystem::AccessFile(*copy / u"_TechBatch/_PLBatch.pac"));
        EXPECT_FALSE(VObj::FileSystem::AccessFile(*copy / u"_TechBatch.pending"));
        Convert();
    }
};

TEST_F(InterruptedConversion, GoesOnAfterAKill) {
    Tests::ForEveryKill([this] { Prepare(); }, [this] { Convert(); }, [this](bool) { Check(); });
}

TEST_F(InterruptedConversion, GoesOnAfterAFailure) {
    Tests::ForEveryPassingFault([this] { Prepare(); }, [this] { Convert(); }, [this](bool) { Check(); });
}

TEST_F(BatchConversion, LeavesAFolderAsItWas) {
    EXPECT_RAISES(document->Open(folder.Path()), ERR_KV_BATCH_NOT_SUPPORTED);
    ExpectUntouched();
    const Tests::CRegisteredClass reader(VObj::Creatable<CReader>(u"Kavari.TechBatch"));
    Tests::WriteText(folder / u"old/pages", "broken");
    EXPECT_INTERNAL_ERROR(document->Open(folder.Path()));
    ExpectUntouched();
    options->SetAttributes({});
    EXPECT_THROW(document->Open(folder.Path()), VObj::CFileException);
    ExpectUntouched();
}

}  // namespace
