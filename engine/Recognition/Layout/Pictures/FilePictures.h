#pragma once

#include "Recognition/Layout/Tables/Tables.h"
#include "Recognition/Texts/FileText.h"

namespace Recognition {

/// Whether a page has nothing but a drawing with its words, as a chart that takes most of it.
bool HasOnlyLabels(const CFileText& file, const VObj::CRect& page);

/// The pictures on a digital page, as its file tells them: all there are. Nothing when it tells none, or not most of
/// the letters that one sees: what it draws may be text then.
VObj::COptional<VObj::CArray<VObj::CRect>> FindFilePictures(const CFileText& file, const CStraightPage& page);

/// The tables with lines on such a page. They may have pictures in their cells, but none has lines in a picture.
CLinedTables FindTablesBeside(const VObj::CArray<VObj::CRect>& pictures, const CStraightPage& page,
                              const Lorvane::CTableAnalysisParams& params);

}  // namespace Recognition
