/// What the digests are made of may not change: they are compared with stored ones.

#include "Layout/BlockSignatureCalculator.h"

#include "Layout/BlockImpl.h"
#include "Layout/Regions.h"
#include "Options/Merge/OptionsMerge.h"
#include "Options/Merge/OptionsSignature.h"

#include <Kavari/IOcrLanguage.h>
#include <Kavari/ITextLanguage.h>
#include <Kavari/Layout/IBarcodeBlock.h>
#include <Kavari/Layout/ICheckmarkBlock.h>
#include <Kavari/Layout/ITableBlock.h>
#include <Kavari/Layout/ITextBlock.h>

namespace Kavari {

namespace {

/// Without the places of dictionaries and word lists of the user, which may move.
void WriteLanguage(VObj::CArchive& archive, const IOcrLanguage& language) {
    if (language.IsLanguageDatabaseLanguage()) {
        archive.Store(language);
        return;
    }
    auto languages = language.AsTextLanguageLanguage().GetTextLanguage().GetLanguages();
    for (CRecognitionLanguage& part : languages) {
        for (CLanguageDictionary& dictionary : part.dictionaries) {
            if (dictionary.kind != TLanguageDictionaryKind::Standard) {
                dictionary.filePath.clear();
            }
        }
    }
    const auto textLanguage = VObj::CreateObject<ITextLanguage>(u"TextLanguage");
    textLanguage->SetLanguages(std::move(languages));
    const auto creator = VObj::CreateObject<IOcrLanguageCreator>(u"Kavari.OcrLanguageCreator");
    const auto placeless = creator->CreateFromTextLanguage(textLanguage);
    placeless->GetDictionariesRef() = language.GetDictionaries();
    archive.Store(*placeless);
}

template <class Document, class Block>
void WriteOverride(VObj::CArchive& archive, const Document& document, const Block& block) {
    if (!block.IsEmpty()) {
        WriteSignature(archive, *MergeOptions(document, block));
    }
}

void WriteSeparators(VObj::CArchive& archive, const ITableSeparators& separators) {
    archive.Store(separators.GetCount());
    for (int32_t i = 0; i < separators.GetCount(); ++i) {
        archive.Store(separators.GetAt(i)->GetPosition());
    }
}

template <class Write>
void WriteCells(VObj::CArchive& archive, const ITableCells& cells, Write&& write) {
    archive.Store(cells.GetCount());
    for (int32_t i = 0; i < cells.GetCount(); ++i) {
        write(*cells.GetAt(i));
    }
}

VObj::CPtr<Image::IRegion> UnitePictures(ILayout& layout) {
    auto pictures = CreateRegion();
    pictures->SetRects(CollectRects(layout.GetRootContainer().FindBlocks(GetRasterPictureSearchMask())));
    return pictures;
}

}  // namespace

CBlockSignatureCalculator::CBlockSignatureCalculator(ILayout& layout, IDocumentOptions* documentOptions)
    : options(documentOptions), pictures(UnitePictures(layout)) {}

IDocumentOptions& CBlockSignatureCalculator::GetOptions() const {
    VObj::Verify(options != nullptr);
    return *options;
}

CBlockSignature CBlockSignatureCalculator::Calculate(IBlock& block, EBlockSignature signature) {
    CStream stream;
    const bool isPrimary = signature == EBlockSignature::Primary;
    if (!isPrimary) {
        stream.Archive().Store(GetTypeDigest(block.GetType()));
    }
    for (IBlock* const part : block.FindBlocks(GetAllBlockTypesAndSearchFlags())) {
        isPrimary ? WriteGeometry(stream.Archive(), *part) : WriteSettings(stream.Archive(), *part);
    }
    return {stream.GetHash()};
}

bool CBlockSignatureCalculator::AreSignaturesValid(IBlock& block) {
    const CBlockSignature& geometry = GetImpl(block).GetSignature();
    const CBlockSignature& settings = GetImpl(block).GetSecondarySignature();
    const bool isSigned = geometry != CBlockSignature{} || settings != CBlockSignature{};
    return isSigned && Calculate(block, EBlockSignature::Primary) == geometry &&
           (options == nullptr || Calculate(block, EBlockSignature::Secondary) == settings);
}

const CBlockSignature& CBlockSignatureCalculator::GetTypeDigest(TBlockType type) {
    const auto [digest, isNew] = typeDigests.try_emplace(type);
    if (isNew) {
        using enum TDocumentOptionsPart;
        CDocumentOptionsParts parts{PreprocessOptions, PageAnalysisOptions, ObjectsExtractionOptions, SynthesisOptions};
        const bool hasText = type == TBlockType::Text || type == TBlockType::Table;
        if (hasText) {
            parts.Add(OcrOptions).Add(TextBlockOptions);
        } else if (type == TBlockType::Barcode) {
            parts.Add(BarcodeBlockOptions);
        }
        CStream stream;
        GetOptions().SerializeBinary(parts, stream.Archive(),
                                     COcrOptionsParts::All().Remove(TOcrOptionsPart::Language));
        if (hasText) {
            WriteLanguage(stream.Archive(), GetOptions().GetOcrOptions()->GetLanguage());
        }
        digest->second = {stream.GetHash()};
    }
    return digest->second;
}

// Geometry

void CBlockSignatureCalculator::WriteWithoutPictures(VObj::CArchive& archive, const Image::IRegion& region) const {
    const auto rest = region.Copy();
    rest->Subtract(*pictures);
    archive.Store(*rest);
}

void CBlockSignatureCalculator::WriteGeometry(VObj::CArchive& archive, IBlock& block) const {
    archive.Store(block.GetRegion());
    if (block.GetType() == TBlockType::Text) {
        WriteWithoutPictures(archive, block.GetRegion());
    } else if (block.GetType() == TBlockType::Table) {
        ITableBlock& table = block.AsTableBlock();
        WriteWithoutPictures(archive, block.GetRegion());
        WriteSeparators(archive, table.GetVerticalSeparators());
        WriteSeparators(archive, table.GetHorizontalSeparators());
        WriteCells(archive, table.GetCells(), [&](const ITableCell& cell) { archive.Store(cell.GetGridRect()); });
    } else if (block.GetType() == TBlockType::Separator) {
        const ISeparatorBlock& separator = block.AsSeparatorBlock();
        archive.Store(separator.GetStartPoint());
        archive.Store(separator.GetEndPoint());
        archive.Store(separator.GetSeparatorAttribute2());
        archive.Store(separator.GetSeparatorAttribute1());
    }
}

// Settings

void CBlockSignatureCalculator::WriteSettings(VObj::CArchive& archive, IBlock& block) const {
    archive.Store(static_cast<int32_t>(block.GetLayer()));
    archive.Store(block.GetColor());
    if (block.GetType() == TBlockType::Text) {
        WriteTextSettings(archive, block.AsTextBlock());
    } else if (block.GetType() == TBlockType::Table) {
        WriteCells(archive, block.AsTableBlock().GetCells(),
                   [&](const ITableCell& cell) { archive.Store(cell.GetBlock().GetType()); });
    } else if (block.GetType() == TBlockType::Barcode) {
        IBarcodeBlock& barcode = block.AsBarcodeBlock();
        WriteOverride(archive, *GetOptions().GetBarcodeBlockOptions(), barcode.GetBarcodeBlockOptions());
        archive.Store(barcode.GetGraphicParams());
    } else if (block.GetType() == TBlockType::Checkmark) {
        archive.Store(block.AsCheckmarkBlock().GetGraphicParams());
    }
}

void CBlockSignatureCalculator::WriteTextSettings(VObj::CArchive& archive, ITextBlock& text) const {
    const IDocumentOptions& document = GetOptions();
    if (!text.GetOcrOptions().IsEmpty()) {
        const auto merged = MergeOptions(*document.GetOcrOptions(), text.GetOcrOptions());
        WriteSignature(archive, *merged, ESignedLanguage::LeftOut);
        WriteLanguage(archive, merged->GetLanguage());
    }
    WriteOverride(archive, *document.GetObjectsExtractionOptions(), text.GetObjectsExtractionOptions());
    WriteOverride(archive, *document.GetTextBlockOptions(), text.GetTextBlockOptions());
    archive.Store(text.GetGraphicParams());
}

}  // namespace Kavari
