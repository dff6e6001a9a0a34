#include "Foundation/ForeignCalls.h"

#include "Foundation/Messages.h"

#include <new>

namespace Kavari {

void RaiseForeignException() {
    try {
        throw;
    } catch (const std::bad_alloc&) {
        throw VObj::CMemoryException();
    } catch (const std::exception& exception) {
        VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR, VObj::FromUtf8(exception.what()));
    } catch (...) {
        VObj::GenerateCheck(ERR_KV_GENERIC_TEXT_ERROR, u"Unknown error");
    }
}

}  // namespace Kavari
