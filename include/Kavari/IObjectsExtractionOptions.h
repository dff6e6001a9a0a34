#pragma once

#include <Kavari/OptionEnums.h>
#include <Kavari/Options.h>

namespace Kavari {

/// How texts, pictures and separators are found on a page's image. The switch `DetectTextOnPictures`
/// is not kept: setting it sets that of the document's page analysis options. Of all else only `OnlyRasterInfo` has an
/// effect, which leaves the texts of PDF files alone.
class IObjectsExtractionOptions : public IOptionsBase<TObjectsExtractionOptions> {
public:
    KAVARI_OPTION(TTextGraphicsType, TextGraphicsType);
    KAVARI_OPTION(TObjectsExtractionXInfoMode, XInfoMode);

    virtual void CopyFrom(const IObjectsExtractionOptions& other) = 0;
};

}  // namespace Kavari
