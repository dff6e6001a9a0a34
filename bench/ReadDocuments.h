/*
 * Makes documents in the state they have after recognition, without running a recogniser. DrawScan
 * gives a picture, and MakeReadDocument builds all pages from the one it is handed, with the same
 * prepared lines as their text. Each page is created first and then gets its block, the block's
 * text and its own mark of being recognised.
 */
#pragma once

#include "Document/Image/ImageLoadData.h"
#include "Document/Pages/PageLocks.h"
#include "Scans.h"
#include "support/PageTexts.h"

/// Documents whose pages were read.
namespace Bench {

inline VObj::CPtr<Image::IImage> DrawScan(Image::EColorType type) {
    const auto services = VObj::CreateObject<Image::IImageServices>(u"Image.ImageServices");
    CScan scan;
    return services->FromRows(*services->MakeInfo(CScan::Size, 300, 300), static_cast<Image::IRGBImageFetcher&>(scan))
        ->ConvertTo(type);
}

/// 3,000 letters on each page, which shows the image.
inline void MakeReadDocument(const VObj::CUnicodeString& folder, int pageCount,
                             const VObj::CPtr<Image::IImage>& image) {
    using namespace Kavari;
    std::vector<Tests::CSampleLine> lines;
    for (int i = 0; i < 50; ++i) {
        // The last line is placed at 300 + 60 * 49 = 3240, still within the 3508 rows of a scan.
        lines.push_back({u"Every line of this page has sixty letters and some blanks more", 300, 300 + 60 * i});
    }
    const auto document = VObj::Make<CBatch>();
    document->Create(folder);
    for (int i = 0; i < pageCount; ++i) {
        CPageCreateData data;
        data.preparedImage.imageDocument = MakeImageDocument(image);
        data.preparedImage.facts.format = GetImageFormat(*data.preparedImage.imageDocument->GetImageDocument());
        // Covers the creation of the page alone. It is given up by hand below, since it would
        // otherwise last to the end of the round and be held together with the page's lock.
        CBatchLock lock(*document);
        const auto page = document->Pages().CreatePage({}, data);
        lock.Unlock();
        const CBatchPagesLock held(*page);
        // The block gets the number 1, and the text is stored under the identifier made from the
        // same number. The two have to agree for the text to belong to the block.
        CLayoutSupport().SetRecognized(Tests::AddBlock(*page, 1), true);
        page->GetTextStorage()->SetRecognizedText(Tests::IdOf(1), Tests::Recognized(lines),
                                                  Synthesis::TParagraphExtraction::SingleLines);
        page->SetRecognized({});
    }
    document->Close();
}

}  // namespace Bench
