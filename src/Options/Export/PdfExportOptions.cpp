/*
 * Describes the PDF export fields to the option base class, including how older records are read,
 * and finds the defaults in the shared default export options. Two rows need more than a plain
 * field: the PDF/A version, whose old number goes through TakeOldPdfAVersion, and the external
 * outline, whose row points to a COutlineField that copies, compares and serializes it. That class
 * keeps no state and reaches the outline through the options object it is handed.
 */
#include "Options/Export/PdfExportOptions.h"

#include "Options/Export/DefaultExportOptions.h"

namespace Kavari {

namespace {

/// The oldest records have one number for the version and for whether the file is PDF/A at all.
bool TakeOldPdfAVersion(IPdfExportOptions& options, int32_t old) {
    constexpr int32_t notPdfA = 8;
    // With 8 the PDF/A attribute is removed and the version stays as it was; with 0 to 7 the
    // number becomes the version and the attributes are not touched. For -1 or 9 nothing changes
    // and the result is false.
    if (old == notPdfA) {
        options.SetAttributes(VObj::CEnumSet(options.GetAttributes()).Remove(TPdfExportOptions::SaveToPdfA));
    } else if (old >= 0 && old < notPdfA) {
        options.SetPdfAVersion(static_cast<TPdfExportPdfAVersion>(old));
    }
    return old >= 0 && old <= notPdfA;
}

/// The external outline, which is no option object: its changes are not announced, and it has no key.
class COutlineField final : public IFieldKind {
public:
    // Rows hold the address of this object, which has to be static for a constexpr table to
    // contain it. It is defined after the class, since the class is still incomplete here.
    static const COutlineField Instance;
    static constexpr COptionField Row() {
        COptionField field;
        field.kind = &Instance;
        field.key = u"ExternalOutline";
        return field.NoKey();
    }

    void Copy(const COptionField&, const COptionSource& source, void* options, OptionParts) const override {
        // A source without an options object stands for an empty outline; IsEqual follows the same
        // rule.
        source.options != nullptr ? Outline(options).CopyFrom(Outline(source.options)) : Outline(options).Clear();
    }
    bool IsEqual(const COptionField&, const void* options, const COptionSource& source) const override {
        return source.options != nullptr ? Outline(options).IsEqual(Outline(source.options))
                                         : Outline(options).GetCount() == 0;
    }
    void Serialize(const COptionField&, VObj::CArchive& archive, const COptionTarget& target,
                   OptionParts) const override {
        Outline(target.options).Serialize(archive);
    }
    void Serialize(const COptionField& field, CArchiveNode& node, const COptionTarget& target,
                   OptionParts) const override {
        node.SerializeValue(field.ItemName(), Outline(target.options));
    }

private:
    static CPdfExternalOutlineNodes& Outline(const void* options) {
        // The void pointer has to come from an IPdfExportOptions pointer, as the static cast
        // checks nothing. An outline that is not a CPdfExternalOutlineNodes gives null and stops
        // at Verify.
        auto* const outline = dynamic_cast<CPdfExternalOutlineNodes*>(
            static_cast<const IPdfExportOptions*>(options)->GetExternalOutline());
        VObj::Verify(outline != nullptr);
        return *outline;
    }
};
constexpr COutlineField COutlineField::Instance{};

}  // namespace

const COptionTable& CPdfExportOptions::Table() const {
    // Thread count, outline and forbidden preprocessings carry 5, 7 and 8 as the versions they
    // start from, so a version 6 record has the first of them but not the other two.
    static constexpr COptionField fields[] = {
        KAVARI_FIELD(Attributes, attributes),
        KAVARI_FIELD(ExportMode, exportMode),
        KAVARI_FIELD(FontMode, fontMode),
        KAVARI_FIELD(HyperlinksColor, hyperlinksColor),
        KAVARI_FIELD(Profile, profile),
        KAVARI_FIELD(OutlineCreationMode, outlineCreationMode),
        KAVARI_FIELD(PdfAVersion, pdfAVersion).Item(u"pdfaVersion").OldBinary<TakeOldPdfAVersion>(1),
        KAVARI_CHILD(PictureOptions, pictureOptions),
        KAVARI_CHILD(SecuritySettings, securitySettings),
        KAVARI_FIELD(PdfVersion, pdfVersion),
        KAVARI_FIELD(TimeZone, timeZone),
        KAVARI_FIELD(Orientation, orientation).Item(u"pageOrientation"),
        KAVARI_CHILD(PaperSizeOptions, paperSizeOptions),
        KAVARI_CHILD(DocumentMetadataWritingOptions, metadata),
        KAVARI_FIELD(MrcMode, mrcMode),
        KAVARI_FIELD(InvisibleTextMode, invisibleTextMode),
        KAVARI_FIELD(ThreadCount, threadCount).SinceBinary(5, EWhenAbsent::BuiltIn).Test(EDefaultTest::BuiltIn),
        COutlineField::Row().Since(7, EWhenAbsent::Default),
        KAVARI_FIELD(ForbiddenPreprocessings, forbiddenPreprocessings).Since(8),
    };
    static constexpr COptionTable table({.fields = fields, .binaryVersion = 9});
    return table;
}

const IPdfExportOptions* CPdfExportOptions::Defaults() const {
    return DefaultExportOptions().GetPdfOptions();
}

}  // namespace Kavari
