#include "Pdf/PagePicture.h"

#include "Pdf/ContentState.h"
#include "Pdf/GlyphNames.h"
#include "Pdf/HiddenText.h"
#include "Pdf/Trees.h"
#include "Pdf/Unpacked.h"

#include <qpdf/Buffer.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFWriter.hh>

#include <string>

namespace PdfService {

namespace {

/// Some writers put a single value into an array.
QPDFObjectHandle Only(QPDFObjectHandle value) {
    return value.isArray() && value.getArrayNItems() == 1 ? value.getArrayItem(0) : value;
}

int64_t GetNumber(QPDFObjectHandle dictionary, const char* key, int64_t usual) {
    QPDFObjectHandle value = dictionary.isDictionary() ? dictionary.getKey(key) : QPDFObjectHandle::newNull();
    return value.isInteger() ? value.getIntValue() : usual;
}

bool IsSet(QPDFObjectHandle dictionary, const char* key) {
    QPDFObjectHandle value = dictionary.isDictionary() ? dictionary.getKey(key) : QPDFObjectHandle::newNull();
    return value.isBool() && value.getBoolValue();
}

VObj::CBytes GetRawBytes(QPDFObjectHandle stream) {
    const auto buffer = stream.getRawStreamData();
    return VObj::CBytes(buffer->getBuffer(), buffer->getBuffer() + buffer->getSize());
}

/// A fax picture becomes a TIFF file when a directory is put behind it.
std::optional<VObj::CBytes> MakeTiff(QPDFObjectHandle image, int64_t width, int64_t height) {
    QPDFObjectHandle options = Only(image.getDict().getKey("/DecodeParms"));
    constexpr int64_t usualColumns = 1728;
    if (IsSet(options, "/EncodedByteAlign") || GetNumber(options, "/Columns", usualColumns) != width) {
        return std::nullopt;
    }
    const int64_t k = GetNumber(options, "/K", 0);  // below 0: group 4; above: group 3 in two dimensions
    VObj::CBytes file{'I', 'I', '*', 0};
    const auto put = [&](uint32_t value, int bytes) {
        for (int i = 0; i < bytes; ++i) {
            file.push_back(static_cast<uint8_t>(value >> 8 * i));
        }
    };
    const VObj::CBytes data = GetRawBytes(image);
    const auto size = static_cast<uint32_t>(data.size());
    constexpr uint32_t headSize = 8;
    const uint32_t directoryAt = headSize + size + size % 2;
    put(directoryAt, 4);
    file.insert(file.end(), data.begin(), data.end());
    file.resize(directoryAt);
    struct CTag {
        uint32_t number;
        uint32_t value;
    };
    std::vector<CTag> tags{{256, static_cast<uint32_t>(width)},
                           {257, static_cast<uint32_t>(height)},
                           {258, 1},                                      // bits
                           {259, k < 0 ? 4U : 3U},                        // compression
                           {262, IsSet(options, "/BlackIs1") ? 1U : 0U},  // what a zero looks like
                           {273, headSize},                               // where the strip lies
                           {277, 1},                                      // samples
                           {278, static_cast<uint32_t>(height)},          // rows in the strip
                           {279, size}};
    if (k >= 0) {
        tags.push_back({292, k > 0 ? 1U : 0U});
    }
    constexpr uint32_t isLong = 4;
    put(static_cast<uint32_t>(tags.size()), 2);
    for (const CTag& tag : tags) {
        put(tag.number, 2);
        put(isLong, 2);
        put(1, 4);
        put(tag.value, 4);
    }
    put(0, 4);
    return file;
}

/// Plain pixels become a PNM file.
std::optional<VObj::CBytes> MakePnm(QPDFObjectHandle image, int64_t width, int64_t height, int32_t colors) {
    const int64_t bits = IsSet(image.getDict(), "/ImageMask") ? 1 : GetNumber(image.getDict(), "/BitsPerComponent", 1);
    if (colors == 0 || (bits != 8 && (bits != 1 || colors != 1))) {
        return std::nullopt;
    }
    const std::string head = (bits == 1     ? "P4\n"
                              : colors == 1 ? "P5\n"
                                            : "P6\n") +
                             std::to_string(width) + ' ' + std::to_string(height) + (bits == 1 ? "\n" : "\n255\n");
    VObj::CBytes file(head.begin(), head.end());
    const auto size = static_cast<std::size_t>((width * bits * colors + 7) / 8 * height);
    constexpr std::size_t lineEnd = 1024;  // some writers add one, or more
    file.reserve(head.size() + size + lineEnd);
    if (!Unpack(image, size + lineEnd, file) || file.size() < head.size() + size) {
        return std::nullopt;
    }
    file.resize(head.size() + size);
    if (bits == 1) {  // where 1 is black
        for (std::size_t i = head.size(); i < file.size(); ++i) {
            file[i] = static_cast<uint8_t>(~file[i]);
        }
    }
    return file;
}

std::shared_ptr<Buffer> WriteSmallFile(QPDF& document) {
    QPDFWriter writer(document);
    writer.setOutputMemory();
    writer.setStreamDataMode(qpdf_s_preserve);
    writer.write();
    return writer.getBufferSharedPointer();
}

}  // namespace

std::optional<VObj::CBytes> TakePictureFile(QPDFObjectHandle image) {
    QPDFObjectHandle dictionary = image.getDict();
    const int64_t width = GetNumber(dictionary, "/Width", 0);
    const int64_t height = GetNumber(dictionary, "/Height", 0);
    constexpr int64_t mostPixels = 200'000'000;
    if (width <= 0 || height <= 0 || width > mostPixels / height || dictionary.hasKey("/Decode")) {
        return std::nullopt;
    }
    QPDFObjectHandle filter = Only(dictionary.getKey("/Filter"));
    const int32_t colors = IsSet(dictionary, "/ImageMask") ? 1 : CountColors(dictionary.getKey("/ColorSpace"));
    if (filter.isNameAndEquals("/CCITTFaxDecode")) {
        return MakeTiff(image, width, height);
    }
    // A JPEG 2000 file knows its colours, unless somebody says that its levels stand for others.
    const bool isJpeg2000 = filter.isNameAndEquals("/JPXDecode");
    if (isJpeg2000 || filter.isNameAndEquals("/DCTDecode")) {
        const bool isItself = colors != 0 || (isJpeg2000 && !dictionary.hasKey("/ColorSpace"));
        return isItself ? std::optional(GetRawBytes(image)) : std::nullopt;
    }
    return MakePnm(image, width, height, colors);
}

bool IsBlackAndWhite(QPDFObjectHandle image) {
    QPDFObjectHandle dictionary = image.getDict();
    return IsSet(dictionary, "/ImageMask") ||
           (GetNumber(dictionary, "/BitsPerComponent", 0) == 1 && CountColors(dictionary.getKey("/ColorSpace")) == 1);
}

std::shared_ptr<Buffer> PutPictureOnPage(QPDFObjectHandle image) {
    CheckNesting(image);
    const std::string width = std::to_string(GetNumber(image.getDict(), "/Width", 1));
    const std::string height = std::to_string(GetNumber(image.getDict(), "/Height", 1));
    QPDF result;
    result.setSuppressWarnings(true);
    result.emptyPDF();
    QPDFObjectHandle page = result.makeIndirectObject(QPDFObjectHandle::parse(
        "<< /Type /Page /Resources << /XObject << >> >> /MediaBox [0 0 " + width + ' ' + height + "] >>"));
    page.getKey("/Resources").getKey("/XObject").replaceKey("/I", result.copyForeignObject(image));
    // The renderer stretches a picture that ends exactly between two pixels over the next one; this one ends a little
    // before.
    const auto scale = [](const std::string& side) { return std::to_string(std::stod(side) - 0.02); };
    page.replaceKey("/Contents", result.newStream(scale(width) + " 0 0 " + scale(height) + " 0.01 0.01 cm /I Do"));
    QPDFPageDocumentHelper(result).addPage(page, true);
    return WriteSmallFile(result);
}

namespace {

void Enlarge(QPDFPageObjectHelper page, int32_t scale) {
    const auto enlarge = [=](QPDFObjectHandle object, const char* box) {
        if (object.getKey(box).isRectangle()) {
            CBox place = object.getKey(box).getArrayAsRectangle();
            for (double* const edge : {&place.llx, &place.lly, &place.urx, &place.ury}) {
                *edge *= scale;
            }
            object.replaceKey(box, QPDFObjectHandle::newFromRectangle(place));
        }
    };
    enlarge(page.getObjectHandle(), "/MediaBox");
    for (QPDFAnnotationObjectHelper& mark : page.getAnnotations()) {
        enlarge(mark.getObjectHandle(), "/Rect");
    }
    const std::string times = std::to_string(scale);
    page.addPageContents(page.getObjectHandle().getOwningQPDF()->newStream(times + " 0 0 " + times + " 0 0 cm\n"), true);
}

/// `readScale` is 0 for a page that is to be shown.
std::shared_ptr<Buffer> TakePageAlone(QPDF& document, QPDFPageObjectHelper page, EMarks marks, int32_t readScale) {
    QPDFObjectHandle copy = document.makeIndirectObject(QPDFObjectHandle::newDictionary());
    for (const char* const key : {"/Type", "/Contents", "/Group", "/UserUnit"}) {
        copy.replaceKey(key, page.getObjectHandle().getKey(key));
    }
    for (const char* const key : {"/Resources", "/Rotate"}) {  // perhaps from its parents
        copy.replaceKey(key, page.getAttribute(key, false));
    }
    copy.replaceKey("/MediaBox", QPDFObjectHandle::newFromRectangle(GetVisibleBox(page)));
    QPDFObjectHandle kept = QPDFObjectHandle::newArray();
    for (QPDFAnnotationObjectHelper& mark : page.getAnnotations(marks == EMarks::All ? "" : "/Widget")) {
        kept.appendItem(mark.getObjectHandle());
    }
    copy.replaceKey("/Annots", kept);
    CheckNesting(copy);
    QPDF result;
    result.setSuppressWarnings(true);
    result.emptyPDF();
    QPDFPageDocumentHelper(result).addPage(copy, true);
    QPDFObjectHandle form = document.getRoot().getKey("/AcroForm");
    // It has fonts for fields without an appearance of their own. Where it is the page tree, the copy would be nothing.
    if (form.isDictionary() && !form.isDictionaryOfType("/Pages")) {
        CheckNesting(form);
        result.getRoot().replaceKey("/AcroForm", result.copyForeignObject(document.makeIndirectObject(form)));
    }
    if (readScale > 0) {
        const QPDFPageObjectHelper taken = QPDFPageDocumentHelper(result).getAllPages().front();
        RemoveHiddenText(taken, ETexts::NoneAskew);
        CompleteTables(taken);
        if (readScale > 1) {
            Enlarge(taken, readScale);
        }
    }
    return WriteSmallFile(result);
}

}  // namespace

std::shared_ptr<Buffer> TakePage(QPDF& document, QPDFPageObjectHelper page, EMarks marks) {
    return TakePageAlone(document, page, marks, 0);
}

std::shared_ptr<Buffer> TakePageToBeRead(QPDF& document, QPDFPageObjectHelper page, int32_t scale) {
    return TakePageAlone(document, page, EMarks::All, scale);
}

}  // namespace PdfService
