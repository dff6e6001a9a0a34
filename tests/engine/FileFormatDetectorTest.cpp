#include "support/Bytes.h"

#include <ExportUtils/IFileFormatDetector.h>

#include <VObj/Modules/ClassRegistry.h>

namespace ExportUtils {
namespace {

TEST(FileFormatDetector, LooksAtTheContentFirst) {
    struct CCase {
        const char* content;
        VObj::CUnicodeStringView name;
        EDocumentFormat format;
    };
    using enum EDocumentFormat;
    const CCase cases[] = {
        {"'{\\rtf1 text}'", u"a.doc", Rtf},
        {"'PK' 0304 00 '...word/document.xml'", u"a.zip", Docx},
        {"'PK' 0304 00 '...xl/workbook.xml'", u"a", Xlsx},
        {"'PK' 0304 00 '...photo.jpg'", u"a.docx", Unknown},
        {"D0CF11E0A1B11AE1 00 'W' 00 'o' 00 'r' 00 'd' 00 'D' 00 'o' 00 'c' 00 'u' 00 'm' 00 'e' 00 'n' 00 't' 00",
         u"a", Doc},
        {"EFBBBF 0A '<!DOCTYPE HTML>'", u"a.txt", Html},
        {"'a;b'", u"A.CSV", Csv},
        {"'a;b'", u"a.txt", Text},
        {"'a;b'", u"a.xml", Unknown},
        {"'a' 00", u"a.txt", Unknown},
        {"", u"", Unknown},
    };
    const auto detector = VObj::CreateObject<IFileFormatDetector>(u"ExportSupport.Utils.FileFormatDetector");
    for (const CCase& test : cases) {
        VObj::CMemoryFile file(Tests::Bytes(test.content));
        EXPECT_EQ(detector->Detect(file, test.name), test.format) << test.content;
    }
}

}  // namespace
}  // namespace ExportUtils
