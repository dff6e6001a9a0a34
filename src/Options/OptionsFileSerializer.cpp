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

enum class EReaders { AsBefore, OwnerOnly };

void ReplaceFile(VObj::CUnicodeStringView path, const VObj::CBytes& bytes, EReaders readers) {
    VeskTools::CBusyFileAccessSettings settings(OptionFileTimeout);
    VeskTools::AccessBusyFile(settings, [&] {
        VObj::CReplacedFile file(path);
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

/// What is wrong with a file shows in an object of its own first.
template <class Load>
void LoadWhole(IDocumentOptions& options, Load&& load) {
    load(*VObj::Make<CDocumentOptions>());
    load(options);
}

}  // namespace

void COptionsFileSerializer::Load(IDocumentOptions& options, VObj::CUnicodeStringView path, CDocumentOptionsParts parts,
                                  COcrOptionsParts ocrParts) const {
    if (format == TOptionsFileFormat::Binary) {
        VObj::CMemoryFile file(ReadSharedFile(path), VObj::CUnicodeString(path));
        LoadWhole(options, [&](IDocumentOptions& target) {
            file.Seek(0);
            VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
            target.SerializeBinary(parts, archive, ocrParts);
        });
        return;
    }
    const CNamedValue root = ReadNamedFile(path, format, RootName);
    LoadWhole(options, [&](IDocumentOptions& target) {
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
                EReaders::AsBefore);
    for (const CFile& file : FindAllFiles(name)) {
        if (file.format != format) {
            VeskTools::CBusyFileAccessSettings settings(OptionFileTimeout);
            VeskTools::RemoveBusyFile(settings, file.path);
        }
    }
}

}  // namespace Kavari
