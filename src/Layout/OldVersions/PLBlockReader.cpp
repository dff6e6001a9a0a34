/// A group:
///
///     version                     4
///     common record, see below    since version 2; before that the group is in the foreground
///     count of children           small value
///     their kinds                 a byte each
///     the children                each in the form of its kind
///     separators                  version 2: count as small value, the objects themselves
///     further blocks              since version 3: a list of objects that can be skipped
///
/// Separators and further blocks are those of the document-processing component. The common record is version 0, the
/// common part and an int32 that says nothing today. The common part of all blocks:
///
///     version                     15
///     properties                  a property set
///     flags                       uint32; bit 1: recognised
///     two signatures              16 bytes each, since version 11; versions 1 to 10 have one of no use
///     colour                      uint32, since version 3, but not in version 7
///     two bytes                   up to version 6
///     region                      up to version 11 a list of rectangles, then as "Image.Region" stores it
///     an object                   versions 9 to 11
///     identifier                  a GUID as text or nothing, since version 10
///     layer                       byte, since version 13

#include "Layout/OldVersions/PLBlockReader.h"

#include "Foundation/Serialization/ArchiveTools.h"
#include "Layout/BlockFactory.h"
#include "Layout/Blocks/TextBlock.h"
#include "Layout/Layout.h"
#include "Layout/OldVersions/OldObjects.h"
#include "Layout/OldVersions/RegionTemplateProperties.h"
#include "Layout/Regions.h"
#include "Layout/Tables/TableBlock.h"
#include "Layout/Translators/DPToEngineLayoutTranslator.h"

namespace Kavari::OldVersions::PL {

namespace {

constexpr int DeepestGroup = 64;

constexpr VObj::CUnicodeStringView ContainerTemplate = u"HxLayout.RegionTemplateContainerPropertiesClass";
constexpr VObj::CUnicodeStringView BlockTemplate = u"HxLayout.RegionTemplateBlockPropertiesClass";
constexpr CClassRenaming TemplateClasses[] = {
    {ContainerTemplate, u"Kavari.OldVersions.HX.RegionTemplateContainerPropertiesClass"},
    {BlockTemplate, u"Kavari.OldVersions.HX.RegionTemplateBlockPropertiesClass"},
};

constexpr std::pair<int32_t, TBlockType> BlockTypes[] = {
    {0, TBlockType::Text},    {1, TBlockType::RasterPicture}, {2, TBlockType::RasterPicture}, {3, TBlockType::Table},
    {4, TBlockType::Barcode}, {5, TBlockType::AutoAnalysis},  {6, TBlockType::Container},
};
constexpr std::pair<int32_t, TBlockLayer> Layers[] = {
    {255, TBlockLayer::Foreground},
    {0, TBlockLayer::Background},
    {1, TBlockLayer::Foreground},
    {2, TBlockLayer::Hidden},
};

/// Rectangles one beside the other become many when they are cut into bands: a damaged record could fill the memory.
void CheckComplexity(const VObj::CArchive& archive, const VObj::CArray<VObj::CRect>& rects) {
    VObj::CArray<int32_t> edges;
    for (const VObj::CRect& rect : rects) {
        edges.insert(edges.end(), {rect.top, rect.bottom});
    }
    std::ranges::sort(edges);
    edges.erase(std::ranges::unique(edges).begin(), edges.end());
    std::ptrdiff_t pieces = 0;
    for (const VObj::CRect& rect : rects) {
        pieces += std::max<std::ptrdiff_t>(
            std::ranges::lower_bound(edges, rect.bottom) - std::ranges::lower_bound(edges, rect.top), 0);
    }
    archive.Check(pieces <= 1000 + 10 * std::ssize(rects));
}

}  // namespace

// Groups

void CBlockReader::ReadGroup(CBlockCollectionImpl& group) {
    archive.Check(depth < DeepestGroup);
    ++depth;
    const int32_t version = archive.SerializeVersion(4);
    if (version >= 2) {
        ReadCommonRecord(group);
    } else {
        group.SetLayer(TBlockLayer::Foreground);
    }
    VObj::CBytes kinds = archive.ReadBytes(archive.ReadSmallValue());
    group.DeleteAll();
    for (const uint8_t kind : kinds) {
        group.Attach(ReadChild(kind, version), group.GetCount());
    }
    if (version >= 2) {
        ReadSiblings(group, version);
    }
    --depth;
}

VObj::CPtr<CBlockImpl> CBlockReader::ReadChild(uint8_t oldKind, int32_t groupVersion) {
    const TBlockType type = Translate(archive, BlockTypes, oldKind);
    const VObj::CPtr<CBlockImpl> block = CreateBlockImpl(type, CGuidBasedIdentifier::Create());
    switch (type) {
        case TBlockType::Text:
            ReadText(dynamic_cast<CTextBlock&>(*block));
            break;
        case TBlockType::RasterPicture:
            groupVersion == 0 ? ReadCommon(*block) : ReadRasterPicture(*block);
            break;
        case TBlockType::Table:
            ReadTable(dynamic_cast<CTableBlock&>(*block));
            break;
        case TBlockType::Barcode:
            ReadBarcode(*block);
            break;
        case TBlockType::AutoAnalysis:
            archive.SerializeVersion(0);
            ReadCommonRecord(*block);
            break;
        default:
            ReadGroup(dynamic_cast<CBlockCollectionImpl&>(*block));
    }
    return block;
}

void CBlockReader::ReadSiblings(CBlockCollectionImpl& group, int32_t groupVersion) {
    using CSibling = DocumentProcessing::IBlock;
    VObj::CArray<VObj::CPtr<CSibling>> siblings;
    if (groupVersion == 2) {
        for (std::size_t left = archive.CheckCount(archive.ReadSmallValue(), 1); left > 0; --left) {
            siblings.push_back(VObj::As<CSibling>(ReadObjectOf(archive, u"DocumentProcessing.SeparatorBlock")));
        }
    } else {
        siblings = LoadSkippableObjectArray<CSibling>(archive);
    }
    if (siblings.empty()) {
        return;
    }
    const auto source = VObj::CreateObject<DocumentProcessing::ILayout>(u"DocumentProcessing.Layout");
    source->root->children = std::move(siblings);
    const auto translated = VObj::Make<CLayout>();
    CDPToEngineLayoutTranslator({}).Run(*source, *translated);
    const CContainerBlock& root = translated->GetRootContainer();
    for (std::size_t i = 0; i < root.GetNestedCount(); ++i) {
        const VObj::CPtr<CBlockImpl> block = CopyBlock(root.GetNested(i));
        TakeIds(*block);
        group.Attach(block, group.GetCount());
    }
}

void CBlockReader::TakeIds(CBlockImpl& block) {
    if (!ids.insert(block.GetId()).second) {
        block.SetId(CGuidBasedIdentifier::Create());
    }
    for (std::size_t i = 0; i < block.GetNestedCount(); ++i) {
        TakeIds(block.GetNested(i));
    }
}

// What all blocks have

void CBlockReader::ReadCommonRecord(CBlockImpl& block) {
    archive.SerializeVersion(0);
    ReadCommon(block);
    SkipBytes(archive, sizeof(uint32_t));
}

void CBlockReader::ReadCommon(CBlockImpl& block) {
    const int32_t version = archive.SerializeVersion(15);
    ReadProperties(block, version);

    constexpr uint32_t recognized = 2;
    constexpr uint32_t flagsOfVersion15 = 0x1E0;
    auto flags = archive.Load<uint32_t>();
    flags |= version < 2 ? recognized : 0;
    flags &= version < 15 ? ~flagsOfVersion15 : ~0u;
    if (IsRecognizableBlockType(block.GetType())) {
        block.SetRecognized((flags & recognized) != 0);
    }
    block.SetFlags(CFlagTranslationTable{options.blockFlags}.Translate(flags));

    if (version >= 11) {
        block.SetSignature(archive.Load<CBlockSignature>());
        block.SetSecondarySignature(archive.Load<CBlockSignature>());
    } else if (version >= 1) {
        archive.Load<CBlockSignature>();
    }

    const auto color = version >= 3 && version != 7 ? archive.Load<CBlockColor>() : BlackColor;
    constexpr CBlockColor oldNoColor{0xFEFEFE};
    block.SetColor(version >= 12 && version < 15 && color == oldNoColor ? NoColor : color);
    SkipBytes(archive, version <= 6 ? 2 : 0);

    const auto region = ReadRegion(version);
    // What is in a table's cell has its region from there.
    if (block.GetParent() == nullptr) {
        block.ChangeRegion(region);
    }
    if (version >= 9 && version <= 11) {
        SkipObject(archive);
    }
    if (version >= 10) {
        const CGuidBasedIdentifier id(VObj::CGuid::Parse(archive.Load<VObj::CUnicodeString>()).value_or(VObj::CGuid()));
        if (!id.IsNull() && ids.insert(id).second) {
            block.SetId(id);
        }
    }
    block.SetLayer(version >= 13 ? Translate(archive, Layers, archive.Load<uint8_t>()) : TBlockLayer::Foreground);
}

VObj::CPtr<const Image::IRegion> CBlockReader::ReadRegion(int32_t version) {
    const auto region = CreateRegion();
    if (version >= 12) {
        archive.Serialize(*region);
    } else {
        const auto rects = archive.Load<VObj::CArray<VObj::CRect>>();
        CheckComplexity(archive, rects);
        region->SetRects(rects);
    }
    return region;
}

void CBlockReader::ReadProperties(CBlockImpl& block, int32_t version) {
    const auto properties = VObj::Make<CSwitchObjectPropertySet>(TemplateClasses);
    archive.Serialize(*properties);
    if (version <= 13) {
        properties->SetProperty(u"Engine::StdBlockReference", nullptr);
    }
    const auto takeTemplate = [&](VObj::CUnicodeStringView oldName, const VObj::CUnicodeString& name) {
        const auto found = VObj::As<CRegionTemplateProperties>(properties->GetProperty(oldName));
        if (found && !name.empty()) {
            block.SetStringProperty(name, found->text);
            properties->SetProperty(oldName, nullptr);
        }
    };
    takeTemplate(ContainerTemplate, options.containerTemplateProperty);
    takeTemplate(BlockTemplate, options.blockTemplateProperty);
    WarnOfProperties(*properties, archive);
}

// Pictures

/// Version 7. Up to version 6 comes a small value in front, which version 0 lacks; in versions 2 and 3 then an
/// "LVRasterPicture", in versions 4 and 5 two small values and two colours. The common record is what counts.
void CBlockReader::ReadRasterPicture(CBlockImpl& block) {
    const int32_t version = archive.SerializeVersion(7);
    if (version >= 1 && version <= 6) {
        archive.ReadSmallValue();
    }
    if (version == 2 || version == 3) {
        ReadObjectOf(archive, u"LVRasterPicture");
    } else if (version == 4 || version == 5) {
        archive.ReadSmallValue();
        archive.ReadSmallValue();
        SkipBytes(archive, 2 * sizeof(uint32_t));
    }
    ReadCommonRecord(block);
}

}  // namespace Kavari::OldVersions::PL
