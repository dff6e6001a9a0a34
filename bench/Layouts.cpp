/// What objects, listeners, undo and the index of a layout cost, against plain records with the same stored form.

#include "Bench.h"
#include "Layout/BlockFactory.h"
#include "Layout/Blocks/TextBlock.h"
#include "Layout/Layout.h"

#include <VObj/Archive/StoredObjects.h>

#include <algorithm>
#include <cstring>
#include <memory>

namespace Kavari {
namespace {

template <class... Enums>
void SerializeNumbers(VObj::CArchive& archive, Enums&... values) {
    const auto serialize = [&](auto& value) {
        auto number = static_cast<int32_t>(value);
        archive.Serialize(number);
        value = static_cast<std::remove_reference_t<decltype(value)>>(number);
    };
    (serialize(values), ...);
}

/// What a text block has of its own.
struct CPlainText {
    CGraphicFields graphic;
    CTextBlockFields fields;
    COcrOverride ocrOptions;
    CTextBlockOverride textOptions;
    CObjectsExtractionOverride extractionOptions;
    VObj::CString textClass;
    VObj::CString heldTextClass;

    void Serialize(VObj::CArchive& archive) {
        archive.SerializeVersion(0);  // no children
        int32_t childCount = 0;
        archive.SerializeSmallValue(childCount);
        archive.SerializeVersion(0);
        SerializeNumbers(archive, graphic.inversion, graphic.rotation);
        archive.Serialize(graphic.isMirrored);
        SerializeNumbers(archive, fields.fieldMarkingType, fields.orientationTriState);
        archive.Serialize(fields.textBlockFlag, fields.optionalTextBlockFlag, fields.legacyFlag, ocrOptions,
                          textOptions, extractionOptions, textClass, heldTextClass);
        SerializeNumbers(archive, fields.textGraphicsType, fields.textBlockMode);
    }
};

struct CPlainBlock {
    CBlockHeader header;
    VObj::CArray<VObj::CRect> region;
    CCommonBlockFields common;
    std::unique_ptr<CPlainText> text;
    int32_t attributes[3]{};

    void Serialize(VObj::CArchive& archive) {
        archive.Serialize(header);
        archive.SerializeVersion(header.type == TBlockType::Text ? CTextBlock::Version : CRasterPictureBlock::Version);
        archive.SerializeVersion(1);
        archive.SerializeVersion(0);
        archive.Serialize(region);
        SerializeNumbers(archive, common.layer);
        archive.Serialize(common.color, common.flags, common.properties, common.isRecognized, common.isOutOfDate,
                          common.signature, common.secondarySignature, common.boolAttribute);
        if (header.type == TBlockType::Text) {
            text = text ? std::move(text) : std::make_unique<CPlainText>();
            archive.Serialize(*text);
        } else {
            archive.Serialize(attributes[0], attributes[1], attributes[2]);
        }
    }
};

constexpr int BlockCount = 2000;

const Bench::CSubject layouts("layouts", [] {
    const auto layout = VObj::Make<CLayout>();
    CContainerBlock& root = layout->GetRootContainer();
    root.SetRegion({{0, 0, 3000, 3000}});
    for (int i = 0; i < BlockCount; ++i) {
        const TBlockType type = i % 4 != 0 ? TBlockType::Text : TBlockType::RasterPicture;
        const auto block = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
        const int32_t x = i % 50 * 60;
        const int32_t y = i / 50 * 60;
        block->SetRegion({{x, y, x + 50, y + 30}, {x, y + 30, x + 20, y + 50}});
        root.Attach(block, i);
    }

    // The records of the root's children stand at the end of the root's.
    const VObj::CBytes stored = VObj::StoredBytes(root);
    std::vector<CPlainBlock> plain(BlockCount);
    const CGuidBasedIdentifier firstId = root.GetNested(0).GetId();
    const auto first = std::ranges::search(stored, firstId.Guid().bytes).begin();
    const VObj::CBytes records(first - 6, stored.end());
    const auto loadPlain = [&](int) {
        VObj::CMemoryFile file(records);
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        std::vector<CPlainBlock> loaded(BlockCount);
        for (CPlainBlock& block : loaded) {
            archive.Serialize(block);
        }
        VObj::Verify(archive.Remaining() == 0);
        plain = std::move(loaded);
    };
    const auto load = [&](int) {
        const auto loaded = VObj::Make<CLayout>();
        VObj::LoadStoredBytes(loaded->GetRootContainer(), stored, u"root");
    };
    Bench::Report("Load a layout, for each block", Bench::Race(20, BlockCount, load, loadPlain), 6);

    const auto storePlain = [&](int) {
        VObj::CMemoryFile file;
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        for (CPlainBlock& block : plain) {
            archive.Serialize(block);
        }
        archive.Close();
    };
    Bench::Report("Store it",
                  Bench::Race(
                      20, BlockCount, [&](int) { VObj::StoredBytes(root); }, storePlain),
                  2);

    const auto hash = [](const CGuidBasedIdentifier& id) {
        std::size_t start = 0;
        std::memcpy(&start, id.Guid().bytes.data(), sizeof(start));
        return start;
    };
    std::unordered_map<CGuidBasedIdentifier, int, decltype(hash)> map;
    std::vector<CGuidBasedIdentifier> ids;
    for (int i = 0; i < BlockCount; ++i) {
        ids.push_back(root.GetAt(i)->GetId());
        map[ids.back()] = i;
    }
    int found = 0;
    const auto findById = [&](int) {
        for (const CGuidBasedIdentifier& id : ids) {
            found += layout->GetBlockById(id) != nullptr;
        }
    };
    const auto findInMap = [&](int) {
        for (const CGuidBasedIdentifier& id : ids) {
            found += map.contains(id);
        }
    };
    Bench::Report("Find a block by its identifier, against a map", Bench::Race(200, BlockCount, findById, findInMap),
                  4);
    const auto findByPlace = [&](int) {
        for (int i = 0; i < BlockCount; ++i) {
            found += root.GetAt(i) != nullptr;
        }
    };
    Bench::Report("Find a block by its place, against that map", Bench::Race(200, BlockCount, findByPlace, findInMap),
                  2);
    VObj::Verify(found > 0);
});

}  // namespace
}  // namespace Kavari
