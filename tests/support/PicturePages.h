#pragma once

#include "Document/Batch/BatchSourceImages.h"
#include "Document/Image/ImageDocumentContainer.h"
#include "Document/Image/ImageLoadData.h"
#include "engine/Images.h"
#include "support/Documents.h"
#include "support/Files.h"

#include <VObj/Undo/UndoManager.h>

/// Pages with pictures that can be told apart.
namespace Tests {

/// As `MakeSample`; the colour type and the size tell which it is.
inline VObj::CPtr<Kavari::CImageDocument> MakePicture(VObj::CSize size = {70, 40},
                                                      Image::EColorType type = Image::EColorType::Gray) {
    return Kavari::MakeImageDocument(MakeSample(type, size, 300));
}

/// Writes the image to a file for which the document has a copy then.
inline VObj::CGuid AddSourceImage(Kavari::CBatch& document, const Image::IImage& image) {
    const CTestFolder folder;
    const auto format = GetImageServices()->GetFormats()->FindFormat(Image::EFileFormat::Png);
    const auto writer = format->OpenWriter(folder / u"scan.png");
    writer->AddPage(image, nullptr);
    writer->Close();
    Kavari::CBatchLock lock(document);
    const VObj::CGuid id =
        document.ChangeSourceImages().AddFileCopy(folder / u"scan.png", {}, false, Kavari::ESourceFile::Copy);
    lock.Unlock();
    return id;
}

/// Adds a page whose picture is still to be made from its source, or one that brings its picture.
inline VObj::CPtr<Kavari::CBatchPage> AddPicturePage(Kavari::CBatch& document, const Image::IImage* source,
                                                     VObj::CPtr<Kavari::CImageDocument> picture = nullptr) {
    Kavari::CPageCreateData data;
    data.creationKind = Kavari::TPageCreationKind::File;
    data.sourceName = u"/home/user/scan.png";
    Kavari::CBatchLock lock(document);
    if (source != nullptr) {
        data.sourceImage = {AddSourceImage(document, *source), 0, {}};
    }
    if (picture) {
        data.preparedImage.facts.format = Kavari::GetImageFormat(*picture->GetImageDocument());
        data.preparedImage.imageDocument = std::move(picture);
    }
    auto page = document.Pages().CreatePage({}, data);
    lock.Unlock();
    return page;
}

inline VObj::CSize GetPictureSize(Kavari::CBatchPage& page) {
    return page.GetImageDocument()->GetImageDocument()->GetSize();
}

}  // namespace Tests
