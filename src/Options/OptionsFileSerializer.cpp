/// A binary file is the record of the document options. The others are texts in UTF-8 with a byte-order mark and the
/// root "options".

#include "Options/OptionsFileSerializer.h"

#include "Foundation/Tools/BusyFiles.h"
#include "OptionKernel/NamedFile.h"
#include "Options/DocumentOptions.h"

#include <VObj/Files/FileSystem.h>
#include <VObj/Files/ReplacedFile.h>

namespace Kavari {

namespace FileSystem = VObj::FileSystem;

namespace {

constexpr VObj::CUnicodeStringView RootName = u"options";
constexpr VObj::CUnicodeStringView Extensions[] = {u"bin", u"xml", u"json"};

VObj::CUnicodeString FilePath(VObj::CUnicodeStringView folder, VObj::CUnicodeStringView name,
                              TOptionsFileFormat format) {
    const auto index = static_cast<std::size_t>(format);
    VObj::Verify(index < std::size(Extensions));
    return FileSystem::MergePath(folder, name) + u"." + VObj::CUnicodeString(Extensions[index]);
}

enum class EReaders { AsBefore, OwnerOnly, AsOfFolder };

void ReplaceFile(VObj::CUnicodeStringView path, const VObj::CBytes& bytes, EReaders readers) {
    VeskTools::CBusyFileAccessSettings settings(OptionFileTimeout);
    VeskTools::AccessBusyFile(settings, [&] {
        const bool isOfFolder = readers == EReaders::AsOfFolder;
        VObj::CReplacedFile file(path, isOfFolder ? VObj::EBelongs::ToFolder : VObj::EBelongs::ToUser);
        if (readers == EReaders::OwnerOnly) {
            file.MakePrivate();
        }
        file.Content().Write(bytes.data(), bytes.size());
        file.Commit();
    });
}

bool HoldPassword(const IDocumentOptions& options, CDocumentOptionsParts parts) {
    const IPdfSecuritySettings& security = *options.GetExportOptions()->GetPdfOptions()->GetSecuritySettings();
    return parts.Has(TDocumentOptionsPart::ExportOptions) &&
           !(security.GetUserPassword().empty() && security.GetOwnerPassword().empty());
}

VObj::CBytes StoredOptions(IDocumentOptions& options, TOptionsFileFormat format, CDocumentOptionsParts parts,
                           COcrOptionsParts ocrParts) {
    VObj::CMemoryFile file;
    if (format == TOptionsFileFormat::Binary) {
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Storing);
        options.SerializeBinary(parts, archive, ocrParts);
        archive.Close();
    } else {
        CNamedValue root(RootName);
        CArchiveNode node = CArchiveNode::Storing(root);
        options.SerializeNamed(parts, node, ocrParts);
        WriteNamedFile(file, root, format);
    }
    return file.Detach();
}

/// Parts of some options as they are now.
class CKeptParts {
public:
    CKeptParts(IDocumentOptions& keptOptions, CDocumentOptionsParts parts) : options(keptOptions) {
        // Each of those with files has its own record: one that can't be written back keeps no other from it.
        constexpr CDocumentOptionsParts withFiles{TDocumentOptionsPart::UserPatterns,
                                                  TDocumentOptionsPart::LanguageDatabase,
                                                  TDocumentOptionsPart::UserDictionaries};
        Keep(parts - withFiles);
        (parts & withFiles).ForEach([this](TDocumentOptionsPart part) { Keep({part}); });
    }
    void Restore() const noexcept {
        for (const auto& [parts, record] : records) {
            VObj::WarnAndContinue([&] {
                VObj::CMemoryFile file(record, u"previous options");
                VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
                options.SerializeBinary(parts, archive);
            });
        }
    }

private:
    IDocumentOptions& options;
    VObj::CArray<std::pair<CDocumentOptionsParts, VObj::CBytes>> records;

    void Keep(CDocumentOptionsParts parts) {
        records.emplace_back(parts, StoredOptions(options, TOptionsFileFormat::Binary, parts, COcrOptionsParts::All()));
    }
};

/// What is wrong with a file shows in an object of its own first. After that only the files inside the options can
/// fail: then they become again what they were.
template <class Load>
void LoadWhole(IDocumentOptions& options, CDocumentOptionsParts parts, Load&& load) {
    load(*VObj::Make<CDocumentOptions>());
    const CKeptParts previous(options, parts);
    VObj::CRollback restoring([&] { previous.Restore(); });
    load(options);
    restoring.Commit();
}

}  // namespace

void COptionsFileSerializer::Load(IDocumentOptions& options, VObj::CUnicodeStringView path, CDocumentOptionsParts parts,
                                  COcrOptionsParts ocrParts) const {
    if (format == TOptionsFileFormat::Binary) {
        VObj::CMemoryFile file(ReadSharedFile(path), VObj::CUnicodeString(path));
        LoadWhole(options, parts, [&](IDocumentOptions& target) {
            file.Seek(0);
            VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
            target.SerializeBinary(parts, archive, ocrParts);
        });
        return;
    }
    const CNamedValue root = ReadNamedFile(path, format, RootName);
    LoadWhole(options, parts, [&](IDocumentOptions& target) {
        target.ResetPartsToDefaults(parts, ocrParts);
        CArchiveNode node = CArchiveNode::Loading(root);
        target.SerializeNamed(parts, node, ocrParts);
    });
}

void COptionsFileSerializer::Save(IDocumentOptions& options, VObj::CUnicodeStringView path, CDocumentOptionsParts parts,
                                  COcrOptionsParts ocrParts) const {
    ReplaceFile(path, StoredOptions(options, format, parts, ocrParts),
                HoldPassword(options, parts) ? EReaders::OwnerOnly : EReaders::AsBefore);
}

VObj::CUnicodeString COptionsFileSerializer::GetFilePath(VObj::CUnicodeStringView name) const {
    return FilePath(folder, name, format);
}

VObj::CArray<COptionsFileSerializer::CFile> COptionsFileSerializer::FindAllFiles(VObj::CUnicodeStringView name) const {
    VObj::CArray<CFile> files;
    for (int32_t i = 0; i < VObj::EnumInfo<TOptionsFileFormat>::Count; ++i) {
        const TOptionsFileFormat any{i};
        VObj::CUnicodeString path = FilePath(folder, name, any);
        if (FileSystem::AccessFile(path)) {
            files.push_back({std::move(path), any});
        }
    }
    return files;
}

VObj::COptional<COptionsFileSerializer::CFile> COptionsFileSerializer::FindFile(VObj::CUnicodeStringView name) const {
    const VObj::CArray<CFile> files = FindAllFiles(name);
    const auto own = std::ranges::find(files, format, &CFile::format);
    return files.empty() ? std::nullopt : std::optional(own != files.end() ? *own : files.front());
}

bool COptionsFileSerializer::LoadByName(IDocumentOptions& options, VObj::CUnicodeStringView name) const {
    const VObj::COptional<CFile> file = FindFile(name);
    if (file) {
        COptionsFileSerializer(file->format).Load(options, file->path);
    }
    return file.has_value();
}

void COptionsFileSerializer::SaveByName(IDocumentOptions& options, VObj::CUnicodeStringView name) const {
    ReplaceFile(GetFilePath(name),
                StoredOptions(options, format, CDocumentOptionsParts::All(), COcrOptionsParts::All()),
                EReaders::AsOfFolder);
    for (const CFile& file : FindAllFiles(name)) {
        if (file.format != format) {
            VeskTools::CBusyFileAccessSettings settings(OptionFileTimeout);
            VeskTools::RemoveBusyFile(settings, file.path);
        }
    }
}

}  // namespace Kavari
