/// The layout of a page:
///
///     version                 small value, up to 12
///     0x47F78A43
///     the rest                as follows
///     0xB80875BC
///
/// Versions 0 to 3, 9 and 10; there is no reader for those between:
///
///     an object               of the caller's
///     flags                   uint32
///     12 bytes
///     colour of the root      uint32, since version 1
///     root                    a group, see PLBlockReader.cpp
///     "BlackSeparators"       an object
///     rectangle of the root   4 int32, since version 2
///     two grey levels         small values, since version 3; -1 is white for the first and black for the second
///     an object               since version 9
///     a bool                  version 10
///
/// Versions 11 and 12:
///
///     flags                   uint32
///     12 bytes                version 11
///     root
///     two colours             uint32 each
///     a bool

#include "Layout/OldVersions/PLLayoutLoader.h"

#include "Layout/BlockFactory.h"
#include "Layout/Layout.h"
#include "Layout/OldVersions/OldObjects.h"
#include "Layout/Regions.h"
#include "Library/KavariLibrary.h"

#include <OldTextLayout/IOldBlackSeparators.h>

#include <numeric>

namespace Kavari::OldVersions::PL {

namespace {

constexpr uint32_t StartMarker = 0x47F78A43;
constexpr uint32_t EndMarker = ~StartMarker;
constexpr VObj::CUnicodeStringView BlackSeparatorsClass = u"BlackSeparators";

class CLayoutReader {
public:
    CLayoutReader(VObj::CArchive& loadedArchive, const CLoadingOptions& loadingOptions)
        : archive(loadedArchive), options(loadingOptions), layout(VObj::Make<CLayout>()) {}

    VObj::CPtr<ILayout> Read(int32_t version, VObj::IObject* page) {
        if (version >= 11) {
            ReadLaterBody(version);
        } else {
            VObj::Verify(page != nullptr);
            ReadEarlierBody(version, *page);
        }
        archive.Check(archive.Load<uint32_t>() == EndMarker);
        return layout;
    }

private:
    VObj::CArchive& archive;
    const CLoadingOptions& options;
    const VObj::CPtr<CLayout> layout;

    void ReadLaterBody(int32_t version) {
        constexpr uint32_t flagsOfVersion12 = 0x3FC;
        SetFlags(archive.Load<uint32_t>() & (version == 11 ? ~flagsOfVersion12 : ~0u));
        SkipBytes(archive, version == 11 ? 12 : 0);
        ReadRoot();
        const auto first = archive.Load<CBlockColor>();
        layout->SetColors(first, archive.Load<CBlockColor>());
        archive.Load<bool>();
    }

    void ReadEarlierBody(int32_t version, VObj::IObject& page) {
        archive.Serialize(page);
        SetFlags(archive.Load<uint32_t>());
        SkipBytes(archive, 12);
        CContainerBlock& root = layout->GetRootContainer();
        root.SetColor(version >= 1 ? archive.Load<CBlockColor>() : CBlockColor{~0u});
        ReadRoot();
        const bool areSeparatorsKnown = VObj::IsRegisteredClassName(BlackSeparatorsClass);
        if (areSeparatorsKnown) {
            ReadBlackSeparators(root);
        } else {
            PassToEnd();
        }
        FitRoot(root, areSeparatorsKnown && version >= 2 ? archive.Load<VObj::CRect>() : VObj::CRect());
        layout->SetColors(BlackColor, BlackColor);
        if (!areSeparatorsKnown) {
            return;
        }
        if (version >= 3) {
            const CBlockColor first = ReadGray(WhiteColor);
            layout->SetColors(first, ReadGray(BlackColor));
        }
        if (version >= 9) {
            SkipObject(archive);
        }
        if (version == 10) {
            archive.Load<bool>();
        }
    }

    void SetFlags(uint32_t oldFlags) {
        layout->SetFlags(CFlagTranslationTable{options.layoutFlags}.Translate(oldFlags));
    }

    void ReadRoot() { CBlockReader(archive, options).ReadGroup(layout->GetRootContainer()); }

    /// The blocks are worth more than the lines between them: without these, and what comes behind them, the layout can
    /// still be used. The marker tells where it ends.
    void PassToEnd() {
        VObj::WarnAndContinue([&] { RaiseUnreadable(archive, BlackSeparatorsClass); });
        uint32_t last = 0;
        for (int64_t left = archive.Remaining(); last != EndMarker; --left) {
            if (left == 0) {
                RaiseUnreadable(archive, BlackSeparatorsClass);
            }
            last = last >> 8 | uint32_t{archive.Load<uint8_t>()} << 24;
        }
        SkipBytes(archive, -int64_t{sizeof(EndMarker)});
    }

    void ReadBlackSeparators(CContainerBlock& root) {
        const auto separators =
            VObj::As<OldTextLayout::IOldBlackSeparators>(ReadObjectOf(archive, BlackSeparatorsClass));
        VObj::Verify(static_cast<bool>(separators));
        for (int32_t i = 0; i < separators->GetCount(); ++i) {
            root.Attach(MakeSeparator(*separators->GetAt(i)), root.GetCount());
        }
    }

    VObj::CPtr<CBlockImpl> MakeSeparator(const OldTextLayout::IOldBlackSeparator& old) const {
        archive.Check(old.GetKind() >= 0 && old.GetKind() <= 1 && old.GetDirection() >= 0 && old.GetDirection() <= 1 &&
                      old.GetThickness() >= 0);
        const VObj::CPtr<CBlockImpl> block = CreateBlockImpl(TBlockType::Separator, CGuidBasedIdentifier::Create());
        block->SetLayer(TBlockLayer::Background);
        const VObj::CRect rect = old.GetRect();
        block->SetRegion({rect});
        ISeparatorBlock& separator = block->AsSeparatorBlock();
        separator.SetSeparatorAttribute1(old.GetKind() + 1);
        separator.SetSeparatorAttribute2(old.GetThickness());
        const VObj::CPoint middle{std::midpoint(rect.left, rect.right), std::midpoint(rect.top, rect.bottom)};
        const bool isVertical = old.GetDirection() == 0;
        separator.SetStartPoint(isVertical ? VObj::CPoint{middle.x, rect.bottom} : VObj::CPoint{rect.left, middle.y});
        separator.SetEndPoint(isVertical ? VObj::CPoint{middle.x, rect.top} : VObj::CPoint{rect.right, middle.y});
        return block;
    }

    /// The root becomes a rectangle around its children and the given one, which may be empty.
    static void FitRoot(CContainerBlock& root, const VObj::CRect& rect) {
        const auto region = CreateRegion();
        region->SetRects({root.GetChildrenBoundingRect(), rect});
        region->SetRect(region->GetBoundingRect());
        root.ChangeRegion(region);
    }

    CBlockColor ReadGray(CBlockColor none) {
        const int32_t level = archive.ReadSmallValue();
        archive.Check(level >= -1 && level <= 255);
        return level == -1 ? none : CBlockColor::FromGray(static_cast<uint8_t>(level));
    }
};

}  // namespace

VObj::CPtr<ILayout> CLayoutLoader::Load(VObj::CArchive& archive, VObj::IObject* page) {
    VObj::Verify(archive.IsLoading());
    const int64_t start = archive.Position();
    const int32_t version = archive.ReadSmallValue();
    if (version < 0 || version > 12 || archive.Load<uint32_t>() != StartMarker) {
        archive.Seek(start);
        return nullptr;
    }
    if (version >= 4 && version <= 8) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE_VERSION, archive.Name());
    }
    EnsureKavariLibrary();
    CLoadingOptions currentOptions;
    Change([&] { currentOptions = options; });
    return CLayoutReader(archive, currentOptions).Read(version, page);
}

}  // namespace Kavari::OldVersions::PL
