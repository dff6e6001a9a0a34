/// The setups lie in the section "Kavari\DebugOptions_Final". Each switch of the process and of the
/// document template has one of its own name.

#include "Library/DebugOptions.h"

#include <VObj/Setups/Setup.h>

namespace Kavari {

namespace {

// ReadSetups and WriteSetups must use the same section, or written values would not be found
// again.
constexpr VObj::CUnicodeStringView Section = u"Kavari\\DebugOptions_Final";
// Default of the numeric setups, and the text written for a forceTextType that has no value.
constexpr int32_t NotSet = -1;

// A setup that is not stored gives the default, so a stored -1 and a missing one look alike to
// callers that pass no default.
int32_t ReadNumber(VObj::CUnicodeStringView name, int32_t defaultValue = NotSet) {
    return VObj::CSetup<int32_t>(Section, name, defaultValue).Get();
}

// A missing setup reads as an empty text.
VObj::CUnicodeString ReadText(VObj::CUnicodeStringView name) {
    return VObj::CSetupBase(Section, name).GetString().value_or(u"");
}

// ReadSwitches picks between these two overloads by the type of the flag; the switches of the
// process are off unless a setup turns them on.
constexpr bool IsSetByDefault(TDebugOptions) {
    return false;
}
constexpr bool IsSetByDefault(TDocumentDebugOptions flag) {
    return flag == TDocumentDebugOptions::DontSaveRestoreInfo;
}

/// The set with every flag that has a setup as that one says.
template <class T>
VObj::CEnumSet<T> ReadSwitches(VObj::CEnumSet<T> flags) {
    // Only flags with a name are visited, so other bits in the set keep the value they came with.
    VObj::NamedValues<T>().ForEach([&](T flag) {
        const VObj::CSetup<bool> setup(Section, VObj::EnumValueToName(flag), IsSetByDefault(flag));
        flags.Set(flag, setup.Get());
    });
    return flags;
}

}  // namespace

// Reads the setup on each call instead of keeping it in values. If the reading fails, that becomes
// a warning and the count stays 0.
int32_t CDebugOptions::GetPageCountInExportSplit() const {
    int32_t count = 0;
    VObj::WarnAndContinue([&count] { count = ReadNumber(u"PageCountInExportSplit", 0); });
    return count;
}

// Overwrites the values in memory, unwritten changes included; ResetAndReadSetups and
// ResetToDefaults come here too. The debug string has no setup and is left as it is.
void CDebugOptions::ReadSetups() {
    const int32_t textType = ReadNumber(u"ForceTextType");
    values.forceTextType = textType != NotSet ? std::optional(textType) : std::nullopt;
    values.techFontName = ReadText(u"TechFontName");
    values.techFontSize = ReadNumber(u"TechFontSize");
    values.pdfExportProfile = ReadText(u"PDFExportProfile");
    values.parallelProcessesNumber = ReadNumber(u"ParallelOperationsProcessesNumber");
    values.parallelSemaphoreNumber = ReadNumber(u"ParallelOperationsSemaphoreNumber");
    values.attributes = ReadSwitches(values.attributes);
    // This one is for a single run: it is stored, but never taken up again.
    documentTemplate->SetAttributes(
        ReadSwitches(documentTemplate->GetAttributes()).Remove(TDocumentDebugOptions::DontDeleteExportResultsOnCancel));
    documentTemplate->SetXmlExportOptionsPath({});
    // Must come last: WriteSetups compares with this snapshot, and one taken earlier would make
    // values just read look like changes.
    unchanged = MakeSetupTexts();
}

// Writes only the texts that differ from the snapshot. With a font size read as 12 and then set to
// 14, TechFontSize alone is written.
void CDebugOptions::WriteSetups() {
    CSetupTexts texts = MakeSetupTexts();
    for (const auto& [name, text] : texts) {
        if (text != unchanged[name]) {
            VObj::CSetupBase(Section, name).SetString(text);
        }
    }
    // Replaced only after the loop, so if a write raises, the next call still sees the
    // differences.
    unchanged = std::move(texts);
}

// Also runs as the initializer of the member unchanged, so values and documentTemplate must stay
// declared before it. The names here must match those in ReadSetups.
CDebugOptions::CSetupTexts CDebugOptions::MakeSetupTexts() const {
    CSetupTexts texts{
        {u"ForceTextType", VObj::UnicodeStr(values.forceTextType.value_or(NotSet))},
        {u"TechFontName", values.techFontName},
        {u"TechFontSize", VObj::UnicodeStr(values.techFontSize)},
        {u"PDFExportProfile", values.pdfExportProfile},
        {u"ParallelOperationsProcessesNumber", VObj::UnicodeStr(values.parallelProcessesNumber)},
        {u"ParallelOperationsSemaphoreNumber", VObj::UnicodeStr(values.parallelSemaphoreNumber)},
    };
    const auto addSwitches = [&]<class T>(VObj::CEnumSet<T> flags) {
        VObj::NamedValues<T>().ForEach(
            [&](T flag) { texts.emplace(VObj::EnumValueToName(flag), VObj::UnicodeStr(flags.Has(flag))); });
    };
    addSwitches(values.attributes);
    addSwitches(documentTemplate->GetAttributes());
    return texts;
}

}  // namespace Kavari
