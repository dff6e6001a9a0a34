/*
 * Turns a text of letter names into the letters themselves. The text is split at blanks, and
 * FindLetter resolves the names one by one: short forms directly, the others through tables that
 * pair a list of names with a string of letters. The result keeps the order of the names and any
 * repetitions.
 */
#include "Wendeq/Letters.h"

#include <VObj/Errors/Exceptions.h>

#include <algorithm>

namespace Wendeq::Unicode {

namespace {

/// The names of letters and, in the same order, the letters.
struct CLetterNames {
    VObj::CUnicodeStringView names;
    VObj::CUnicodeStringView letters;
};

// A name and its letter are tied by position alone, so both texts need the same count and order:
// "sigma1" is at index 17, as is ς. Each piece of a split literal ends in a blank, or the names at
// the seam would run together.
constexpr CLetterNames Alphabets[] = {
    {u"Alpha Beta Gamma Delta Epsilon Zeta Eta Theta Iota Kappa Lambda Mu "
     u"Nu Xi Omicron Pi Rho Sigma Tau Upsilon Phi Chi Psi Omega",
     u"ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩ"},
    {u"alpha beta gamma delta epsilon zeta eta theta iota kappa lambda mu "
     u"nu xi omicron pi rho sigma1 sigma tau upsilon phi chi psi omega",
     u"αβγδεζηθικλμνξοπρςστυφχψω"},
    {u"ar_A ar_B ar_G ar_D ar_Ye ar_Z ar_E ar_Ea ar_Th ar_Zh ar_I ar_L ar_Kh ar_Ti ar_K ar_H ar_Di ar_Gh ar_Tch "
     u"ar_M ar_Y ar_N ar_Sh ar_Vo ar_Ch ar_P ar_J ar_Rr ar_S ar_V ar_T ar_R ar_Ts ar_U ar_Pi ar_Q ar_O ar_F",
     u"ԱԲԳԴԵԶԷԸԹԺԻԼԽԾԿՀՁՂՃՄՅՆՇՈՉՊՋՌՍՎՏՐՑՒՓՔՕՖ"},
    {u"ar_a ar_b ar_g ar_d ar_ye ar_z ar_e ar_ea ar_th ar_zh ar_i ar_l ar_kh ar_ti ar_k ar_h ar_di ar_gh ar_tch "
     u"ar_m ar_y ar_n ar_sh ar_vo ar_ch ar_p ar_j ar_rr ar_s ar_v ar_t ar_r ar_ts ar_u ar_pi ar_q ar_o ar_f ar_ev",
     u"աբգդեզէըթժիլխծկհձղճմյնշոչպջռսվտրցւփքօֆև"},
    {u"alef bet gimel dalet he vav zayin het tet yod kaff kaf lamed memf mem nunf nun samekh ayin pef pe tsadif "
     u"tsadi qof resh shin tav 2vav vavyod 2yod",
     u"\u05D0\u05D1\u05D2\u05D3\u05D4\u05D5\u05D6\u05D7\u05D8\u05D9\u05DA\u05DB\u05DC\u05DD\u05DE\u05DF\u05E0\u05E1"
     u"\u05E2\u05E3\u05E4\u05E5\u05E6\u05E7\u05E8\u05E9\u05EA\u05F0\u05F1\u05F2"},
};

char16_t FindLetter(VObj::CUnicodeStringView name) {
    // The size must exceed 1, so that a lone "_" stands for itself.
    const bool isCyrillic = name.size() > 1 && name[0] == u'_';
    if (name.size() == (isCyrillic ? 2 : 1)) {
        return name.back();
    }
    // Three characters long, so the test above lets it through to here.
    if (name == u"_Е:" || name == u"_е:") {
        return name[1] == u'Е' ? u'Ё' : u'ё';
    }
    for (const auto& [names, letters] : Alphabets) {
        const auto known = VObj::SplitString(names, u" ");
        if (const auto found = std::ranges::find(known, name); found != known.end()) {
            return letters[static_cast<std::size_t>(found - known.begin())];
        }
    }
    VObj::GenerateInternalError();
}

}  // namespace

VObj::CUnicodeString CreateSetFromNames(std::string_view names) {
    VObj::CUnicodeString letters;
    for (const VObj::CUnicodeString& name : VObj::SplitString(VObj::FromUtf8(names), u" ")) {
        letters += FindLetter(name);
    }
    return letters;
}

}  // namespace Wendeq::Unicode
