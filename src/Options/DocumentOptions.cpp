/// The binary record:
///
///     version              54
///     versions of parts    since 50: `PartVersions`, their number first (ArchiveTools.cpp)
///     the parts            those that were asked for, each as the table says
///
/// In the named form each part is an item. The versions of parts are the last one, "versions"; in versions 50 and 51 it
/// was a text with the name "childObjectVersions". The item "property" is a bool that tells whether there are
/// properties, and the record of the set, in Base64; until version 50 it was a binary record of this part alone.

#include "Options/DocumentOptions.h"

#include "Foundation/Serialization/ArchiveTools.h"
#include "Library/DefaultOptions.h"
#include "OptionKernel/SignatureArchive.h"
#include "Options/DocumentOptionsFields.h"

#include <VObj/Files/FileSystem.h>

namespace Kavari {

using EPart = TDocumentOptionsPart;

namespace {

/// The versions of the classes that write the parts. Whoever gives one of them a new version raises its number here, so
/// that older programs refuse the record.
constexpr int32_t PartVersions[] = {11, 16, 10, 10, 6, 0, 0, 1, 3, 2, 0, 0, 0, 0, 2, 0, 0, 2, 1, 9};
/// What stands in their place in signatures. These stay.
constexpr int32_t SignedPartVersions[] = {11, 16, 10, 10, 6, 0, 0, 1, 3, 2, 0, 0, 0, 0, 2, 0, 0, 2, 1, 9};

// In one mask with the parts are those of the recognition options, and a last one for what stands in every record.
constexpr int FirstOcrPart = VObj::EnumInfo<EPart>::Count;
constexpr int InEveryRecord = 31;
static_assert(FirstOcrPart + VObj::EnumInfo<TOcrOptionsPart>::Count <= InEveryRecord);

OptionParts PartsMask(CDocumentOptionsParts parts, COcrOptionsParts ocrParts) {
    return parts.GetWords().front() | ocrParts.GetWords().front() << FirstOcrPart | 1u << InEveryRecord;
}

class CPartVersionsField final : public IFieldKind {
public:
    void Serialize(const COptionField&, VObj::CArchive& archive, const COptionTarget&, OptionParts) const override {
        IsForSignature(archive) ? SerializeVersions(archive, SignedPartVersions)
                                : SerializeVersions(archive, PartVersions);
    }
    void Serialize(const COptionField&, CArchiveNode&, const COptionTarget&, OptionParts) const override {}
};

void ResetMetadata(IDocumentMetadata& metadata) {
    dynamic_cast<IInternalOptionsReset&>(metadata).Reset();
}

/// What the item "property" holds.
class CDocumentOptionsPropertiesSerializer final : public VObj::IObject {
public:
    explicit CDocumentOptionsPropertiesSerializer(CDocumentOptions& propertiesOwner) : owner(propertiesOwner) {}

    void Serialize(VObj::CArchive& archive) override {
        bool hasProperties = owner.HasProperties();
        archive.Serialize(hasProperties);
        hasProperties ? owner.SerializeProperties(archive) : owner.RemoveAll();
    }

private:
    CDocumentOptions& owner;
};

bool TakeOldProperties(IDocumentOptions& options, const VObj::CUnicodeString& text) {
    auto bytes = VeskTools::CBase64Coder::Standard().Decode(VObj::ToUtf8(text));
    if (bytes) {
        VObj::CMemoryFile file(std::move(*bytes), u"property");
        VObj::CArchive archive(file, VObj::CArchive::EDirection::Loading);
        options.SerializeBinary({EPart::Properties}, archive);
    }
    return bytes.has_value();
}

}  // namespace

VObj::CPtr<IDocumentOptions> MakeEmptyDocumentOptions() {
    return VObj::Make<CDocumentOptions>();
}

void SerializeOptionsForCopy(IDocumentOptions& options, CDocumentOptionsParts parts, COcrOptionsParts ocrParts,
                             VObj::CArchive& archive) {
    options.SerializeBinary(parts, archive, ocrParts);
    if (parts.Has(EPart::ExportOptions)) {
        IPdfExportPictureOptions& pictures = *options.GetExportOptions()->GetPdfOptions()->GetPictureOptions();
        auto attributes = pictures.GetAttributes();
        archive.Serialize(attributes);
        pictures.SetAttributes(attributes);
    }
}

const COptionTable& CDocumentOptions::Table() const {
    using CMetadata = TObjectField<CDocumentMetadata, &IDocumentOptions::GetDocumentMetadata, &ResetMetadata>;
    using CPatterns = TObjectField<CUserPatterns, &IDocumentOptions::GetUserPatterns, &IUserPatterns::RemoveAll>;
    using CDictionaries =
        TObjectField<CUserDictionaries, &IDocumentOptions::GetUserDictionaries, &IUserDictionaries::RemoveAll>;
    using CLanguages =
        TOwnField<CDocumentOptions, &CDocumentOptions::ResetLanguageDatabase, &CDocumentOptions::RepeatLanguages,
                  &CDocumentOptions::SerializeLanguages, &CDocumentOptions::SerializeNamedLanguages>;
    using CProperties = TOwnField<CDocumentOptions, &CDocumentOptions::RemoveAll, &CPropertySetImpl::Repeat,
                                  &CDocumentOptions::SerializeProperties, &CDocumentOptions::SerializeNamedProperties>;
    static constexpr COptionField fields[] = {
        PartField<CPartVersionsField>().SinceBinary(50).Part(InEveryRecord),
        KAVARI_CHILD(PageAnalysisOptions, pageAnalysisOptions).Part(EPart::PageAnalysisOptions),
        KAVARI_CHILD(OcrOptions, ocrOptions).ChildParts(FirstOcrPart).Part(EPart::OcrOptions),
        KAVARI_CHILD(ObjectsExtractionOptions, objectsExtractionOptions).Part(EPart::ObjectsExtractionOptions),
        KAVARI_CHILD(TextBlockOptions, textBlockOptions).Part(EPart::TextBlockOptions),
        KAVARI_CHILD(BarcodeBlockOptions, barcodeBlockOptions).Part(EPart::BarcodeBlockOptions),
        KAVARI_CHILD(LayoutOptions, layoutOptions).Part(EPart::LayoutOptions),
        KAVARI_CHILD(PreprocessOptions, preprocessOptions).Part(EPart::PreprocessOptions),
        KAVARI_CHILD(SynthesisOptions, synthesisOptions).Part(EPart::SynthesisOptions),
        KAVARI_CHILD(ExportOptions, exportOptions).Part(EPart::ExportOptions),
        PartField<CMetadata>(u"documentMetadata").Part(EPart::DocumentMetadata),
        PartField<CPatterns>(u"userPatterns").Test(EDefaultTest::Nothing).Part(EPart::UserPatterns),
        PartField<CLanguages>().Test(EDefaultTest::Nothing).Part(EPart::LanguageDatabase),
        PartField<CProperties>(u"property")
            .OldNamed<TakeOldProperties>(51)
            .Test(EDefaultTest::Nothing)
            .Part(EPart::Properties),
        KAVARI_CHILD(EmptyPageDetectionOptions, emptyPageDetectionOptions).Part(EPart::EmptyPageDetectionOptions),
        KAVARI_CHILD(FontsOptions, fontsOptions).Part(EPart::FontsOptions),
        KAVARI_CHILD(BusinessCardSynthesisOptions, businessCardSynthesisOptions)
            .Since(7, EWhenAbsent::Default)
            .Part(EPart::BusinessCardSynthesisOptions),
        CFields::Dropped<VObj::CUnicodeString>(9, 14).Part(EPart::General),
        KAVARI_FIELD(Attributes, attributes).Since(11, EWhenAbsent::Default).Part(EPart::General),
        KAVARI_FIELD(RecognizerThreadsCount, recognizerThreadsCount)
            .Since(11, EWhenAbsent::Default)
            .Part(EPart::General),
        KAVARI_CHILD(OrientationOptions, orientationOptions).Since(24, EWhenAbsent::Default).Part(EPart::General),
        KAVARI_CHILD(TextDocumentOptions, textDocumentOptions).Since(48, EWhenAbsent::Default).Part(EPart::General),
        PartField<CDictionaries>(u"userDictionaries")
            .Since(33, EWhenAbsent::BuiltIn)
            .Test(EDefaultTest::Nothing)
            .Part(EPart::UserDictionaries),
    };
    // The attributes first.
    static constexpr uint8_t keyOrder[] = {18, 1, 2, 3, 4, 5, 6, 7, 8, 9, 14, 15, 16, 19, 20, 21};
    static constexpr COptionTable table(
        {.fields = fields, .binaryVersion = CurrentVersion, .signedVersion = 54, .keyOrder = keyOrder});
    return table;
}

const IDocumentOptions* CDocumentOptions::Defaults() const {
    return &DefaultDocumentOptions();
}

/// Looking for files costs more than all that is in memory, so it is done once for both kinds.
bool CDocumentOptions::HaveNoFiles(const IDocumentOptions& other) const {
    const auto* const root = dynamic_cast<const CDocumentOptions*>(&other);
    return root != nullptr && !VObj::FileSystem::AccessDir(folder.Path()) &&
           !VObj::FileSystem::AccessDir(root->folder.Path());
}

CDocumentOptionsParts CDocumentOptions::PartsToCopy(CDocumentOptionsParts parts, const IDocumentOptions& other) const {
    constexpr CDocumentOptionsParts files{EPart::UserPatterns, EPart::UserDictionaries};
    return HaveNoFiles(other) ? parts - files : parts;
}

void CDocumentOptions::ResetToDefaults() {
    ResetPartsToDefaults(CDocumentOptionsParts::All(), COcrOptionsParts::All());
}

void CDocumentOptions::ResetPartsToDefaults(CDocumentOptionsParts parts, COcrOptionsParts ocrParts) {
    const IDocumentOptions& defaults = DefaultDocumentOptions();
    CopyParts({.options = &defaults}, PartsMask(PartsToCopy(parts, defaults), ocrParts));
}

void CDocumentOptions::CopyTo(IDocumentOptions& target, CDocumentOptionsParts parts, COcrOptionsParts ocrParts) const {
    const CDocumentOptionsParts copied = PartsToCopy(parts, target);
    VObj::CMemoryFile file(u"document options");
    VObj::CArchive stored(file, VObj::CArchive::EDirection::Storing);
    SerializeOptionsForCopy(const_cast<CDocumentOptions&>(*this), copied, ocrParts, stored);
    stored.Close();
    file.Seek(0);
    VObj::CArchive loaded(file, VObj::CArchive::EDirection::Loading);
    SerializeOptionsForCopy(target, copied, ocrParts, loaded);
}

void CDocumentOptions::CopyChanges(const CDocumentOptions& before, const CDocumentOptions& source) {
    const auto seen = [](const IDocumentOptions& options) { return COptionSource{.options = &options}; };
    COptionsObject::CopyChanges(seen(before), seen(source), AllParts);
}

bool CDocumentOptions::IsLike(const COptionSource& defaults) const {
    const auto& other = *static_cast<const IDocumentOptions*>(defaults.options);
    return TOptions::IsLike(defaults) &&
           (HaveNoFiles(other) || (VObj::IsEqualBySerialization(*userPatterns, *other.GetUserPatterns()) &&
                                   VObj::IsEqualBySerialization(*userDictionaries, *other.GetUserDictionaries())));
}

void CDocumentOptions::Serialize(VObj::CArchive& archive) {
    SerializeBinary(CDocumentOptionsParts::All(), archive, COcrOptionsParts::All());
}

void CDocumentOptions::Serialize(CArchiveNode& node) {
    SerializeNamed(CDocumentOptionsParts::All(), node, COcrOptionsParts::All());
}

void CDocumentOptions::SerializeBinary(CDocumentOptionsParts parts, VObj::CArchive& archive,
                                       COcrOptionsParts ocrParts) {
    const COptionsNotifySender change(*this, archive);
    SerializeParts(archive, PartsMask(parts, ocrParts));
    if (archive.IsLoading()) {
        FinishOldLoad(parts);
    }
}

void CDocumentOptions::SerializeNamed(CDocumentOptionsParts parts, CArchiveNode& node, COcrOptionsParts ocrParts) {
    const COptionsNotifySender change(*this, node);
    if (node.IsStoring()) {
        SerializeParts(node, PartsMask(parts, ocrParts));
        SerializeNamedVersions(u"versions", PartVersions, node);
        return;
    }
    const int32_t version = node.SerializeVersion(CurrentVersion);
    if (version >= 52) {
        SerializeNamedVersions(u"versions", PartVersions, node);
    } else if (version >= 50) {
        SerializeNamedVersionsText(u"childObjectVersions", PartVersions, node);
    }
    SerializeParts(node, PartsMask(parts, ocrParts));
    FinishOldLoad(parts);
}

void CDocumentOptions::AfterLoad(int32_t version, EStoredForm) {
    serializedVersion = version;
}

/// Until version 52 the extraction of objects had the switch that the page analysis has now. Its setter moves the
/// switch; if that stayed, each copy of the options would turn it on again.
void CDocumentOptions::FinishOldLoad(CDocumentOptionsParts parts) {
    if (serializedVersion < 53 && parts.Has(EPart::ObjectsExtractionOptions)) {
        objectsExtractionOptions->SetAttributes(objectsExtractionOptions->GetAttributes());
    }
}

void CDocumentOptions::SerializeNamedProperties(CArchiveNode& node) {
    CDocumentOptionsPropertiesSerializer properties(*this);
    CBinaryItem item{properties};
    node.SerializeValue(u"property", item);
}

}  // namespace Kavari
