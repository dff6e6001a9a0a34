#pragma once

#include <Kavari/OptionEnums.h>

#include <VObj/Base/EnumSet.h>
#include <VObj/Base/Object.h>

#include <array>

/// Layouts as the older products of the family stored them. They are read, never written. A loader may be used from any
/// thread.
///
/// Within such records stand objects of classes that only those products had. A host that has such a class registers it
/// under its old name; without it the record is refused, with an error that names the class.
namespace Kavari {

class ICheckmarkBlock;
class ILayout;

/// "Kavari.PalomirLayoutLoader": for the desktop product.
class IPalomirLayoutLoader : public virtual VObj::IObject {
public:
    // What loaded layouts and blocks get for an old flag, which is given by its bit. Flags that nobody maps are
    // dropped, and so are those of records from before the flag. All of this holds for the layouts that are loaded from
    // then on, whoever loads them.

    void MapOldLayoutFlag2(uint32_t ownFlags) { MapOldLayoutFlag(2, ownFlags); }
    void MapOldLayoutFlag3(uint32_t ownFlags) { MapOldLayoutFlag(3, ownFlags); }
    void MapOldLayoutFlag4(uint32_t ownFlags) { MapOldLayoutFlag(4, ownFlags); }
    void MapOldLayoutFlag5(uint32_t ownFlags) { MapOldLayoutFlag(5, ownFlags); }
    void MapOldLayoutFlag6(uint32_t ownFlags) { MapOldLayoutFlag(6, ownFlags); }
    void MapOldLayoutFlag7(uint32_t ownFlags) { MapOldLayoutFlag(7, ownFlags); }
    void MapOldLayoutFlag8(uint32_t ownFlags) { MapOldLayoutFlag(8, ownFlags); }
    void MapOldLayoutFlag9(uint32_t ownFlags) { MapOldLayoutFlag(9, ownFlags); }
    void MapOldBlockFlag5(uint32_t ownFlags) { MapOldBlockFlag(5, ownFlags); }
    void MapOldBlockFlag6(uint32_t ownFlags) { MapOldBlockFlag(6, ownFlags); }
    void MapOldBlockFlag7(uint32_t ownFlags) { MapOldBlockFlag(7, ownFlags); }
    void MapOldBlockFlag8(uint32_t ownFlags) { MapOldBlockFlag(8, ownFlags); }

    /// Under which names blocks keep the templates that they were made from, as text. Without a name a template is
    /// dropped.
    virtual void SetContainerTemplatePropertyName(VObj::CUnicodeStringView name) = 0;
    virtual void SetBlockTemplatePropertyName(VObj::CUnicodeStringView name) = 0;
    /// What a text of any type becomes. At first all types that there are.
    virtual void SetDefaultTextTypes(const VObj::CEnumSet<TTextType>& types) = 0;

    /// Reads the layout at the archive's position. Null, and the position as it was, when there is none of this
    /// product. Records up to version 10 begin with an object of the caller's, which reads itself; later ones don't
    /// need it.
    virtual VObj::CPtr<ILayout> Load(VObj::CArchive& archive, VObj::IObject* page) = 0;

protected:
    virtual void MapOldLayoutFlag(int32_t bit, uint32_t ownFlags) = 0;
    virtual void MapOldBlockFlag(int32_t bit, uint32_t ownFlags) = 0;
};

/// "Kavari.PalomirEngineLayoutLoader": for the SDK product.
class IPalomirEngineLayoutLoader : public virtual VObj::IObject {
public:
    /// The same for its layouts, in the midst of which stand five objects of the caller's.
    virtual VObj::CPtr<ILayout> Load(VObj::CArchive& archive, const std::array<VObj::IObject*, 5>& objects) = 0;
    /// Reads what the detection of checkmarks had learnt into the block.
    virtual void LoadCheckmarkTrainingData(VObj::CArchive& archive, ICheckmarkBlock& block) = 0;
};

}  // namespace Kavari
