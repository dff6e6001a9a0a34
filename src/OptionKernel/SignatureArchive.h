#pragma once

#include <VObj/Archive/Archive.h>

namespace Kavari {

/// For options whose digest is stored and compared by later versions. Each record is written as the version
/// `COptionRules::signedVersion` of its table did, and newer fields follow only where they aren't as in a new object:
/// so the digest stays until somebody uses what is new.
class CSignatureArchive final : public VObj::CArchive {
public:
    using CArchive::CArchive;
};

inline bool IsForSignature(const VObj::CArchive& archive) {
    return dynamic_cast<const CSignatureArchive*>(&archive) != nullptr;
}

}  // namespace Kavari
