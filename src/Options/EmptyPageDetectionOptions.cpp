#include "Options/EmptyPageDetectionOptions.h"

#include "Library/DefaultOptions.h"

namespace Kavari {

const COptionTable& CEmptyPageDetectionOptions::Table() const {
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(MaxBlackPercentage, maxBlackPercentage).OnLoad<Clamp<MaxLimit>>(),
        KAVARI_FIELD(MaxAlphabetLetters, maxAlphabetLetters).OnLoad<Clamp<MaxLimit>>(),
        KAVARI_FIELD(MaxTextObjects, maxTextObjects).OnLoad<Clamp<MaxLimit>>(),
        KAVARI_FIELD(LeftMargin, leftMargin).OnLoad<Clamp<MaxMargin>>(),
        KAVARI_FIELD(TopMargin, topMargin).OnLoad<Clamp<MaxMargin>>(),
        KAVARI_FIELD(RightMargin, rightMargin).OnLoad<Clamp<MaxMargin>>(),
        KAVARI_FIELD(BottomMargin, bottomMargin).OnLoad<Clamp<MaxMargin>>(),
    };
    static constexpr COptionTable table({.fields = fields});
    return table;
}

const IEmptyPageDetectionOptions* CEmptyPageDetectionOptions::Defaults() const {
    return DefaultDocumentOptions().GetEmptyPageDetectionOptions();
}

}  // namespace Kavari
