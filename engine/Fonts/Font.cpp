/*
 * Opens one face of a font file with HarfBuzz and answers questions about it: characters,
 * measures, shaped text, and parts to embed. Measures are given in thousandths of the em, whatever
 * units the file uses. Face and font are made immutable when the object is built and are only read
 * afterwards. Both ways of taking a part go through CutDown, which checks the embedding rights
 * first and then cuts the font down or copies it whole.
 */
#include "Fonts/Font.h"

#include <VObj/Errors/Exceptions.h>
#include <VObj/Errors/FontErrors.h>

namespace Fonts {

namespace {

using CBlob = THarfBuzz<hb_blob_t, hb_blob_destroy>;

// Takes over the reference it is given and releases it after copying, as HarfBuzz's "reference"
// functions return one that the caller owns. The length is passed on because the bytes may contain
// zeros.
std::string TakeBytes(hb_blob_t* taken) {
    const CBlob blob(taken);
    unsigned length = 0;
    const char* const bytes = hb_blob_get_data(blob.get(), &length);
    return {bytes != nullptr ? bytes : "", length};
}

}  // namespace

VObj::CPtr<CFont> CFont::Open(const std::string& path, unsigned index, VObj::CUnicodeStringView name, bool isStandIn) {
    const CBlob file(hb_blob_create_from_file(path.c_str()));  // an empty one for a file that can't be read
    CFace face(hb_face_create(file.get(), index));
    // No glyphs is what HarfBuzz reports for an unreadable file, for other data and for an index
    // the file doesn't have, so this one check covers them all.
    if (hb_face_get_glyph_count(face.get()) == 0) {
        return nullptr;
    }
    hb_face_make_immutable(face.get());
    return VObj::Make<CFont>(std::move(face), name, isStandIn);
}

// The members are initialised in the order of their declaration: `font` and `scale` read `face`,
// which must stay declared before them. A new HarfBuzz font measures in the face's own units, so
// with 2048 units to the em an advance of 1024 becomes 500.
CFont::CFont(CFace openFace, VObj::CUnicodeStringView askedName, bool hasOtherName)
    : name(askedName),
      standsIn(hasOtherName),
      face(std::move(openFace)),
      font(hb_font_create(face.get())),
      scale(1000.0 / hb_face_get_upem(face.get())) {
    hb_font_make_immutable(font.get());
}

std::string CFont::GetPostScriptName() const {
    // Stays empty if the font has no such name; a name of more than 127 bytes is cut off.
    char text[128] = "";
    unsigned size = sizeof(text);
    hb_ot_name_get_utf8(face.get(), HB_OT_NAME_ID_POSTSCRIPT_NAME, HB_LANGUAGE_INVALID, &size, text);
    return text;
}

bool CFont::HasCharacter(char32_t character) const {
    hb_codepoint_t glyph = 0;
    // Glyph 0 is the sign for a missing character, so a mapping to it doesn't count.
    return hb_font_get_nominal_glyph(font.get(), character, &glyph) && glyph != 0;
}

CFontMetrics CFont::GetMetrics() const {
    const auto get = [&](hb_ot_metrics_tag_t tag) {
        hb_position_t value = 0;
        hb_ot_metrics_get_position_with_fallback(font.get(), tag, &value);
        return scale * value;
    };
    return {get(HB_OT_METRICS_TAG_HORIZONTAL_ASCENDER), get(HB_OT_METRICS_TAG_HORIZONTAL_DESCENDER),
            get(HB_OT_METRICS_TAG_CAP_HEIGHT), get(HB_OT_METRICS_TAG_HORIZONTAL_LINE_GAP)};
}

double CFont::GetWidth(uint32_t glyph) const {
    return scale * hb_font_get_glyph_h_advance(font.get(), glyph);
}

VObj::CArray<CGlyph> CFont::Shape(VObj::CUnicodeStringView text) const {
    const THarfBuzz<hb_buffer_t, hb_buffer_destroy> buffer(hb_buffer_create());
    // Clusters are thus counted in UTF-16 units: after a character that takes two of them, the
    // next one has cluster 2, not 1.
    hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const uint16_t*>(text.data()), static_cast<int>(text.size()), 0,
                        -1);
    // One script and one direction are guessed for the whole text, so a caller with mixed text has
    // to split it beforehand.
    hb_buffer_guess_segment_properties(buffer.get());
    hb_shape(font.get(), buffer.get(), nullptr, 0);
    unsigned count = 0;
    const hb_glyph_info_t* const numbers = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* const places = hb_buffer_get_glyph_positions(buffer.get(), &count);
    VObj::CArray<CGlyph> glyphs;
    glyphs.reserve(count);
    for (unsigned i = 0; i < count; ++i) {
        // After shaping, `codepoint` holds the number of a glyph, no longer a character.
        glyphs.push_back({numbers[i].codepoint, static_cast<int32_t>(numbers[i].cluster), scale * places[i].x_advance,
                          scale * places[i].x_offset, scale * places[i].y_offset});
    }
    return glyphs;
}

/// The field fsType of the table "OS/2". A font without one may be embedded.
EEmbedding CFont::GetEmbedding() const {
    constexpr std::size_t place = 8;
    const std::string table = TakeBytes(hb_face_reference_table(face.get(), HB_TAG('O', 'S', '/', '2')));
    if (table.size() < place + 2) {
        return EEmbedding::Part;
    }
    // The high byte comes first: 0x01 and 0x04 give 0x0104, which is WholeOnly. 0x0002 is
    // Forbidden, but 0x0006 is Part, since a milder right stands beside the restricted one.
    const int rights = static_cast<uint8_t>(table[place]) << 8 | static_cast<uint8_t>(table[place + 1]);
    constexpr int usage = 0x000F;
    constexpr int restricted = 0x0002;  // only when no milder right is given beside it
    constexpr int noParts = 0x0100;
    constexpr int bitmapsOnly = 0x0200;
    return (rights & usage) == restricted || (rights & bitmapsOnly) != 0 ? EEmbedding::Forbidden
           : (rights & noParts) != 0                                     ? EEmbedding::WholeOnly
                                                                         : EEmbedding::Part;
}

CFontPart CFont::TakePart(const std::set<uint32_t>& glyphs) const {
    const CFace made = CutDown([&](hb_subset_input_t* input) {
        for (const uint32_t glyph : glyphs) {
            hb_set_add(hb_subset_input_glyph_set(input), glyph);
        }
        // The text is shaped already.
        for (const hb_tag_t table : {HB_OT_TAG_GSUB, HB_OT_TAG_GPOS, HB_OT_TAG_GDEF}) {
            hb_set_add(hb_subset_input_set(input, HB_SUBSET_SETS_DROP_TABLE_TAG), table);
        }
        // Shape has given out glyph numbers of the full font; they must mean the same glyphs in
        // the part.
        hb_subset_input_set_flags(input, HB_SUBSET_FLAGS_RETAIN_GIDS);
    });
    return {TakeBytes(hb_face_reference_blob(made.get())),
            TakeBytes(hb_face_reference_table(made.get(), HB_TAG('C', 'F', 'F', ' ')))};
}

std::string CFont::TakeTextPart(const std::set<char32_t>& characters) const {
    // Here the text is yet to be shaped by whoever gets the part, so no layout tables are put on
    // the drop list, and glyphs may be renumbered.
    const CFace made = CutDown([&](hb_subset_input_t* input) {
        for (const char32_t character : characters) {
            hb_set_add(hb_subset_input_unicode_set(input), character);
        }
    });
    return TakeBytes(hb_face_reference_blob(made.get()));
}

CFont::CFace CFont::CutDown(const std::function<void(hb_subset_input_t*)>& choose) const {
    const EEmbedding rights = GetEmbedding();
    if (rights == EEmbedding::Forbidden) {
        VObj::GenerateCheck(VObj::ERR_FONT_NOT_EMBEDDABLE, name);
    }
    if (rights == EEmbedding::WholeOnly) {
        // `choose` isn't called then: the result has more than was asked for, with its glyph
        // numbers unchanged.
        return CopyWhole();
    }
    const THarfBuzz<hb_subset_input_t, hb_subset_input_destroy> input(hb_subset_input_create_or_fail());
    if (!input) {
        throw VObj::CMemoryException();
    }
    choose(input.get());
    CFace part(hb_subset_or_fail(face.get(), input.get()));
    if (!part) {
        VObj::GenerateCheck(VObj::ERR_FONT_DAMAGED, name);
    }
    return part;
}

CFont::CFace CFont::CopyWhole() const {
    CFace whole(hb_face_builder_create());
    hb_tag_t tag = 0;
    // Fetches one tag at a time. The function returns the number of all tables, so with 12 of them
    // the loop ends at i = 12.
    for (unsigned i = 0, count = 1; hb_face_get_table_tags(face.get(), i, &count, &tag) > i && count == 1; ++i) {
        const CBlob table(hb_face_reference_table(face.get(), tag));
        hb_face_builder_add_table(whole.get(), tag, table.get());
    }
    return whole;
}

}  // namespace Fonts
