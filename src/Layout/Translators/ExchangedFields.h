#pragma once

#include "Foundation/Tools/PairTable.h"

#include <DocumentProcessing/Blocks.h>
#include <Kavari/Layout/BlockTypes.h>

#include <tuple>

/// What a block and its counterpart in the document-processing component have in common: for each kind of block one
/// list of fields, which leads in either direction (BlockFieldLists.h). What a list cannot say, such as children, texts
/// and the grid of a table, is in the translators.
namespace Kavari {

// How the values of a field are converted. Blocks may hold numbers that the component does not know, from other
// versions or from hosts: it gets the initial value for them. One of its own that is unknown here is an internal error.

struct CSameValue {
    template <class To, class From>
    static To Convert(const From& value) {
        return static_cast<To>(value);
    }
    template <class Peer, class Own>
    static Peer ToPeer(const Own& value) {
        return Convert<Peer>(value);
    }
    template <class Own, class Peer>
    static Own ToOwn(const Peer& value) {
        return Convert<Own>(value);
    }
};

/// Both sides count the same values, we from 0 to `Last`. The component begins with `First`, which is -1 where it calls
/// the first value unknown. `Initial` is one of ours.
template <int32_t Last, int32_t First = 0, int32_t Initial = 0>
struct TNumbered {
    template <class Peer, class Own>
    static Peer ToPeer(Own value) {
        const auto number = static_cast<int32_t>(value);
        return static_cast<Peer>((number >= 0 && number <= Last ? number : Initial) + First);
    }
    template <class Own, class Peer>
    static Own ToOwn(Peer value) {
        const auto number = static_cast<int32_t>(value);
        VObj::Verify(number >= First && number <= Last + First);
        return static_cast<Own>(number - First);
    }
};

/// By one of the tables of pairs, which begins with the initial value.
template <const auto& Table>
struct TPaired {
    template <class Peer, class Own>
    static Peer ToPeer(Own value) {
        return Table.FindPeer(value).value_or(Table.pairs.front().second);
    }
    template <class Own, class Peer>
    static Own ToOwn(Peer value) {
        return Table.ToOwn(value);
    }
};

/// A getter and a setter here, a member there. A block keeps what it has while the component makes nothing else of it.
template <class Own, class Value, class Peer, class PeerValue, class Conversion = CSameValue>
struct TExchangedField {
    Value (Own::*get)() const;
    void (Own::*set)(Value);
    PeerValue Peer::*member;
    Conversion conversion{};

    void Send(const Own& own, Peer& peer) const { peer.*member = conversion.template ToPeer<PeerValue>((own.*get)()); }
    void Fetch(Own& own, const Peer& peer) const {
        if (conversion.template ToPeer<PeerValue>((own.*get)()) != peer.*member) {
            (own.*set)(conversion.template ToOwn<std::remove_cvref_t<Value>>(peer.*member));
        }
    }
};

/// From a block to its counterpart, field by field.
template <class Fields, class Own, class Peer>
void SendFields(const Fields& fields, const Own& own, Peer& peer) {
    std::apply([&](const auto&... field) { (field.Send(own, peer), ...); }, fields);
}

/// The other way.
template <class Fields, class Own, class Peer>
void FetchFields(const Fields& fields, Own& own, const Peer& peer) {
    std::apply([&](const auto&... field) { (field.Fetch(own, peer), ...); }, fields);
}

/// The kinds that the component knows too, and how it calls them. Areas that are still to be analysed, custom blocks
/// and handwritten zones are not among them.
struct CExchangedBlockKind {
    TBlockType type;
    DocumentProcessing::EBlockKind kind;
    const char16_t* className;
};
constexpr CExchangedBlockKind ExchangedBlockKinds[] = {
    {TBlockType::Text, DocumentProcessing::EBlockKind::Text, u"DocumentProcessing.TextBlock"},
    {TBlockType::RasterPicture, DocumentProcessing::EBlockKind::RasterPicture,
     u"DocumentProcessing.RasterPictureBlock"},
    {TBlockType::VectorPicture, DocumentProcessing::EBlockKind::VectorPicture,
     u"DocumentProcessing.VectorPictureBlock"},
    {TBlockType::Table, DocumentProcessing::EBlockKind::Table, u"DocumentProcessing.TableBlock"},
    {TBlockType::Barcode, DocumentProcessing::EBlockKind::Barcode, u"DocumentProcessing.BarcodeBlock"},
    {TBlockType::Container, DocumentProcessing::EBlockKind::Container, u"DocumentProcessing.ContainerBlock"},
    {TBlockType::Checkmark, DocumentProcessing::EBlockKind::Checkmark, u"DocumentProcessing.CheckmarkBlock"},
    {TBlockType::CheckmarkGroup, DocumentProcessing::EBlockKind::GroupCheckmark,
     u"DocumentProcessing.GroupCheckmarkBlock"},
    {TBlockType::Separator, DocumentProcessing::EBlockKind::Separator, u"DocumentProcessing.SeparatorBlock"},
    {TBlockType::SeparatorGroup, DocumentProcessing::EBlockKind::SeparatorsBox,
     u"DocumentProcessing.SeparatorsBoxBlock"},
};

inline const CExchangedBlockKind& GetExchangedKind(TBlockType type) {
    const auto* const found = std::ranges::find(ExchangedBlockKinds, type, &CExchangedBlockKind::type);
    VObj::Verify(found != std::end(ExchangedBlockKinds));
    return *found;
}
inline TBlockType GetTypeOf(const DocumentProcessing::IBlock& block) {
    const auto* const found = std::ranges::find(ExchangedBlockKinds, block.GetKind(), &CExchangedBlockKind::kind);
    VObj::Verify(found != std::end(ExchangedBlockKinds));
    return found->type;
}

/// The component's block as one of its kind.
template <class Block, class Peer>
Block& PeerAs(Peer& block) {
    auto* const found = dynamic_cast<Block*>(&block);
    VObj::Verify(found != nullptr);
    return *found;
}

}  // namespace Kavari
