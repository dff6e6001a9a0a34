/*
 * Builds edits that alter the content of a page's picture: removing specks, painting regions,
 * splitting off colours and taking away forms. The functions work on no picture themselves; they
 * return a `make` callback for the editor to run and a `record` callback that then writes the
 * history. Erase and ModifyRegions share Modify, which raises the picture to enough colours,
 * paints it and carries black-and-white changes over. A null from `make` means failure, while the
 * document that came in means nothing to do.
 */
#include "Document/Edits/AreaEdits.h"

#include "Document/Edits/ImageTools.h"
#include "Foundation/Image/RLEImageData.h"
#include "Foundation/Tools/PairTable.h"
#include "Layout/Regions.h"

#include <Image/ColorParams.h>

namespace Kavari::ImageEdits {

using Image::EColorType;
using VObj::Verify;
using CHistory = CBatchPageImageModifications;
using CImagePtr = VObj::CPtr<Image::IImage>;
using Kind = TImageModificationKind;

namespace {

// Looked up by RemoveColorObjects to turn the operation's filter into the engine's. A filter added
// to the operation needs a row here as well.
constexpr auto FilteredColorPairs = PairTable<TColorObjectsFilter, Image::EFilteredColor>({
    {TColorObjectsFilter::Red, Image::EFilteredColor::Red},
    {TColorObjectsFilter::Green, Image::EFilteredColor::Green},
    {TColorObjectsFilter::Blue, Image::EFilteredColor::Blue},
    {TColorObjectsFilter::Yellow, Image::EFilteredColor::Yellow},
});

constexpr auto ColorFiltrationPairs = PairTable<TColorObjectsMode, Image::EColorFiltration>({
    {TColorObjectsMode::Full, Image::EColorFiltration::Full},
    {TColorObjectsMode::Background, Image::EColorFiltration::Background},
    {TColorObjectsMode::Stamp, Image::EColorFiltration::Stamp},
});

/// At least grey, so that the picture can show what is painted on it.
EColorType GetRequiredColorType(const Image::CImageModification& changes) {
    const auto isGray = [](const Image::CRegionFill& fill) { return fill.color.IsGray(); };
    // An empty list counts as grey, since all_of is true for it. A grey ground with one red entry
    // in `inkFills` gives Color, without that entry Gray. The black-and-white fills aren't asked,
    // as Modify applies them in a separate step through ChangeInk.
    return changes.ground.IsGray() && std::ranges::all_of(changes.fills, isGray) &&
                   std::ranges::all_of(changes.inkFills, isGray) && std::ranges::all_of(changes.groundFills, isGray)
               ? EColorType::Gray
               : EColorType::Color;
}

/// Black where two black-and-white images differ.
CImagePtr BuildDifferenceImage(const Image::IImage& a, const Image::IImage& b) {
    const auto services = GetImageServices();
    // Exclusive or keeps the pixels that are black in just one of the images: black and white
    // gives black, black and black gives white. Both images must have the same size; the
    // resolution comes from the first.
    const auto runs = MakeExclusiveOrOfSameSize(services->ToRuns(a).Get(), services->ToRuns(b).Get());
    return services->FromRuns(*runs, a.GetInfo()->GetHorizontalResolution());
}

/// What becomes of the black-and-white image shows on the others as a change from dark to light or back.
CImagePtr ChangeInk(const CImagePtr& image, const CImagePtr& ink, const VObj::CArray<Image::CRegionFill>& fills) {
    // Paints the fills on the ink alone, then compares the ink before and after. A pixel that was
    // black already and gets a black fill is the same in both, so it isn't part of the difference
    // that is transferred.
    const auto changes = MakeParams<Image::IImageModification>(u"Image.ImageModification", Image::CImageModification{});
    changes->values.blackAndWhiteFills = fills;
    const CImagePtr changed = GetImageServices()->Modify(ink, nullptr, *changes).image;
    return GetTransformationServices()->Transfer(image, *BuildDifferenceImage(*ink, *changed));
}

// Paints in the richer of two colour types, the document's own and the one that the new colours
// need: a black-and-white page with a red fill is painted in Color. This relies on EColorType
// rising with the number of colours.
CImageDocumentPtr Modify(const CImageDocumentPtr& document, const Image::IImageModification& modification) {
    const Image::CImageModification& changes = modification.values;
    // The test for black-and-white fills also guards ChangeInk, which dereferences the ink. Keep
    // it in step with the condition further down.
    const bool needsInk =
        !changes.inkFills.empty() || !changes.groundFills.empty() || !changes.blackAndWhiteFills.empty();
    const CImagePtr ink = needsInk ? document->GetImage(EColorType::BlackAndWhite) : nullptr;
    const EColorType type = std::max(document->GetColorType(), GetRequiredColorType(changes));
    Image::CChangedImage changed = GetImageServices()->Modify(document->GetImage(type), ink, modification);
    // Uses the ink from before the modification, on a picture that already has the other fills.
    if (!changes.blackAndWhiteFills.empty()) {
        changed.image = ChangeInk(changed.image, ink, changes.blackAndWhiteFills);
    }
    // Comes last, because the steps above work on a picture raised to at least grey, which may be
    // more than the result needs.
    changed.image = ReduceColority(changed.image);
    return ReplaceImage(document, changed);
}

}  // namespace

CImageEdit Despeckle(const CDespeckleImageOperationData& params) {
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    const CImagePtr clean = GetTransformationServices()->RemoveGarbage(
                        document->GetImage(), *document->GetImage(EColorType::BlackAndWhite),
                        {params.garbageSize, params.region});
                    // Null from RemoveGarbage counts as nothing to do. Giving back the same
                    // pointer makes the editor record an inactive step without the warning that a
                    // null from here would cause.
                    return clean ? ReplaceImage(document, clean) : document;
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    history.Add(CDespeckleParameters{params.region.Get(), params.garbageSize}, edited.isChanged);
                },
            .neededColors = EColorType::Color};
}

CImageEdit Erase(const CEraseImageOperationData& params) {
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    const auto region = CreateRegion(params.rect);
                    // Clips to the page: on one 1000 pixels wide, a rectangle from 900 to 1100
                    // keeps 900 to 1000. One wholly outside becomes empty, and the document goes
                    // back unchanged. The history still gets the rectangle as it was given.
                    region->Intersect(*document->GetWholeRegion());
                    const auto colors = GetImageServices()->GetRegionColors(*document, {region});
                    if (region->IsEmpty() || colors.empty()) {
                        return document;
                    }
                    const auto changes =
                        MakeParams<Image::IImageModification>(u"Image.ImageModification", Image::CImageModification{});
                    // Just one region was asked about, so the first colour is the one that belongs
                    // to it.
                    changes->values.fills.push_back({region, colors.front()});
                    return Modify(document, *changes);
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    history.Add(CEraseParameters{params.rect}, edited.isChanged);
                }};
}

CImageEdit ModifyRegions(const CModifyRegionsImageOperationData& params) {
    return {.make = [&params](const CImageDocumentPtr& document) { return Modify(document, *params.modification); },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    history.Add(CModifyRegionsParameters{params.modification.Get()}, edited.isChanged);
                }};
}

// Holds the region by reference and the colour by value, so the region has to exist until the edit
// has run. An empty region gives back the same document, which is recorded as inactive.
CImageEdit PaintRegion(const Image::IRegion& region, CBlockColor color) {
    return {
        .make =
            [&region, color](const CImageDocumentPtr& document) {
                return region.IsEmpty() ? document : GetDocumentEditor()->Paint(document, {{{region.Copy(), color}}});
            },
        .record =
            [&region, color](CHistory& history, const CEditedImage& edited) {
                history.Add(CPaintParameters{&region, {color.value}}, edited.isChanged);
            }};
}

// Gives no place for the marks, so the layer that is split off is dropped.
CImageEdit RemoveColorMarks(const CRemoveColorMarksImageOperationData& params) {
    return SplitColorLayers(params, nullptr);
}

CImageEdit SplitColorLayers(const CRemoveColorMarksImageOperationData& params, CImagePtr* marks) {
    const auto isHue = [](int32_t hue) { return hue >= 0 && hue <= 255; };
    // Checked when the edit is built, before a picture is touched: 0 and 255 pass, -1 and 256
    // fail. With colour names in use the hues are ignored throughout, so they aren't checked.
    Verify(params.useColorNames || std::ranges::all_of(params.colorHues, isHue));
    return {.make =
                [&params, marks](const CImageDocumentPtr& document) {
                    Image::CColorityLayersSplittingParams marked;
                    if (params.useColorNames) {
                        marked.colors = params.colorNames;
                    } else {
                        marked.hues = params.colorHues;
                    }
                    // Off when there is neither a name nor a hue to look for. The engine is called
                    // all the same, but then `first` is taken from its result instead of `second`.
                    marked.isEnabled = !marked.colors.IsEmpty() || !marked.hues.empty();
                    // For NoColor the field keeps its default, so the marker isn't passed on as if
                    // it were a colour.
                    if (params.backgroundColor != NoColor) {
                        marked.background = params.backgroundColor;
                    }
                    const auto given = MakeParams<Image::IColorityLayersSplittingParams>(
                        u"Image.ColorityLayersSplittingParams", std::move(marked));
                    const auto layers = GetTransformationServices()->SplitColorLayers(document->GetImage(), *given);
                    // Written when the edit runs, so the pointer must be valid until then. It
                    // stays untouched if the editor refuses the picture for having too few
                    // colours, and is set even if the rest turns out null.
                    if (marks != nullptr) {
                        *marks = layers.layer;
                    }
                    const CImagePtr& rest = given->values.isEnabled ? layers.second : layers.first;
                    return rest ? ReplaceImage(document, ReduceColority(rest)) : nullptr;
                },
            .record =
                [&params](CHistory& history, const CEditedImage& edited) {
                    CColorMarksParameters removed;
                    removed.backgroundColor = {params.backgroundColor.value};
                    // Makes the same choice as `make`, so the history doesn't list names or hues
                    // that had no part in the edit.
                    if (params.useColorNames) {
                        removed.colorNames = params.colorNames;
                    } else {
                        removed.hues = params.colorHues;
                    }
                    history.Add(std::move(removed), edited.isChanged);
                },
            .neededColors = EColorType::Color};
}

CImageEdit RemoveColorObjects(const CRemoveColorObjectsImageOperationData& params) {
    return {
        .make =
            [&params](const CImageDocumentPtr& document) {
                // Without a region the whole page is filtered. The history gets the region as it
                // was given, so a null there stands for the whole page.
                const auto given = MakeParams<Image::IColorFiltrationParams>(
                    u"Image.ColorFiltrationParams",
                    Image::CColorFiltrationParams{params.region ? params.region : document->GetWholeRegion(),
                                                  FilteredColorPairs.ToPeer(params.filter),
                                                  ColorFiltrationPairs.ToPeer(params.mode)});
                return ReplaceImage(
                    document, TransformImage(document->GetImage(), u"Image.ColorFiltrationTransformer", given.Get()));
            },
        .record =
            [&params](CHistory& history, const CEditedImage& edited) {
                history.Add(CColorObjectsParameters{params.region.Get(), params.filter, params.mode}, edited.isChanged);
            },
        .neededColors = EColorType::Color};
}

CImageEdit FilterFixedForms(const CTemplateFilterFixedFormsOperationData& params) {
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    const auto entries =
                        VObj::CreateObject<ImageDocument::IFixedFormsTemplateFilter>(
                            u"ImageDocument.FixedFormsTemplateFilter")
                            ->Filter(*document, params.firstRegions, *params.templateDocument, params.secondRegions);
                    return entries ? entries : document;  // another form, or an empty page
                },
            .record = Moved(Kind::TemplateFilterFixedForms)};
}

CImageEdit FilterVariableForms(const CVariableFilterFixedFormsOperationData& params) {
    return {.make =
                [&params](const CImageDocumentPtr& document) {
                    // A null result is passed on and makes the editor warn, whereas
                    // FilterFixedForms turns it into an unchanged page.
                    return VObj::CreateObject<ImageDocument::IFixedFormsVariableFilter>(
                               u"ImageDocument.FixedFormsVariableFilter")
                        ->Filter(*document, params.rects, params.formTemplate.Get());
                },
            .record = Moved(Kind::VariableFilterFixedForms)};
}

}  // namespace Kavari::ImageEdits
