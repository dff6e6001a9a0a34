/*
 * Registers the layout classes by name with the module; the layout's own entry has a special
 * creation function, so that the library is started before a layout is made.
 */
#include "Layout/BlockFactory.h"
#include "Layout/GraphicParams.h"
#include "Layout/Layout.h"
#include "Layout/LayoutSupport.h"
#include "Library/KavariLibrary.h"

#include <VObj/Modules/ModuleClasses.h>

namespace Kavari {

/// Layouts take options from the host's defaults, which the library's start sets up.
static VObj::CPtr<VObj::IObject> CreateLayout() {
    EnsureKavariLibrary();
    return VObj::Make<CLayout>();
}

// This is the usual creatable entry with only its creation function replaced.
static constexpr VObj::CClassEntry LayoutClass() {
    VObj::CClassEntry entry = VObj::Creatable<CLayout>(u"Kavari.Layout");
    entry.create = &CreateLayout;
    return entry;
}

static constinit const VObj::CClassEntry classes[] = {
    VObj::Singleton<CBlockFactory>(u"Kavari.BlockFactory"),
    VObj::Creatable<CGraphicParams>(u"Kavari.GraphicParams"),
    LayoutClass(),
    VObj::Singleton<CLayoutSupport>(u"Kavari.LayoutSupport"),
};
VOBJ_MODULE_CLASSES(classes);

}  // namespace Kavari
