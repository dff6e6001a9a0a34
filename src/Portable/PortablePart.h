#pragma once

#include "Foundation/Serialization/BufferedObject.h"

#include <Kavari/IPortableDocumentManager.h>

#include <VObj/Errors/Messages.h>

/// Portable documents: pages that travel from one document to another, with all that was recognised. This layer stands
/// on documents, which know nothing of it.
///
///     PortableDocumentManager.h    takes documents apart
///     PortableImport.h             puts the parts into a document
///     Portable...Data.h and so on  what the parts hold, a class for each
///
/// What comes in may be made to do harm. So no part is opened before its class is known to be the one that belongs
/// there, and no file is opened that a part only names.
namespace Kavari {

inline CPortablePart StorePart(const VObj::IObject* object) {
    return VObj::Make<CBufferedObject>(object);
}

/// Another class than this, or no object, raises ERR_BAD_ARCHIVE. Null stands for no object.
inline const CBufferedObject& CheckPart(const CPortablePart& part, VObj::CUnicodeStringView className) {
    const auto* const buffered = dynamic_cast<const CBufferedObject*>(part.Get());
    if (buffered == nullptr || buffered->GetClassName() != className) {
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, u"<" + VObj::CUnicodeString(className) + u">");
    }
    return *buffered;
}

/// The object in the part, a new one at each call.
template <class T>
VObj::CPtr<T> OpenPart(const CPortablePart& part, VObj::CUnicodeStringView className) {
    const CBufferedObject& buffered = CheckPart(part, className);
    try {
        VObj::CPtr<T> object = VObj::As<T>(buffered.CreateObject());
        VObj::Verify(static_cast<bool>(object));
        return object;
    } catch (const VObj::CFileException&) {  // its bytes end too early
        VObj::GenerateCheck(VObj::ERR_BAD_ARCHIVE, u"<" + VObj::CUnicodeString(className) + u">");
    }
}
/// The same for the classes of this folder.
template <class T>
VObj::CPtr<T> OpenPart(const CPortablePart& part) {
    return OpenPart<T>(part, T::ClassName);
}

}  // namespace Kavari
