#include "Recognition/Layout/PlaceReader.h"

#include "Recognition/Texts/TextComparison.h"

#include <DocumentProcessing/ILanguageServices.h>

#include <VObj/Modules/ClassRegistry.h>

#include <algorithm>

namespace Recognition {

TextLayout::CRecognizedText CPlaceReader::Read(const VObj::CArray<VObj::CRect>& lines) const {
    return *page.GetRecognizer().Read(
        {GetPixels(straight.pix.normalized.get()), straight.resolution, page.GetScriptFor(params)}, lines, paramsId,
        false, [](int32_t) { return true; });
}

double CPlaceReader::MeasureReading(const VObj::CRect& place, int32_t quarters) const {
    const CPix part = Cut(straight.pix.normalized.get(), place);
    if (part == nullptr) {
        return 0;
    }
    const CPix upright = Checked(pixRotateOrth(part.get(), quarters));
    const auto text =
        page.GetRecognizer().Read({GetPixels(upright.get()), straight.resolution, page.GetScriptFor(params)},
                                  {BoundsOf(upright.get())}, paramsId, false, {});
    return GetConfidence(*text);
}

int32_t CPlaceReader::FindQuarters(const VObj::CRect& place) const {
    if (MeasureReading(place, 0) >= LegibleConfidence) {
        return 0;
    }
    const int32_t best = MeasureReading(place, 1) > MeasureReading(place, 3) ? 1 : 3;
    return MeasureReading(place, best) >= LegibleConfidence ? best : 0;
}

bool CPlaceReader::CanRunDownwards() const {
    using enum Kavari::TTextGraphicsType;
    const VObj::CArray<int32_t> scripts =
        VObj::CreateObject<DocumentProcessing::ILanguageServices>(u"DocumentProcessing.LanguageServices")
            ->GetTextGraphicsTypes(params);
    return std::ranges::any_of(scripts, [](int32_t script) {
        const auto type = static_cast<Kavari::TTextGraphicsType>(script);
        return type == Japanese || type == Chinese || type == Korean;
    });
}

}  // namespace Recognition
