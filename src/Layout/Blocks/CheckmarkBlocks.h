#pragma once

#include "Layout/BlockCollection.h"
#include "Layout/GraphicParams.h"

#include <Kavari/Layout/ICheckmarkBlock.h>
#include <Ocr/IAutoCheckmarkSerializableData.h>

namespace Kavari {

struct CTrainingDataFields {
    /// Never null, and never changed.
    VObj::CPtr<const Ocr::IAutoCheckmarkSerializableData> properties;

    static constexpr auto GetTable() { return std::tuple(TBlockField{&CTrainingDataFields::properties}); }
};

/// Stored as version 0 and the properties as an object.
class CAutoCheckmarkTrainingData final : public IAutoCheckmarkTrainingData {
public:
    explicit CAutoCheckmarkTrainingData(CBlockImpl* block);

    int32_t GetValue0() const override { return GetValue(6); }
    void SetValue0(int32_t value) override { SetValue(6, value); }
    int32_t GetValue1() const override { return GetValue(5); }
    void SetValue1(int32_t value) override { SetValue(5, value); }
    void Serialize(VObj::CArchive& archive) override;

    /// Forgets everything. It counts as a change in any case.
    void ResetProperties();
    const Ocr::IAutoCheckmarkSerializableData& GetProperties() const { return *fields->properties; }
    /// Takes a copy.
    void AssignProperties(const Ocr::IAutoCheckmarkSerializableData& properties);

private:
    TBlockFields<CTrainingDataFields> fields;

    int32_t GetValue(std::size_t place) const { return GetProperties().GetRecord().values[place]; }
    void SetValue(std::size_t place, int32_t value);
};

/// Of the states that can be recognised, in their order: a double each. What cannot be compared is no change.
struct CCheckmarkProbabilities {
    std::array<double, 3> values{};

    void Serialize(VObj::CArchive& archive) { archive.Serialize(values[0], values[1], values[2]); }
    friend bool operator==(const CCheckmarkProbabilities& a, const CCheckmarkProbabilities& b);
};

struct CCheckmarkFields {
    TCheckmarkState state = TCheckmarkState::NotRecognized;
    bool flagA = false;
    int32_t type = 2;
    bool flagB = false;
    int32_t value = -1;
    CCheckmarkProbabilities probabilities;

    static constexpr auto GetTable() {
        using F = CCheckmarkFields;
        return std::tuple(TBlockField{&F::state}, TBlockField{&F::flagA}, TBlockField{&F::type}, TBlockField{&F::flagB},
                          TBlockField{&F::value}, TBlockField{&F::probabilities});
    }
};

class CCheckmarkBlock final : public CBlockImpl, public ICheckmarkBlock {
    using F = CCheckmarkFields;

public:
    static constexpr int32_t Version = 1;

    explicit CCheckmarkBlock(const CGuidBasedIdentifier& blockId) : CBlockImpl(TBlockType::Checkmark, blockId) {}

    ICheckmarkBlock& AsCheckmarkBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;

    TCheckmarkState GetCheckmarkState() const override { return fields->state; }
    void SetCheckmarkState(TCheckmarkState state) override { fields.Set(&F::state, state); }
    double GetProbability(TCheckmarkState state) const override;
    void SetProbability(TCheckmarkState state, double probability) override;
    int32_t GetCheckmarkType() const override { return fields->type; }
    void SetCheckmarkType(int32_t type) override;
    CAutoCheckmarkTrainingData& GetTrainingData() override { return *trainingData; }
    void SetTrainingData(const IAutoCheckmarkTrainingData& data) override;
    bool GetCheckmarkFlagA() const override { return fields->flagA; }
    void SetCheckmarkFlagA(bool value) override { fields.Set(&F::flagA, value); }
    bool GetCheckmarkFlagB() const override { return fields->flagB; }
    void SetCheckmarkFlagB(bool value) override { fields.Set(&F::flagB, value); }
    int32_t GetCheckmarkValue() const override { return fields->value; }
    void SetCheckmarkValue(int32_t value) override { fields.Set(&F::value, value); }
    CGraphicParams& GetGraphicParams() override { return *graphicParams; }

private:
    const VObj::CPtr<CGraphicParams> graphicParams = VObj::Make<CGraphicParams>(this);
    TBlockFields<F> fields{this};
    const VObj::CPtr<CAutoCheckmarkTrainingData> trainingData = VObj::Make<CAutoCheckmarkTrainingData>(this);
};

/// As int32 each.
struct CCheckmarkGroupFields {
    int32_t minMarkedCount = 0;
    int32_t maxMarkedCount = -1;

    static constexpr auto GetTable() {
        using F = CCheckmarkGroupFields;
        return std::tuple(TBlockField{&F::minMarkedCount}, TBlockField{&F::maxMarkedCount});
    }
};

/// Version, common part, children, fields. The numbers of a stored group may exceed that of its children: they were
/// right when they were set.
class CCheckmarkGroupBlock final : public CBlockCollectionImpl, public ICheckmarkGroupBlock {
public:
    static constexpr int32_t Version = 0;

    explicit CCheckmarkGroupBlock(const CGuidBasedIdentifier& blockId)
        : CBlockCollectionImpl(TBlockType::CheckmarkGroup, blockId) {}

    ICheckmarkGroupBlock& AsCheckmarkGroupBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;

    int32_t GetMaxMarkedCount() const override { return fields->maxMarkedCount; }
    void SetMaxMarkedCount(int32_t count) override;
    int32_t GetMinMarkedCount() const override { return fields->minMarkedCount; }
    void SetMinMarkedCount(int32_t count) override;

private:
    TBlockFields<CCheckmarkGroupFields> fields{this};

    bool IsChildTypeAllowed(TBlockType childType) const override { return childType == TBlockType::Checkmark; }
};

}  // namespace Kavari
