#include "Library/LanguageConstants.h"

#include <Wendeq/Languages.h>
#include <Wendeq/Letters.h>

#include <array>

namespace Kavari {

uint16_t GetDefaultLanguageId() {
    return Wendeq::Languages::GetId(u"English");
}

const CLanguageIdSet& GetEastAsianLanguageIds() {
    static const auto* const ids = new CLanguageIdSet(u"@Chinese @ChinesePRC @Japanese @Korean");
    return *ids;
}

const CLanguageIdSet& GetThaiLanguageIds() {
    static const auto* const ids = new CLanguageIdSet(u"@Thai");
    return *ids;
}

std::span<const VObj::CUnicodeString, 5> GetReferenceAlphabets() {
    static const auto* const alphabets = new std::array<VObj::CUnicodeString, 5>{
        Wendeq::Unicode::CreateSetFromNames(
            "A B C D E F G H I J K L M N O P Q R S T U V W X Y Z a b c d e f g h i j k l m n o p q r s t u v w x "
            "y z"),
        Wendeq::Unicode::CreateSetFromNames(
            "_А _Б _В _Г _Д _Е _Е: _Ж _З _И _Й _К _Л _М _Н _О _П _Р _С _Т _У _Ф _Х _Ц _Ч _Ш _Щ _Ъ _Ы _Ь _Э _Ю _Я "
            "_а _б _в _г _д _е _е: _ж _з _и _й _к _л _м _н _о _п _р _с _т _у _ф _х _ц _ч _ш _щ _ъ _ы _ь _э _ю _я"),
        Wendeq::Unicode::CreateSetFromNames(
            "Alpha Beta Gamma Delta Epsilon Zeta Eta Theta Iota Kappa Lambda Mu Nu Xi Omicron Pi Rho Sigma Tau "
            "Upsilon Phi Chi Psi Omega alpha beta gamma delta epsilon zeta eta theta iota kappa lambda mu nu xi "
            "omicron pi rho sigma sigma1 tau upsilon phi chi psi omega"),
        Wendeq::Unicode::CreateSetFromNames(
            "ar_A ar_Ye ar_E ar_Ea ar_I ar_Vo ar_O ar_U ar_B ar_G ar_D ar_Z ar_Th ar_Zh ar_L ar_Kh ar_Ti ar_K "
            "ar_H ar_Di ar_Gh ar_Tch ar_M ar_Y ar_N ar_Sh ar_Ch ar_P ar_J ar_Rr ar_S ar_V ar_T ar_R ar_Ts ar_Pi "
            "ar_Q ar_F ar_a ar_ye ar_e ar_ea ar_i ar_vo ar_o ar_u ar_b ar_g ar_d ar_z ar_th ar_zh ar_l ar_kh "
            "ar_ti ar_k ar_h ar_di ar_gh ar_tch ar_m ar_y ar_n ar_sh ar_ch ar_p ar_j ar_rr ar_s ar_v ar_t ar_r "
            "ar_ts ar_pi ar_q ar_f ar_ev"),
        Wendeq::Unicode::CreateSetFromNames(
            "alef bet gimel dalet he vav zayin het tet yod kaff kaf lamed memf mem nunf nun samekh ayin pef pe "
            "tsadif tsadi qof resh shin tav 2vav vavyod 2yod")};
    return *alphabets;
}

}  // namespace Kavari
