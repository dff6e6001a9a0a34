/*
 * Keeps found objects in plain public fields behind the getters of the public interfaces. Two
 * templates carry what kinds have in common: a region, and for some also a raster description. The
 * concrete kinds add their own fields and pass them to one serializing helper, which serves
 * loading and storing alike, so the argument order in each `Serialize` is the stored order. The
 * list template owns the objects of one kind and can itself be stored, which lets a dotted
 * separator hold a list of its own dots.
 */
#pragma once

#include <Kavari/IPageObjects.h>

/// The kinds of objects that analysis finds on a page, each a record of plain fields for whoever makes it. What is
/// stored of each is its version, which is 0, and its fields in their order.
namespace Kavari {

/// "Kavari.RasterProperties"
class CRasterProperties final : public IRasterProperties {
public:
    // Stored one by one in index order, before the short values.
    std::array<int32_t, 4> values{};
    std::array<int16_t, 2> shortValues{};

    int32_t GetValueA() const override { return values[0]; }
    int32_t GetValueB() const override { return values[1]; }
    int32_t GetValueC() const override { return values[2]; }
    int32_t GetValueD() const override { return values[3]; }
    int16_t GetShortValueA() const override { return shortValues[0]; }
    int16_t GetShortValueB() const override { return shortValues[1]; }
    void Serialize(VObj::CArchive& archive) override;
};

/// An object that is a place on the page.
template <class Interface>
class TExtractedObject : public Interface {
public:
    VObj::CPtr<const Image::IRegion> region;

    VObj::CPtr<const Image::IRegion> GetRegion() const final { return region; }

protected:
    // The region goes first, then the fields of the kind as they are passed. The same call reads
    // and writes, so changing the order, number or type of the arguments breaks the reading of
    // streams already stored as version 0.
    template <class... Fields>
    void SerializeFields(VObj::CArchive& archive, Fields&... fields) {
        archive.SerializeVersion(0);
        archive.Serialize(region, fields...);
    }
};

/// An object with a shape of its own.
template <class Interface>
class TRasterObject : public TExtractedObject<Interface> {
public:
    // Null when the object came without raster data; `GetRaster` then gives null, so callers have
    // to test it.
    VObj::CPtr<const IRasterProperties> raster;

    const IRasterProperties* GetRaster() const final { return raster.Get(); }
};

/// The objects of one kind. Stored as version 0, their count as int32, and each as an object, which may be none.
template <class Interface>
class CExtractedObjectsArray final : public IArray<Interface> {
public:
    // A loaded list can hold null entries, so `GetAt` may return null for a valid index.
    VObj::CArray<VObj::CPtr<Interface>> objects;

    int32_t GetCount() const override { return static_cast<int32_t>(objects.size()); }
    Interface* GetAt(int32_t index) const override {
        // Checked before the cast below, which would turn a negative index into a huge unsigned
        // one.
        VObj::Verify(index >= 0 && index < GetCount());
        return objects[static_cast<std::size_t>(index)].Get();
    }
    void Add(VObj::CPtr<Interface> object) { objects.push_back(std::move(object)); }
    void DeleteAll() { objects.clear(); }
    void Serialize(VObj::CArchive& archive) override {
        archive.SerializeVersion(0);
        archive.Serialize(objects);
    }
};
template <class Interface>
using TExtractedObjectsPtr = VObj::CPtr<CExtractedObjectsArray<Interface>>;

/// "Kavari.Face"
class CFace final : public TExtractedObject<IFace> {
public:
    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive); }
};

/// "Kavari.InvertedZone"
class CInvertedZone final : public TExtractedObject<IInvertedZone> {
public:
    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive); }
};

/// "Kavari.BlackSeparator"
class CBlackSeparator final : public TRasterObject<IBlackSeparator> {
public:
    bool vertical = false;

    bool IsVertical() const override { return vertical; }
    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, raster, vertical); }
};

/// "Kavari.RasterComponent"
class CRasterComponent final : public TRasterObject<IRasterComponent> {
public:
    bool vertical = false;

    bool IsVertical() const override { return vertical; }
    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, raster, vertical); }
};

/// "Kavari.DottedSeparator"
class CDottedSeparator final : public TExtractedObject<IDottedSeparator> {
public:
    bool vertical = false;
    // The pointer is const: the list is made with the separator and stays the same one, so
    // `GetSegments` can dereference it without a test. Filling and loading change only its
    // contents.
    const TExtractedObjectsPtr<IRasterComponent> dots = VObj::Make<CExtractedObjectsArray<IRasterComponent>>();

    bool IsVertical() const override { return vertical; }
    const IArray<IRasterComponent>& GetSegments() const override { return *dots; }
    // The list itself is passed and not the pointer, so loading reads into the existing list.
    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, vertical, *dots); }
};

/// "Kavari.WhiteSeparator"
class CWhiteSeparator final : public TExtractedObject<IWhiteSeparator> {
public:
    bool vertical = false;
    bool secondary = false;

    bool IsVertical() const override { return vertical; }
    bool IsSecondary() const override { return secondary; }
    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, vertical, secondary); }
};

/// "Kavari.WordFragment"
class CWordFragment final : public TRasterObject<IWordFragment> {
public:
    bool vertical = false;
    VObj::CEnumSet<TWordFragmentAttribute> attributes;

    bool IsVertical() const override { return vertical; }
    const VObj::CEnumSet<TWordFragmentAttribute>& GetData() const override { return attributes; }
    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, raster, vertical, attributes); }
};

/// "Kavari.Checkmark"
class CCheckmark final : public TRasterObject<ICheckmark> {
public:
    // The translator sets 3 for round checkmarks and 1 for others; 2 remains where nothing sets
    // it.
    int32_t kind = 2;

    int32_t GetKind() const override { return kind; }
    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, raster, kind); }
};

/// "Kavari.Anchor"
class CAnchor final : public TRasterObject<IAnchor> {
public:
    int32_t kind = 0;
    int32_t value = 0;
    int32_t data = -1024;

    int32_t GetKind() const override { return kind; }
    int32_t GetValue() const override { return value; }
    const int32_t& GetData() const override { return data; }
    void Serialize(VObj::CArchive& archive) override { SerializeFields(archive, raster, kind, value, data); }
};

}  // namespace Kavari
