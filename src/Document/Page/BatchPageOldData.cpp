/// How a page is filled with what an older program knew of it.

#include "Document/Batch/BatchLocks.h"
#include "Document/Page/BatchPage.h"
#include "Document/Records/OldPageAttributes.h"
#include "Library/CreatablePropertySet.h"

#include <Kavari/Layout/ILayout.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextStorage.h>
#include <TextLayout/ITextVariantsStorage.h>

namespace Kavari {

using Type = TDocumentPageDataType;

void CBatchPage::SetPageAttributes(const COldPageAttributes& attributes) {
    Edit([&](CBatchPageAttributes& record) { TakeOldAttributes(record, attributes); });
}

void CBatchPage::SetPageData(const COldPageData& data) {
    const auto store = [](const VObj::IObject* object) { return VObj::Make<CBufferedObject>(object); };
    // The old program may have kept them in a property set of its own.
    const auto storeProperties = [&](const IPropertySet* properties) {
        const auto copy = VObj::Make<CCreatablePropertySet>();
        if (properties != nullptr) {
            copy->CopyFrom(*properties);
        }
        return store(properties != nullptr ? copy.Get() : nullptr);
    };
    SetBufferedData({{Type::Layout, store(data.layout)},
                     {Type::TextStorage, store(data.texts)},
                     {Type::TextVariantsStorage, store(data.textVariants)},
                     {Type::PageStructure, store(data.structure)},
                     {Type::LayoutProperties, storeProperties(data.layoutProperties)},
                     {Type::DocumentSynthesisData, storeProperties(data.synthesisData)},
                     {Type::PageStoredData, GetItemBuffered(Type::PageStoredData)}});
}

void CBatchPage::SetSourceFile(VObj::CUnicodeStringView path, int32_t index) {
    Edit([&](CBatchPageAttributes& record) {
        record.createEvent.sourceFilePath = path;
        record.createEvent.sourceFileIndex = index;
        record.createEvent.event = GetOwner().GetLocks().MakeEvent();
    });
}

void CBatchPage::SetRecognized(TFontDetectionMode fontDetectionMode) {
    Edit([&](CBatchPageAttributes& record) {
        record.recognitionEvent = {};
        record.recognitionEvent.event = GetOwner().GetLocks().MakeEvent();
        record.recognitionEvent.fontDetectionMode = fontDetectionMode;
    });
}

}  // namespace Kavari
