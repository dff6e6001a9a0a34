#pragma once

#include "Foundation/Tools/FlagTranslationTable.h"
#include "Layout/BlockCollection.h"

#include <Kavari/ILanguageDatabase.h>
#include <Kavari/Layout/ITextBlock.h>

#include <VObj/Base/Enum.h>

#include <set>

namespace Kavari {
class CTableBlock;
class CTextBlock;
}  // namespace Kavari

/// Blocks as the older desktop product stored them. PLBlockReader.cpp has the records of groups and what is common to
/// all blocks, PLTextReader.cpp those of texts and barcodes, PLTableReader.cpp those of tables.
namespace Kavari::OldVersions::PL {

/// What hosts set for all layouts.
struct CLoadingOptions {
    VObj::CArray<CFlagTranslationTable::CPair> layoutFlags;
    VObj::CArray<CFlagTranslationTable::CPair> blockFlags;
    VObj::CUnicodeString containerTemplateProperty;
    VObj::CUnicodeString blockTemplateProperty;
    VObj::CEnumSet<TTextType> textTypes = VObj::NamedValues<TTextType>();
};

/// Reads the blocks of one layout.
class CBlockReader {
public:
    CBlockReader(VObj::CArchive& loadedArchive, const CLoadingOptions& loadingOptions)
        : archive(loadedArchive), options(loadingOptions) {}

    /// Replaces the group's children.
    void ReadGroup(CBlockCollectionImpl& group);

private:
    VObj::CArchive& archive;
    const CLoadingOptions& options;
    /// Of the blocks that have been read. Another one with the same gets its own.
    std::set<CGuidBasedIdentifier> ids;
    int depth = 0;
    /// Made when first needed.
    VObj::CPtr<ILanguageDatabase> languages;

    VObj::CPtr<CBlockImpl> ReadChild(uint8_t oldKind, int32_t groupVersion);
    void ReadSiblings(CBlockCollectionImpl& group, int32_t groupVersion);
    void TakeIds(CBlockImpl& block);

    /// Version 0 and the common part, as it stands within the records of most kinds, with the number that follows.
    void ReadCommonRecord(CBlockImpl& block);
    void ReadCommon(CBlockImpl& block);
    void ReadProperties(CBlockImpl& block, int32_t version);
    VObj::CPtr<const Image::IRegion> ReadRegion(int32_t version);

    void ReadText(CTextBlock& block);
    void ReadLanguage(ITextBlock& block);
    void ReadTextType(ITextBlock& block, int32_t recordVersion);
    uint8_t ReadTextTypeCode();
    void ReadRotation(ITextBlock& block);
    void ReadOrientation(ITextBlock& block);
    void ReadBarcode(CBlockImpl& block);
    void ReadRasterPicture(CBlockImpl& block);

    void ReadTable(CTableBlock& table);
    void ReadCell(CTableBlock& table, int32_t tableVersion);
    void ReadCellText(ITextBlock& block, int32_t version);
};

/// What a stored number stands for. One that the table doesn't have is damage.
template <class T, std::size_t Size>
T Translate(const VObj::CArchive& archive, const std::pair<int32_t, T> (&table)[Size], int32_t stored) {
    const auto* const found = std::ranges::find(table, stored, &std::pair<int32_t, T>::first);
    archive.Check(found != std::end(table));
    return found->second;
}

}  // namespace Kavari::OldVersions::PL
