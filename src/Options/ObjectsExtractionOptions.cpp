/*
 * Describes how the object extraction options are stored and takes their defaults from the default
 * document options. Setting the attributes can also change the page analysis options of the same
 * document.
 */
#include "Options/ObjectsExtractionOptions.h"

#include "Library/DefaultOptions.h"

#include <Kavari/IPageAnalysisOptions.h>

namespace Kavari {

const COptionTable& CObjectsExtractionOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(TextGraphicsType, textGraphicsType).Item(u"graphicsType"),
        KAVARI_FIELD(XInfoMode, xInfoMode),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 1, .signedVersion = 1});
    return table;
}

const IObjectsExtractionOptions* CObjectsExtractionOptions::Defaults() const {
    return DefaultDocumentOptions().GetObjectsExtractionOptions();
}

void CObjectsExtractionOptions::SetAttributes(VObj::CEnumSet<TObjectsExtractionOptions> attributes) {
    if (attributes.Has(TObjectsExtractionOptions::DetectTextOnPictures)) {
        // The switch is only ever added to the page analysis options: setting attributes without
        // it doesn't clear it there. If the parent is no document, or there is none, the switch is
        // just dropped.
        if (const auto* const document = dynamic_cast<const IDocumentOptions*>(GetNotifyParent())) {
            IPageAnalysisOptions& analysis = *document->GetPageAnalysisOptions();
            analysis.SetAttributes(analysis.GetAttributes().Add(TPageAnalysisOptions::DetectTextOnPictures));
        }
        attributes.Remove(TObjectsExtractionOptions::DetectTextOnPictures);
    }
    Assign(values.attributes, attributes);
}

}  // namespace Kavari
