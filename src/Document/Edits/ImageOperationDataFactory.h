#pragma once

#include <Kavari/IImageOperationData.h>

#include <memory>

namespace Kavari {

class CImageOperationDataFactory {
public:
    /// A record as it is when nobody has set anything; null for an operation without parameters.
    static std::unique_ptr<IImageOperationData> Create(TImageOperation operation);
};

/// The parameters of an operation that is known already: a byte that is 1 when there are any, then the record. Loading
/// makes a new one.
void SerializeImageOperationData(VObj::CArchive& archive, TImageOperation operation,
                                 std::unique_ptr<IImageOperationData>& data);

}  // namespace Kavari
