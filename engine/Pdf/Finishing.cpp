#include "Pdf/Finishing.h"

#include "Pdf/Bookmarks.h"
#include "Pdf/FileTarget.h"
#include "Pdf/MergedParts.h"
#include "Pdf/Trees.h"

#include <VObj/Errors/ExportErrors.h>
#include <VObj/Files/File.h>

#include <qpdf/InputSource.hh>
#include <qpdf/QPDFWriter.hh>
#include <qpdf/QUtil.hh>

#include <cstring>

namespace PdfService {

namespace {

/// Lets the library read a file that nobody else sees.
class CFileSource final : public InputSource {
public:
    explicit CFileSource(VObj::CBaseFile& source) : file(source), name(VObj::ToUtf8(source.GetFileName())) {}

    qpdf_offset_t findAndSkipNextEOL() override {
        char character = 0;
        while (read(&character, 1) == 1 && character != '\n' && character != '\r') {
        }
        const qpdf_offset_t end = tell() - (character == '\n' || character == '\r' ? 1 : 0);
        while (read(&character, 1) == 1) {
            if (character != '\n' && character != '\r') {
                unreadCh(character);
                break;
            }
        }
        return end;
    }
    std::string const& getName() const override { return name; }
    qpdf_offset_t tell() override { return position; }
    void seek(qpdf_offset_t offset, int whence) override {
        position = offset + (whence == SEEK_CUR ? position : whence == SEEK_END ? file.GetLength() : 0);
        if (position < 0) {
            throw std::runtime_error("a place before the start");
        }
    }
    void rewind() override { position = 0; }
    size_t read(char* bytes, size_t length) override {
        last_offset = position;
        std::size_t done = 0;
        while (done < length) {
            const std::string_view available = GetBlock();
            const std::size_t count = std::min(available.size(), length - done);
            if (count == 0) {
                break;
            }
            std::memcpy(bytes + done, available.data(), count);
            done += count;
            position += static_cast<qpdf_offset_t>(count);
        }
        return done;
    }
    void unreadCh(char) override { --position; }

private:
    VObj::CBaseFile& file;
    const std::string name;
    qpdf_offset_t position = 0;
    std::string block = std::string(1 << 16, '\0');
    qpdf_offset_t blockStart = 0;
    std::size_t blockLength = 0;

    /// What is known from the position on; nothing at the file's end.
    std::string_view GetBlock() {
        if (position < blockStart || position >= blockStart + static_cast<qpdf_offset_t>(blockLength)) {
            blockStart = position;
            file.Seek(position);
            blockLength = file.Read(block.data(), block.size());
        }
        return std::string_view(block).substr(static_cast<std::size_t>(position - blockStart),
                                              blockLength - static_cast<std::size_t>(position - blockStart));
    }
};

[[noreturn]] void RefuseProtection(VObj::CUnicodeStringView why) {
    VObj::GenerateCheck(VObj::ERR_EXPORT_NOT_POSSIBLE, u"A protected file", why);
}

/// The older kinds of protection know only the letters of one code page.
std::string EncodePassword(VObj::CUnicodeStringView password, bool isUnicode) {
    const std::string utf8 = VObj::ToUtf8(password);
    std::string encoded;
    if (!isUnicode && !QUtil::utf8_to_pdf_doc(utf8, encoded)) {
        RefuseProtection(u"its password has letters that only AES with 256 bits allows.");
    }
    return isUnicode ? utf8 : encoded;
}

/// Never leaves a file open that was to be protected: what can't be done throws.
void Protect(QPDFWriter& writer, const Export::CPdfSecurity& security) {
    using enum Kavari::TPdfEncryptionType;
    const bool isUnicode = security.type == AES256 || security.type == OtherAsInFile;
    const std::string user = EncodePassword(security.userPassword.text, isUnicode);
    const std::string given = EncodePassword(security.ownerPassword.text, isUnicode);
    // An empty one would open the file to everybody who tries it.
    const std::string owner = given.empty() ? user : given;
    const auto may = [&](uint32_t permission) { return (security.permissions & permission) != 0; };
    const bool prints = may(0x4);
    const bool modifies = may(0x8);
    const bool extracts = may(0x10);
    const bool annotates = may(0x20);
    const bool fills = may(0x100);
    const bool isAccessible = may(0x200);
    const bool assembles = may(0x400);
    const auto quality = !prints ? qpdf_r3p_none : may(0x800) ? qpdf_r3p_full : qpdf_r3p_low;
    const bool hidesMetadata = security.scope == Kavari::TPdfEncryptionScope::AllContent;
    switch (security.type) {
        case RC40:
        case RCArbitrary:
            if (security.type == RC40 || security.keyLength <= 5) {
                writer.setR2EncryptionParametersInsecure(user.c_str(), owner.c_str(), prints, modifies, extracts,
                                                         annotates);
            } else {
                writer.setR3EncryptionParametersInsecure(user.c_str(), owner.c_str(), isAccessible, extracts, assembles,
                                                         annotates, fills, modifies, quality);
            }
            break;
        case AES128:
            writer.setR4EncryptionParametersInsecure(user.c_str(), owner.c_str(), isAccessible, extracts, assembles,
                                                     annotates, fills, modifies, quality, hidesMetadata, true);
            break;
        case AES256:
        case OtherAsInFile:
            writer.setR6EncryptionParameters(user.c_str(), owner.c_str(), isAccessible, extracts, assembles, annotates,
                                             fills, modifies, quality, hidesMetadata);
            break;
        default:
            VObj::GenerateInternalError();
    }
}

void Write(QPDF& pdf, VObj::CBaseFile& target, const CPdfFinish& finish, const IPdfFinishing::CProgress& progress) {
    CFileTarget pipeline(target);
    QPDFWriter writer(pdf);
    writer.setOutputPipeline(&pipeline);
    writer.setObjectStreamMode(finish.packsObjects ? qpdf_o_generate : qpdf_o_disable);
    writer.setNewlineBeforeEndstream(true);  // PDF/A wants it
    writer.setLinearization(finish.isLinearized);
    writer.setPreserveEncryption(false);
    if (finish.security) {
        Protect(writer, *finish.security);
    } else {
        writer.setDeterministicID(true);
    }
    writer.registerProgressReporter(std::make_shared<CReporter>(pipeline, progress));
    writer.write();
    pipeline.Check();
}

/// The bookmarks of a merged file, each below the last one of a higher level.
class CMergedBookmarks {
public:
    explicit CMergedBookmarks(QPDF& merged) : pdf(merged) {}

    void Add(const Brisca::CBookmark& bookmark, QPDFObjectHandle page) {
        QPDFObjectHandle made = pdf.makeIndirectObject(QPDFObjectHandle::newDictionary());
        made.replaceKey("/Title", QPDFObjectHandle::newUnicodeString(VObj::ToUtf8(bookmark.title)));
        if (page.isDictionary()) {
            made.replaceKey("/Dest", QPDFObjectHandle::newArray({page, QPDFObjectHandle::newName("/Fit")}));
        }
        made.replaceKey("/F", QPDFObjectHandle::newInteger((bookmark.isItalic ? 1 : 0) + (bookmark.isBold ? 2 : 0)));
        if (open.empty()) {
            open.push_back({pdf.makeIndirectObject(QPDFObjectHandle::newDictionary()), -1});
            pdf.getRoot().replaceKey("/Outlines", open.front().object);
        }
        while (open.size() > 1 && open.back().level >= bookmark.level) {
            open.pop_back();
        }
        QPDFObjectHandle parent = open.back().object;
        made.replaceKey("/Parent", parent);
        if (QPDFObjectHandle previous = parent.getKey("/Last"); previous.isDictionary()) {
            previous.replaceKey("/Next", made);
            made.replaceKey("/Prev", previous);
        } else {
            parent.replaceKey("/First", made);
        }
        parent.replaceKey("/Last", made);
        open.push_back({made, bookmark.level});
    }

private:
    struct CLevel {
        QPDFObjectHandle object;
        int32_t level;
    };
    QPDF& pdf;
    std::vector<CLevel> open;
};

void AddFile(CPdfFile& source, QPDF& merged, CMergedBookmarks& bookmarks, CMergedParts& parts) {
    std::vector<QPDFObjectHandle> pages;
    for (int32_t i = 0; i < source.GetPageCount(); ++i) {
        QPDFObjectHandle page = source.GetPage(i);
        CheckNesting(page);
        merged.addPage(page, false);
        pages.push_back(merged.getAllPages().back());
    }
    parts.Add(source, pages);
    for (const Brisca::CBookmark& bookmark : ReadBookmarks(source)) {
        bookmarks.Add(bookmark, bookmark.pageIndex >= 0 ? pages[static_cast<std::size_t>(bookmark.pageIndex)]
                                                        : QPDFObjectHandle::newNull());
    }
}

}  // namespace

void CPdfFinishing::Finish(VObj::CBaseFile& source, VObj::CBaseFile& target, const CPdfFinish& finish,
                           const CProgress& progress) {
    Guard(source.GetFileName(), [&] {
        QPDF pdf;
        pdf.setSuppressWarnings(true);
        pdf.processInputSource(std::make_shared<CFileSource>(source));
        Write(pdf, target, finish, progress);
    });
}

void CPdfFinishing::Merge(const VObj::CArray<VObj::CUnicodeString>& files, VObj::CBaseFile& target,
                          const CPdfFinish& finish, const CProgress& progress) {
    VObj::Verify(!files.empty());
    Guard(files.front(), [&] {
        std::vector<std::unique_ptr<CPdfFile>> sources;  // read until the merged file is written
        QPDF merged;
        merged.emptyPDF();
        CMergedBookmarks bookmarks(merged);
        CMergedParts parts(merged);
        for (const VObj::CUnicodeString& path : files) {
            VObj::CFile file(path, VObj::EOpen::Read);
            CPdfFile& source = *sources.emplace_back(std::make_unique<CPdfFile>(file, [] { return std::nullopt; }));
            source.Read([&] { AddFile(source, merged, bookmarks, parts); });
            progress(static_cast<int32_t>(50 * sources.size() / files.size()));
        }
        parts.Finish();
        Write(merged, target, finish, [&](int32_t percent) { progress(50 + percent / 2); });
    });
}

}  // namespace PdfService
