/*
 * Stores the table, or one part of it, in a memory file when the event is made; Apply loads these
 * bytes back into the table, with the same part as then.
 */
#include "Layout/Tables/TableUndoEvents.h"

#include <VObj/Files/MemoryFile.h>

namespace Kavari {

CTableBlockUndoEvent::CTableBlockUndoEvent(CTableBlock& table, const VObj::COptional<GridRect>& keptPart)
    : CTableUndoEvent(table), part(keptPart) {
    VObj::CMemoryFile file(u"<table>");
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
    table.SerializeForUndo(archive, part);
    archive.Close();
    stored = file.Detach();
}

void CTableBlockUndoEvent::Apply() {
    VObj::CMemoryFile file(stored, u"<table>");
    VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
    GetTable().SerializeForUndo(archive, part);
}

}  // namespace Kavari
