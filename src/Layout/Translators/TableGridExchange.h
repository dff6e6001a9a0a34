#pragma once

#include "Layout/Tables/TableBlock.h"

#include <DocumentProcessing/Blocks.h>

/// The grid of a table in either direction, without what is in the cells. The document-processing component lays its
/// grid into the rectangle around the table's region, we into the largest one inside: they differ for tables of odd
/// shapes.
namespace Kavari {

/// Has the component's table, which has its region already, divided as ours.
void SendGrid(const CTableBlock& own, DocumentProcessing::ITableBlock& peer);

/// Whether the cells are the same: the same places with the same blocks.
bool HasSameCells(const CTableBlock& own, const DocumentProcessing::ITableBlock& peer);
/// Gives the table the region and the separators of the component's, which has the same cells.
void FetchPositions(CTableBlock& own, const DocumentProcessing::ITableBlock& peer);
/// Divides the table anew, as the component's is. The blocks that were in its cells are free then.
void FetchGrid(CTableBlock& own, const DocumentProcessing::ITableBlock& peer);
/// What the borders look like. There is one wherever cells meet, whether the component has seen it or not.
void FetchBorders(CTableBlock& own, const DocumentProcessing::ITableBlock& peer);

}  // namespace Kavari
