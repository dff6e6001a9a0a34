#include "Document/Read/ProcessingTips.h"

#include <gmock/gmock.h>

namespace Kavari {
namespace {

using DocumentProcessing::ETip;
using Form = TImageContentForm;
using Format = TSourceFileFormat;

/// The kinds and variants of the tips that are shown, of those that the engine gives in this order.
VObj::CArray<std::pair<int32_t, uint32_t>> GetShown(Form form, Format format, bool isUnchanged,
                                                    const VObj::CArray<ETip>& given) {
    CDocumentProcessingTipsHandler handler(form, format, isUnchanged, {});
    VObj::CArray<std::pair<int32_t, uint32_t>> shown;
    for (const ETip tip : given) {
        if (const auto translated = handler.Translate(tip, u"72", nullptr)) {
            shown.emplace_back(translated->kind, translated->flags);
        }
    }
    return shown;
}

TEST(ProcessingTips, OnlyUsefulOnesAreShown) {
    using testing::ElementsAre;
    using testing::IsEmpty;
    using testing::Pair;
    constexpr uint32_t usual = 0;
    constexpr uint32_t photo = 1;
    constexpr uint32_t screenshot = 8;
    const VObj::CArray<ETip> resolution{ETip::ResolutionTooLow, ETip::ResolutionLowForTinyText};
    EXPECT_THAT(GetShown(Form::Scan, Format::PngGray, true, resolution), ElementsAre(Pair(1, usual)));
    EXPECT_THAT(GetShown(Form::ScreenShot, Format::PngGray, true, resolution), ElementsAre(Pair(1, screenshot)));
    EXPECT_THAT(GetShown(Form::Photo, Format::JpegColor, true, resolution), IsEmpty());
    EXPECT_THAT(GetShown(Form::Photo, Format::JpegColor, true, {ETip::ResolutionLowForTinyText}),
                ElementsAre(Pair(3, photo)));
    EXPECT_THAT(GetShown(Form::Scan, Format::Pdf, true, resolution), IsEmpty());
    EXPECT_THAT(GetShown(Form::Scan, Format::DjVuGray, true, {ETip::ResolutionSuspicious}),
                ElementsAre(Pair(19, usual)));

    const VObj::CArray<ETip> brightness{ETip::TooDark, ETip::TooLight, ETip::TooDark};
    EXPECT_THAT(GetShown(Form::Scan, Format::DjVuGray, true, brightness), ElementsAre(Pair(4, usual)));
    EXPECT_THAT(GetShown(Form::Scan, Format::PngGray, false, brightness), IsEmpty());
    EXPECT_THAT(GetShown(Form::ScreenShot, Format::PngGray, false, brightness), ElementsAre(Pair(4, screenshot)));
    EXPECT_THAT(GetShown(Form::ScreenShot, Format::Pdf, true, brightness), IsEmpty());

    const VObj::CArray<ETip> language{ETip::WrongLanguage, ETip::ImageInverted, ETip::WrongLanguage};
    EXPECT_THAT(GetShown(Form::Photo, Format::Pdf, false, language), ElementsAre(Pair(9, usual)));
}

}  // namespace
}  // namespace Kavari
