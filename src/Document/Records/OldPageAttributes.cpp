/*
 * Converts a page's attributes from the old record layout into the current one, overwriting most
 * of what it touches but appending errors and warnings. The old picture history is replayed entry
 * by entry into an empty one, in its original order. Each entry picks its parameters by index from
 * the old list for its kind, is checked, and is then added through the history's own methods,
 * which number the parameters afresh. An entry that raises is skipped on its own, and the rest of
 * the record is still filled.
 */
#include "Document/Records/OldPageAttributes.h"

namespace Kavari {

using VObj::Verify;

namespace {

using Kind = TImageModificationKind;

// Each call allocates its own user object, so events of the same user are equal in content but do
// not share one.
CBatchEvent MakeEvent(const COldPageEvent& old) {
    return {std::make_shared<const CBatchUser>(CBatchUser{old.userName, old.workstationName, old.sessionId}), old.time};
}

/// An index outside the list raises, as does a kind that there never was.
void AddOldModification(CBatchPageImageModifications& history, const COldImageModifications& old,
                        const COldImageModifications::CEntry& entry) {
    // Returns a reference into the old record, so the bindings below copy nothing and hold only
    // while `old` lives. The signed comparison makes an index of -1 raise instead of wrapping
    // round to a huge one.
    const auto parameters = [&entry](const auto& list) -> const auto& {
        Verify(entry.index >= 0 && entry.index < std::ssize(list));
        return list[static_cast<std::size_t>(entry.index)];
    };
    const auto kind = static_cast<Kind>(entry.kind);
    const bool isActive = entry.isActive;
    switch (kind) {
        case Kind::CorrectOrientation: {
            const auto& [rotation, isCorrection] = parameters(old.orientations);
            // Indexed by the old rotation number: 1 gives 90, 2 gives -90 and 3 gives 180. The
            // check has to come before the lookup, and it refuses -1 as well.
            constexpr int degrees[] = {0, 90, -90, 180};
            Verify(rotation >= 0 && rotation < std::ssize(degrees));
            if (isCorrection) {
                history.AddCorrectOrientation(rotation, isActive);
            } else {
                // Recorded as active whatever the old entry's flag says, and in degrees, whereas a
                // correction keeps the rotation number.
                history.Add(CRotateParameters{degrees[rotation]}, true);
            }
            break;
        }
        case Kind::Deskew: {
            const auto& [angle, modes] = parameters(old.deskews);
            history.Add(CDeskewParameters{angle, VObj::CEnumSet<TSkewSearchMode>::FromWords({modes})}, isActive);
            break;
        }
        case Kind::RemoveMotionBlur:
            history.Add(CMotionBlurParameters(), isActive);
            break;
        case Kind::ReduceISONoise:
            history.Add(CISONoiseParameters(), isActive);
            break;
        case Kind::CorrectPerspective:
            // The old flag decides here whether the layout survives, not whether the change
            // counts: an old entry with the flag set becomes active with `keepsLayout` false, one
            // without it becomes active with `keepsLayout` true.
            history.Add(CPerspectiveParameters{parameters(old.perspectives)}, true, !isActive);
            break;
        case Kind::CorrectResolution:
            // `keepsLayout` is given outright, so the parameters are not asked for it as they are
            // in the two-argument form.
            history.Add(CResolutionParameters{parameters(old.resolutions), TModificationCause::Auto}, isActive, true);
            break;
        case Kind::Crop: {
            const auto& [corners, isManual] = parameters(old.crops);
            history.Add(CCropParameters{corners, isManual}, isActive);
            break;
        }
        case Kind::Split: {
            const auto& [rect, type] = parameters(old.splits);
            // Checked while still a number, before the cast could produce a value outside the
            // enumeration.
            Verify(type >= 0 && type < VObj::EnumInfo<TSplitKind>::Count);
            history.Add(CSplitParameters{rect, static_cast<TSplitKind>(type)}, isActive);
            break;
        }
        case Kind::CorrectBrightnessContrast: {
            const auto& [brightness, contrast] = parameters(old.brightnessContrasts);
            history.Add(CBrightnessContrastParameters{brightness, contrast}, isActive);
            break;
        }
        case Kind::AdjustLevels: {
            const auto& levels = parameters(old.levels);
            history.Add(CLevelsParameters{levels.inputBlack, levels.inputWhite, levels.medium, levels.outputBlack,
                                          levels.outputWhite},
                        isActive);
            break;
        }
        // Of these nobody noted how they were done.
        case Kind::RemoveColorMarks:
            history.Add(CColorMarksParameters(), isActive);
            break;
        case Kind::Despeckle:
            history.Add(CDespeckleParameters(), isActive);
            break;
        case Kind::OverrideImageSize:
            history.Add(CImageSizeParameters(), isActive);
            break;
        case Kind::PaintRegion:
            history.Add(CPaintParameters(), isActive);
            break;
        case Kind::RemoveNoise:
            history.Add(CNoiseParameters(), isActive);
            break;
        case Kind::BinarizeWithDithering:
            history.Add(CDitheringParameters(), isActive);
            break;
        case Kind::EqualizeBrightness:
            history.Add(CEqualizeParameters(), isActive);
            break;
        case Kind::SmoothImage:
            history.Add(CSmoothParameters(), isActive);
            break;
        case Kind::RemoveColorObjects:
            // Filter and mode are constants, not read from the old entry, so they say nothing
            // about how the image was really changed.
            history.Add(CColorObjectsParameters{{}, TColorObjectsFilter::Blue, TColorObjectsMode::Background},
                        isActive);
            break;
        case Kind::ModifyRegions:
            history.Add(CModifyRegionsParameters(), isActive);
            break;
        case Kind::Erase:
            history.Add(CEraseParameters(), isActive);
            break;
        default:
            // Only kinds without a case of their own get here. They are stored without parameters
            // and as keeping the layout; a kind above this bound raises.
            Verify(kind <= Kind::VariableFilterFixedForms);
            history.Add(kind, isActive, true);
    }
}

}  // namespace

void TakeOldAttributes(CBatchPageAttributes& record, const COldPageAttributes& old) {
    constexpr int32_t resolutionCorrected = 8;
    record.errors.insert(record.errors.end(), old.errors.begin(), old.errors.end());
    for (const auto& [type, text] : old.warnings) {
        // Text wins over type, and the type is not carried over. Type 3 with text keeps the text,
        // type 8 without text becomes a warning built without arguments, and type 3 without text
        // is dropped.
        if (!text.empty()) {
            record.warnings.push_back(VObj::Make<CBatchPageWarning>(text));
        } else if (type == resolutionCorrected) {
            record.warnings.push_back(VObj::Make<CBatchPageWarning>());
        }
    }
    record.createEvent = {.creationKind = old.creationKind,
                          .sourceFilePath = old.sourceFilePath,
                          .sourceFileIndex = old.sourceFileIndex,
                          .sourceImageParams = old.sourceImageParams,
                          .textLayerType = old.hasTextLayer ? 1 : 0,
                          .event = MakeEvent(old.creation),
                          .storageMode = {}};
    record.label = old.label;
    record.picture.format = CBatchPageImageFormat{old.imageSize, old.resolution, old.colorType};
    // Starts from nothing, so changes the record already had are not mixed with the old ones.
    record.picture.history = {};
    for (const auto& entry : old.imageModifications.entries) {
        // Guarded one by one, so a bad entry costs only itself. If a crop with index 5 in a list
        // of two raises, a following crop with index 1 is still added and gets index 0 in the new
        // history.
        VObj::WarnAndContinue([&] { AddOldModification(record.picture.history, old.imageModifications, entry); });
    }
    record.imageChangeEvent = MakeEvent(old.imageChange);
    record.editEvent = MakeEvent(old.edit);
    record.exportEvent = MakeEvent(old.exporting);
    record.layoutChangeEvent = MakeEvent(old.layoutChange);
    record.markEvent = MakeEvent(old.mark);
    // Cleared first so that nothing from an earlier recognition stays beside the event set next.
    record.recognitionEvent = {};
    record.recognitionEvent.event = MakeEvent(old.recognition);
    record.synthesisEvent = {MakeEvent(old.synthesis), {}};
    record.guid = old.guid;
    record.charCount = old.charCount;
    record.suspiciousCharCount = old.suspiciousCharCount;
    record.documentDataVersion = old.documentDataVersion;
}

}  // namespace Kavari
