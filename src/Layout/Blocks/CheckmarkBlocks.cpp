/// The kind's part of a checkmark block's stored form:
///
///     version 1
///     common part, see BlockImpl.cpp
///     graphic parameters
///     state          int32
///     flag A         a byte
///     type           int32
///     flag B         a byte
///     value          int32
///     training data
///     probabilities  since version 1

#include "Layout/Blocks/CheckmarkBlocks.h"

#include <VObj/Archive/StoredObjects.h>
#include <VObj/Modules/ClassRegistry.h>

namespace Kavari {

using Ocr::IAutoCheckmarkSerializableData;
using VObj::Verify;

// Training data

static VObj::CPtr<const IAutoCheckmarkSerializableData> MakeProperties(IAutoCheckmarkSerializableData::CRecord record) {
    auto properties = VObj::CreateObject<IAutoCheckmarkSerializableData>(u"AutoCheckmarkProperties");
    properties->SetRecord(std::move(record));
    return properties;
}

CAutoCheckmarkTrainingData::CAutoCheckmarkTrainingData(CBlockImpl* block) : fields(block, {MakeProperties({})}) {}

void CAutoCheckmarkTrainingData::SetValue(std::size_t place, int32_t value) {
    Verify(value >= -1 && value <= 100);
    if (value != GetValue(place)) {
        fields.Edit(&CTrainingDataFields::properties, [&](auto& properties) {
            auto record = properties->GetRecord();
            record.values[place] = value;
            properties = MakeProperties(std::move(record));
        });
    }
}

void CAutoCheckmarkTrainingData::ResetProperties() {
    fields.Replace(&CTrainingDataFields::properties, MakeProperties({}));
}

void CAutoCheckmarkTrainingData::AssignProperties(const IAutoCheckmarkSerializableData& properties) {
    if (!VObj::IsEqualBySerialization(properties, GetProperties())) {
        const auto copy = VObj::As<const IAutoCheckmarkSerializableData>(VObj::DuplicateObject(properties));
        Verify(static_cast<bool>(copy));
        fields.Replace(&CTrainingDataFields::properties, copy);
    }
}

void CAutoCheckmarkTrainingData::Serialize(VObj::CArchive& archive) {
    archive.SerializeVersion(0);
    auto properties = fields->properties;
    archive.Serialize(properties);
    archive.Check(static_cast<bool>(properties));
    AssignProperties(*properties);
}

// Checkmarks

bool operator==(const CCheckmarkProbabilities& a, const CCheckmarkProbabilities& b) {
    return std::ranges::equal(a.values, b.values, [](double x, double y) { return !(x < y) && !(y < x); });
}

double CCheckmarkBlock::GetProbability(TCheckmarkState state) const {
    Verify(GetAllCheckmarkStates().Has(state));
    return fields->probabilities.values[static_cast<std::size_t>(state)];
}

void CCheckmarkBlock::SetProbability(TCheckmarkState state, double probability) {
    Verify(GetAllCheckmarkStates().Has(state));
    fields.Edit(&F::probabilities, [&](CCheckmarkProbabilities& probabilities) {
        probabilities.values[static_cast<std::size_t>(state)] = probability;
    });
}

void CCheckmarkBlock::SetCheckmarkType(int32_t type) {
    if (type != fields->type) {
        CBlockNotificationScope scope(this);
        if (fields->type == 0) {
            trainingData->ResetProperties();
        }
        fields.Set(&F::type, type);
        scope.Close();
    }
}

void CCheckmarkBlock::SetTrainingData(const IAutoCheckmarkTrainingData& data) {
    VObj::CopyObject(data, *trainingData);
}

void CCheckmarkBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts) {
    CBlockNotificationScope scope(GetIfLoading(archive));
    const int32_t version = archive.SerializeVersion(Version);
    SerializeCommon(archive);
    graphicParams->Serialize(archive);
    fields.SerializeSome(archive, version, &F::state, &F::flagA, &F::type, &F::flagB, &F::value);
    trainingData->Serialize(archive);
    if (version >= 1) {
        fields.SerializeSome(archive, version, &F::probabilities);
    } else {
        CCheckmarkProbabilities certain;
        if (GetAllCheckmarkStates().Has(fields->state)) {
            certain.values[static_cast<std::size_t>(fields->state)] = 1;
        }
        fields.Set(&F::probabilities, certain);
    }
    scope.Close();
}

// Groups

void CCheckmarkGroupBlock::SetMaxMarkedCount(int32_t count) {
    Verify(count == -1 || (count >= GetMinMarkedCount() && count <= GetCount()));
    fields.Set(&CCheckmarkGroupFields::maxMarkedCount, count);
}

void CCheckmarkGroupBlock::SetMinMarkedCount(int32_t count) {
    Verify(count >= 0 && count <= GetCount() && (GetMaxMarkedCount() == -1 || count <= GetMaxMarkedCount()));
    fields.Set(&CCheckmarkGroupFields::minMarkedCount, count);
}

void CCheckmarkGroupBlock::SerializeKind(VObj::CArchive& archive, EStoredTexts texts) {
    CBlockNotificationScope scope(GetIfLoading(archive));
    const int32_t version = archive.SerializeVersion(Version);
    SerializeCommon(archive);
    SerializeChildren(archive, texts);
    fields.Serialize(archive, version, [](const CCheckmarkGroupFields& loaded) {
        return loaded.minMarkedCount >= 0 &&
               (loaded.maxMarkedCount == -1 || loaded.maxMarkedCount >= loaded.minMarkedCount);
    });
    scope.Close();
}

}  // namespace Kavari
