#pragma once

#include <Kavari/BlockColor.h>
#include <Kavari/SharedSets.h>

#include <concepts>

/// The small types that all kinds of blocks share.
namespace Kavari {

enum class TBlockLayer : int32_t { Background, Foreground, Hidden };
enum class TBlockTriState : int32_t { Unknown, No, Yes };

/// What about a block changes. `Structure` goes along with another kind while the structure of a table changes too.
VOBJ_ENUM(TBlockChangeKind, 5, Id, FieldMarking, FlagsOrProperties, Data, Structure);
using CBlockChangeKinds = VObj::CEnumSet<TBlockChangeKind>;

/// An MD5 digest of what a block's recognition depends on.
struct CBlockSignature {
    std::array<uint8_t, 16> bytes{};

    template <std::same_as<VObj::CArchive> Archive>
    void Serialize(Archive& archive) {
        archive.IsLoading() ? archive.Read(bytes.data(), bytes.size()) : archive.Write(bytes.data(), bytes.size());
    }
    friend bool operator==(const CBlockSignature&, const CBlockSignature&) = default;
};

/// Whether blocks of the kind have something to recognise. All others always count as recognised and up to date.
constexpr bool IsRecognizableBlockType(TBlockType type) {
    constexpr auto recognizable =
        VObj::CEnumSet<TBlockType>::All() -
        VObj::CEnumSet<TBlockType>{TBlockType::Container, TBlockType::Separator, TBlockType::SeparatorGroup};
    return recognizable.Has(type);
}

/// Whether blocks of the kind have children, that is an `IBlockCollection`.
constexpr bool IsGroupBlockType(TBlockType type) {
    constexpr VObj::CEnumSet<TBlockType> groups{TBlockType::Text, TBlockType::Container, TBlockType::CheckmarkGroup,
                                                TBlockType::SeparatorGroup};
    return groups.Has(type);
}

/// The member of a search that collects blocks of the kind. The two enumerations number the kinds differently.
constexpr TBlockSearchFlags GetSearchFlag(TBlockType type) {
    switch (type) {
        case TBlockType::Text:
            return TBlockSearchFlags::Text;
        case TBlockType::VectorPicture:
            return TBlockSearchFlags::VectorPicture;
        case TBlockType::AutoAnalysis:
            return TBlockSearchFlags::AutoAnalysis;
        case TBlockType::Container:
            return TBlockSearchFlags::Container;
        default:
            return static_cast<TBlockSearchFlags>(type);
    }
}

}  // namespace Kavari
