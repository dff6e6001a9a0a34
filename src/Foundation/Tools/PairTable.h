#pragma once

#include <VObj/Base/EnumSet.h>
#include <VObj/Errors/Exceptions.h>

#include <optional>
#include <utility>

namespace Kavari {

/// What a component's values mean here, one pair for each, read in either direction:
///
///     constexpr auto Kinds = PairTable<TKind, Peer::EKind>({{TKind::Line, Peer::EKind::Stroke}, ...});
///     Kinds.ToPeer(TKind::Line);
///
/// Where a value stands in several pairs, the first of them counts.
template <class Own, class Peer, std::size_t Size>
struct TPairTable {
    using COwnSet = VObj::CEnumSet<Own>;
    using CPeerSet = VObj::CEnumSet<Peer>;

    std::array<std::pair<Own, Peer>, Size> pairs;

    constexpr std::optional<Peer> FindPeer(Own own) const {
        const auto found = std::ranges::find(pairs, own, &std::pair<Own, Peer>::first);
        return found != pairs.end() ? std::optional(found->second) : std::nullopt;
    }
    constexpr std::optional<Own> FindOwn(Peer peer) const {
        const auto found = std::ranges::find(pairs, peer, &std::pair<Own, Peer>::second);
        return found != pairs.end() ? std::optional(found->first) : std::nullopt;
    }

    // A value without a pair is an internal error.

    Peer ToPeer(Own own, std::source_location where = std::source_location::current()) const {
        return Found(FindPeer(own), where);
    }
    Own ToOwn(Peer peer, std::source_location where = std::source_location::current()) const {
        return Found(FindOwn(peer), where);
    }
    CPeerSet ToPeers(const COwnSet& own, std::source_location where = std::source_location::current()) const {
        CPeerSet peers;
        own.ForEach([&](Own value) { peers.Add(ToPeer(value, where)); });
        return peers;
    }
    COwnSet ToOwns(const CPeerSet& peers, std::source_location where = std::source_location::current()) const {
        COwnSet own;
        peers.ForEach([&](Peer value) { own.Add(ToOwn(value, where)); });
        return own;
    }

    // These leave out what has no pair.

    constexpr CPeerSet FindPeers(const COwnSet& own) const {
        CPeerSet peers;
        own.ForEach([&](Own value) {
            if (const auto peer = FindPeer(value)) {
                peers.Add(*peer);
            }
        });
        return peers;
    }
    constexpr COwnSet FindOwns(const CPeerSet& peers) const {
        COwnSet own;
        for (const auto& [value, peer] : pairs) {
            own.Set(value, own.Has(value) || peers.Has(peer));
        }
        return own;
    }

private:
    template <class T>
    static T Found(const std::optional<T>& value, const std::source_location& where) {
        VObj::Verify(value.has_value(), where);
        return *value;
    }
};

template <class Own, class Peer, std::size_t Size>
constexpr TPairTable<Own, Peer, Size> PairTable(const std::pair<Own, Peer> (&pairs)[Size]) {
    return {std::to_array(pairs)};
}

}  // namespace Kavari
