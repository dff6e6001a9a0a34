/*
 * Registers the classes of this folder with the module, by name. The two layout translators get a
 * creation function of their own, which starts the library first; the block property is created
 * the plain way.
 */
#include "Layout/Translators/BlockIdProperty.h"
#include "Layout/Translators/LayoutTranslators.h"
#include "Library/KavariLibrary.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

/// Layouts are translated by the options that the library's start sets up.
template <class T>
static VObj::CPtr<VObj::IObject> CreateLayoutTranslator() {
    EnsureKavariLibrary();
    return VObj::Make<T>();
}

// Takes the usual entry and exchanges its creation function only; stored data is refused for these
// classes.
template <class T>
static constexpr VObj::CClassEntry LayoutTranslator(const char16_t* name) {
    VObj::CClassEntry entry = VObj::Creatable<T>(name, VObj::EStoredData::Refused);
    entry.create = &CreateLayoutTranslator<T>;
    return entry;
}

// Initialised at compile time, so it does not depend on the order in which static objects are
// constructed.
static constinit const VObj::CClassEntry layoutTranslatorClasses[] = {
    VObj::Creatable<CBlockIdProperty>(CBlockIdProperty::Name),
    LayoutTranslator<LayoutTranslate::CDocumentProcessingToKavari>(
        u"Kavari.LayoutTranslate.DocumentProcessingToKavari"),
    LayoutTranslator<LayoutTranslate::CKavariToDocumentProcessing>(
        u"Kavari.LayoutTranslate.KavariToDocumentProcessing"),
};
VOBJ_MODULE_CLASSES(layoutTranslatorClasses);

}  // namespace Kavari
