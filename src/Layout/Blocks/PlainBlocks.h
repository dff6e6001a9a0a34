/*
 * Declares the block kinds that need little beyond the shared base classes. Containers and
 * separator groups build on the collection base and only decide which children they take; the
 * others are single blocks. Separators and raster pictures keep their data in a plain struct whose
 * table describes the fields, and their setters go through TBlockFields, which knows the block and
 * so can report and record a change. The handwritten zone holds its text directly instead and
 * sends its own notification. SerializeKind ties each class to its stored form.
 */
#pragma once

#include "Layout/BlockCollection.h"
#include "Layout/Blocks/RecognizerTextHolder.h"

#include <Kavari/Layout/IPlainBlocks.h>

/// The kinds of blocks with little or nothing of their own. `Version` is that of the kind's part of the stored form.
namespace Kavari {

/// Version, common part, children.
class CContainerBlock final : public CBlockCollectionImpl, public IContainerBlock {
public:
    // The `Version` of each kind here also stands in `PartVersions` in Layout.cpp, so raising one
    // changes the head of every layout stored from then on.
    static constexpr int32_t Version = 3;

    explicit CContainerBlock(const CGuidBasedIdentifier& blockId)
        : CBlockCollectionImpl(TBlockType::Container, blockId) {}

    IContainerBlock& AsContainerBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;

private:
    // Every type but the handwritten zone may be a child, containers included, so containers can
    // nest. Handwritten zones have their place in CTextBlock, which takes nothing else.
    bool IsChildTypeAllowed(TBlockType childType) const override { return childType != TBlockType::HandwrittenZone; }
};

/// Version, common part, children.
class CSeparatorGroupBlock final : public CBlockCollectionImpl, public ISeparatorGroupBlock {
public:
    static constexpr int32_t Version = 0;

    explicit CSeparatorGroupBlock(const CGuidBasedIdentifier& blockId)
        : CBlockCollectionImpl(TBlockType::SeparatorGroup, blockId) {}

    ISeparatorGroupBlock& AsSeparatorGroupBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;

private:
    // Separators only, so a group can hold neither another group nor a container.
    bool IsChildTypeAllowed(TBlockType childType) const override { return childType == TBlockType::Separator; }
};

/// The numbers as int32, the points as two of them.
struct CSeparatorFields {
    int32_t attribute1 = 0;
    int32_t attribute2 = 0;
    VObj::CPoint startPoint;
    VObj::CPoint endPoint;
    // Unlike its neighbours it starts at -1, so a new separator differs here from one that was set
    // to 0.
    int32_t attribute3 = -1;

    static constexpr auto GetTable() {
        using F = CSeparatorFields;
        // The entries for SerializeKind and `fields.Set`. The number in the last one is the
        // version the field came with: a version 0 record has no attribute3, and ResetsValue keeps
        // the block from holding on to an earlier value when such a record is loaded.
        return std::tuple(TBlockField{&F::attribute1}, TBlockField{&F::attribute2}, TBlockField{&F::startPoint},
                          TBlockField{&F::endPoint},
                          TBlockField{&F::attribute3, TBlockChangeKind::Data, 1, EOlderRecord::ResetsValue});
    }
};

/// Version, common part, fields.
class CSeparatorBlock final : public CBlockImpl, public ISeparatorBlock {
public:
    static constexpr int32_t Version = 1;

    explicit CSeparatorBlock(const CGuidBasedIdentifier& blockId) : CBlockImpl(TBlockType::Separator, blockId) {}

    ISeparatorBlock& AsSeparatorBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;

    VObj::CPoint GetStartPoint() const override { return fields->startPoint; }
    void SetStartPoint(VObj::CPoint point) override { fields.Set(&CSeparatorFields::startPoint, point); }
    VObj::CPoint GetEndPoint() const override { return fields->endPoint; }
    void SetEndPoint(VObj::CPoint point) override { fields.Set(&CSeparatorFields::endPoint, point); }
    int32_t GetSeparatorAttribute1() const override { return fields->attribute1; }
    void SetSeparatorAttribute1(int32_t value) override { fields.Set(&CSeparatorFields::attribute1, value); }
    int32_t GetSeparatorAttribute2() const override { return fields->attribute2; }
    void SetSeparatorAttribute2(int32_t value) override {
        // Checked ahead of Set, so a refused value such as -1 never reaches the field or the
        // listeners. Zero is the lowest value allowed.
        VObj::Verify(value >= 0);
        fields.Set(&CSeparatorFields::attribute2, value);
    }
    int32_t GetSeparatorAttribute3() const override { return fields->attribute3; }
    void SetSeparatorAttribute3(int32_t value) override { fields.Set(&CSeparatorFields::attribute3, value); }

private:
    // The block passes itself in because changes are reported and recorded through it; without a
    // block they would go unheard.
    TBlockFields<CSeparatorFields> fields{this};
};

/// All as int32.
struct CRasterPictureFields {
    int32_t attribute1 = 2;
    int32_t attribute2 = 0;
    int32_t attribute3 = 0;

    static constexpr auto GetTable() {
        using F = CRasterPictureFields;
        // attribute3 came with version 1. No field is marked with 2, so records of versions 1 and
        // 2 are read with the same three numbers, and a version 0 record with the first two.
        return std::tuple(TBlockField{&F::attribute1}, TBlockField{&F::attribute2},
                          TBlockField{&F::attribute3, TBlockChangeKind::Data, 1});
    }
};

/// Version, common part, fields.
class CRasterPictureBlock final : public CBlockImpl, public IRasterPictureBlock {
public:
    static constexpr int32_t Version = 2;

    explicit CRasterPictureBlock(const CGuidBasedIdentifier& blockId)
        : CBlockImpl(TBlockType::RasterPicture, blockId) {}

    IRasterPictureBlock& AsRasterPictureBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;

    int32_t GetPictureAttribute1() const override { return fields->attribute1; }
    void SetPictureAttribute1(int32_t value) override { fields.Set(&CRasterPictureFields::attribute1, value); }
    int32_t GetPictureAttribute2() const override { return fields->attribute2; }
    void SetPictureAttribute2(int32_t value) override { fields.Set(&CRasterPictureFields::attribute2, value); }
    int32_t GetPictureAttribute3() const override { return fields->attribute3; }
    void SetPictureAttribute3(int32_t value) override { fields.Set(&CRasterPictureFields::attribute3, value); }

private:
    TBlockFields<CRasterPictureFields> fields{this};
};

/// Version, common part, the recognised text as an object. Version 0 has recognition options in front of the text.
class CHandwrittenZoneBlock final : public CBlockImpl, public IHandwrittenZoneBlock {
public:
    // Version 0 can still be read: SerializeKind steps over the options that such a record has in
    // front of the text.
    static constexpr int32_t Version = 1;

    explicit CHandwrittenZoneBlock(const CGuidBasedIdentifier& blockId)
        : CBlockImpl(TBlockType::HandwrittenZone, blockId) {}

    IHandwrittenZoneBlock& AsHandwrittenZoneBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;

    // The object is made on the first call and kept. The holder lets go of it as soon as another
    // text is set or loaded, so a caller should ask again rather than keep the bare pointer.
    Ocr::IRecognizerText* GetRecognizerText() override { return text.Get(); }
    /// Null removes the text. Listeners hear of it, but it is not recorded for undo: the text comes and goes with that
    /// of the block around.
    void SetRecognizerText(const Ocr::IRecognizerText* newText);
    // Edits to the live object do not show here until it is handed back through SetRecognizerText.
    const CBufferedObject& GetRecognizerTextBuffer() const { return text.GetStored(); }

private:
    // Not part of a TBlockFields as in the other kinds, which is why a change is announced by
    // Replace and leaves no undo event.
    CRecognizerTextHolder text;

    // Notifies without comparing, so callers must first make sure that the text differs. Both
    // loading and SetRecognizerText end up here.
    void Replace(const CRecognizerTextHolder& newText);
};

/// Version, common part.
class CVectorPictureBlock final : public CBlockImpl, public IVectorPictureBlock {
public:
    static constexpr int32_t Version = 0;

    explicit CVectorPictureBlock(const CGuidBasedIdentifier& blockId)
        : CBlockImpl(TBlockType::VectorPicture, blockId) {}

    IVectorPictureBlock& AsVectorPictureBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;
};

/// Version, common part.
class CAutoAnalysisBlock final : public CBlockImpl, public IAutoAnalysisBlock {
public:
    static constexpr int32_t Version = 0;

    explicit CAutoAnalysisBlock(const CGuidBasedIdentifier& blockId) : CBlockImpl(TBlockType::AutoAnalysis, blockId) {}

    IAutoAnalysisBlock& AsAutoAnalysisBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;
};

/// Version, common part.
class CCustomBlock final : public CBlockImpl {
public:
    static constexpr int32_t Version = 0;

    explicit CCustomBlock(const CGuidBasedIdentifier& blockId) : CBlockImpl(TBlockType::Custom, blockId) {}

    // There is no interface of its own for this kind, so the plain block is handed out.
    IBlock& AsCustomBlock() override { return *this; }
    void SerializeKind(VObj::CArchive& archive, EStoredTexts texts) override;
};

}  // namespace Kavari
