#pragma once

#include "DrawnSheets.h"

namespace Bench {

struct CPageKind {
    const char* name;
    void (*draw)(CSheet&);
    CScanning scanning = {};
};

/// The signature stands so far below the last paragraph.
inline void DrawSignedLetter(CSheet& sheet, double signature) {
    sheet.Write(60, 70, 16, "Harbour Office", "font-weight='bold'");
    sheet.Write(60, 86, 9, "14 Quay Street, Northwick");
    sheet.Write(60, 140, 11, "Mrs Edith Palmer\n3 Chapel Road\nWestray");
    sheet.Write(430, 200, 11, "14 March 1952");
    sheet.Write(60, 235, 11, "Dear Mrs Palmer,");
    double y = 262;
    for (const int32_t lineCount : {6, 9, 7, 4}) {
        y = sheet.Tell(60, y, 11, 460, lineCount) + 10;
    }
    sheet.Write(60, y + 20, 11, "Yours sincerely,");
    sheet.Draw("<path transform='translate(60 " + std::to_string(y + signature) +
               ")' d='M0 0c9 -30 16 -20 8 4s14 -14 18 -6s6 10 12 -2s10 8 16 0s18 -40 12 -8s30 -6 50 -2' fill='none' "
               "stroke='#225' stroke-width='1.3'/>");
    sheet.Write(60, y + 70, 11, "Thomas Greenwood");
}

inline void DrawLetter(CSheet& sheet) {
    DrawSignedLetter(sheet, 48);
}

inline void DrawReceipt(CSheet& sheet, double x, double y) {
    sheet.Draw("<g font-family='Liberation Mono'>");
    sheet.Write(x + 50, y + 30, 12, "HARBOUR CAFE");
    sheet.Write(x + 20, y + 60, 9, "Table 7       14.03.52 12:41");
    sheet.Write(x + 20, y + 82, 9,
                "2 x Coffee              4.20\n1 x Fish soup           6.80\n1 x Bread and butter    1.50\n"
                "3 x Lemonade            5.40");
    sheet.Write(x + 20, y + 136, 9,
                "TOTAL                  17.90\nCash                   20.00\nChange                  2.10");
    sheet.Draw("<path transform='translate(" + std::to_string(x) + " " + std::to_string(y) +
               ")' d='M20 68h152M20 122h152' stroke='black' stroke-dasharray='4 2'/>");
    sheet.Write(x + 20, y + 200, 9, "Thank you for your visit!\nOpen daily from 7 to 22");
    sheet.Draw("</g>");
}

inline void DrawColumns(CSheet& sheet, int32_t count, double size) {
    const double step = 495.0 / count;
    for (int32_t i = 0; i < count; ++i) {
        sheet.Tell(50 + i * step, 130, size, step - 16, static_cast<int32_t>(640 / (1.2 * size)));
    }
}

constexpr const char* Prices =
    "Article\tColour\tWeight\tPrice\nLantern\tgreen\t1200 g\t18.50\nRope, long\twhite\t850 g\t7.25\n"
    "Compass\tbrass\t210 g\t46.00\nOilskin coat\tyellow\t1900 g\t39.90\nSignal flag\tred\t95 g\t4.75\n"
    "Anchor, small\tblack\t6400 g\t52.30";

/// The kinds of pages that `./benchmark pages` reads.
constexpr CPageKind PageKinds[] = {
    {"letter", DrawLetter, {.degreesAskew = 0.6}},
    {"letter upside down", DrawLetter, {.quarterTurns = 2, .degreesAskew = -1}},
    {"letter sideways", DrawLetter, {.quarterTurns = 1}},
    {"letter askew", DrawLetter, {.degreesAskew = 4, .grain = 20}},
    {"letter by fax", DrawLetter, {.degreesAskew = 0.8, .resolution = 150, .grain = 60, .isBlackAndWhite = true}},
    {"letter photographed", DrawLetter, {.degreesAskew = -2, .resolution = 200, .grain = 15, .lightAtEdge = 0.3}},
    {"letter in faint ink", DrawLetter, {.ink = 175, .grain = 12}},
    {"letter signed across the name", [](CSheet& sheet) { DrawSignedLetter(sheet, 70); }},
    {"letter on thin paper",
     [](CSheet& sheet) {
         CSheet back(40);  // whose text nobody wants
         DrawLetter(back);
         sheet.Draw(
             "<filter id='b'><feGaussianBlur stdDeviation='0.5'/></filter><g filter='url(#b)' opacity='0.45' "
             "transform='translate(595 5) scale(-1 1)'>" +
             back.GetDrawing() + "</g>");
         DrawLetter(sheet);
     },
     {.degreesAskew = 0.4, .grain = 12}},
    {"letter with worn print",
     [](CSheet& sheet) {
         DrawLetter(sheet);
         sheet.Draw(
             "<linearGradient id='f'><stop offset='0.1' stop-color='white' stop-opacity='0.8'/><stop offset='0.5' "
             "stop-color='white' stop-opacity='0'/></linearGradient>");
         sheet.Frame(0, 0, 595, 842, "fill='url(#f)'");
     },
     {.grain = 12}},
    {"letter with a stamp",
     [](CSheet& sheet) {
         DrawLetter(sheet);
         sheet.Draw(
             "<g transform='translate(400 420) rotate(-18)' fill='none' stroke='#c33' stroke-width='3'>"
             "<circle r='62'/><circle r='50'/></g>");
         sheet.Draw(
             "<text x='400' y='425' transform='rotate(-18 400 420)' text-anchor='middle' font-size='20' "
             "font-weight='bold' fill='#c33'>RECEIVED</text>");
     }},
    {"letter copied many times",
     [](CSheet& sheet) {
         DrawLetter(sheet);
         sheet.Draw("<path d='M0 0h595v14L18 20L12 842H0z'/>");
         std::mt19937 random(3);
         for (int32_t i = 0; i < 900; ++i) {
             sheet.Frame(random() % 595, random() % 842, 0.3 + 0.1 * (random() % 8), 0.5, "");
         }
     },
     {.ink = 60, .grain = 60, .isBlackAndWhite = true}},
    {"two columns under a heading",
     [](CSheet& sheet) {
         sheet.Write(50, 90, 26, "The island that would not stay", "font-weight='bold'");
         DrawColumns(sheet, 2, 10.5);
     }},
    {"three columns",
     [](CSheet& sheet) {
         sheet.Write(50, 90, 22, "Notes from the northern islands");
         DrawColumns(sheet, 3, 9);
     },
     {.degreesAskew = -0.7}},
    {"newspaper with a photo",
     [](CSheet& sheet) {
         sheet.Write(50, 70, 34, "The Northwick Courier", "font-weight='bold'");
         sheet.Draw("<path d='M50 82h495M213 130v650M381 130v650' stroke='black'/>");
         sheet.Write(50, 112, 20, "Ferry reaches the outer islands again");
         sheet.Tell(50, 140, 9, 152, 58);
         sheet.Photo(222, 130, 323, 210);
         sheet.Write(222, 354, 8, "The harbour on the morning of the first crossing", "font-style='italic'");
         sheet.Tell(222, 380, 9, 148, 36);
         sheet.Tell(390, 380, 9, 148, 36);
     },
     {.ink = 50, .grain = 20, .jpegQuality = 50}},
    {"magazine",
     [](CSheet& sheet) {
         sheet.Photo(0, 0, 595, 300);
         sheet.Write(50, 350, 30, "Sand, rocks and charts", "fill='#a33' font-family='Liberation Sans'");
         sheet.Tell(50, 380, 10, 230, 30, "font-family='Liberation Serif'");
         sheet.Frame(310, 365, 240, 170, "fill='#dde6ee'");
         sheet.Write(325, 395, 17, "\"Whoever lives on one\nlearns otherwise.\"", "fill='#246' font-style='italic'");
         sheet.Tell(325, 450, 9, 200, 7);
         sheet.Tell(310, 560, 10, 230, 15);
     }},
    {"magazine with a night photo",
     [](CSheet& sheet) {
         sheet.Photo(0, 0, 595, 330);
         sheet.Frame(0, 0, 595, 330, "fill='#001' fill-opacity='0.7'");
         sheet.Write(50, 390, 30, "The harbour by night");
         sheet.Tell(50, 420, 10, 230, 25);
         sheet.Tell(310, 420, 10, 230, 25);
     }},
    {"form with boxes",
     [](CSheet& sheet) {
         sheet.Write(50, 70, 18, "Application for a mooring", "font-weight='bold'");
         double y = 120;
         for (const auto& [label, entry] : {std::pair{"Family name", "PALMER"},
                                            {"First name", "EDITH"},
                                            {"Street", "CHAPEL ROAD"},
                                            {"Town", "WESTRAY"},
                                            {"Name of the ship", "SEAGULL"},
                                            {"Length in metres", "14"}}) {
             sheet.Write(50, y, 8, label);
             sheet.Frame(50, y + 4, 300, 24);
             sheet.Write(58, y + 22, 14, entry, "font-family='Liberation Sans'");
             y += 48;
         }
         for (const char* const choice : {"Summer only", "The whole year", "With electricity"}) {
             sheet.Offer(50, y, 11, choice);
             y += 20;
         }
         sheet.Tell(50, y + 30, 8, 480, 6);
         sheet.Draw("<path d='M50 700h200M300 700h200' stroke='black' stroke-width='0.7'/>");
         sheet.Write(50, 712, 8, "Place and date");
         sheet.Write(300, 712, 8, "Signature");
     }},
    {"invoice with a lined table",
     [](CSheet& sheet) {
         sheet.Write(50, 70, 20, "Invoice 2047", "font-weight='bold'");
         sheet.Write(50, 110, 11, "Ship's stores Halloway & Sons\nNorthwick");
         sheet.Tabulate(50, 190, 11, {180, 100, 100, 100}, Prices, ETableLook::Lined);
         sheet.Write(330, 360, 12, "Total 168.70", "font-weight='bold'");
         sheet.Tell(50, 420, 10, 480, 5);
         sheet.Write(30, 700, 7, "Halloway & Sons, founded in Northwick in 1873", "transform='rotate(-90 30 700)'");
     },
     {.degreesAskew = 0.5}},
    {"bill with a few prices",
     [](CSheet& sheet) {
         double y = sheet.Tell(60, 100, 11, 460, 6) + 20;
         for (const auto& [what, price] : {std::pair{"Repair of the rudder", "112.00"},
                                           {"New rope", "7.25"},
                                           {"Paint and brushes", "23.80"},
                                           {"Sum", "143.05"}}) {
             sheet.Write(60, y, 11, what);
             sheet.Write(420, y, 11, price);
             y += 18;
         }
         sheet.Tell(60, y + 20, 11, 460, 9);
     }},
    {"price list without lines",
     [](CSheet& sheet) {
         sheet.Write(50, 80, 20, "Prices of this summer");
         sheet.Tabulate(50, 130, 11, {180, 100, 100, 100}, Prices, ETableLook::Open);
         sheet.Tell(50, 330, 10, 480, 8);
     }},
    {"table with lines above and below",
     [](CSheet& sheet) {
         sheet.Tell(50, 70, 10, 480, 7);
         const double end = sheet.Tabulate(50, 190, 11, {180, 100, 100, 100}, Prices, ETableLook::Open);
         sheet.Draw("<path d='M50 174h480M50 196h480M50 " + std::to_string(end - 14) +
                    "h480' stroke='black' stroke-width='0.8'/>");
         sheet.Tell(50, 370, 10, 480, 8);
     }},
    {"timetable with a dark head",
     [](CSheet& sheet) {
         sheet.Tell(50, 70, 10, 480, 5);
         sheet.Tabulate(50, 190, 10, {160, 80, 80, 80, 80},
                        "Harbour\tFerry A\tFerry B\tFerry C\tFerry D\nNorthwick\t6:05\t9:20\t12:40\t17:15\n"
                        "Gull Rock\t6:40\t9:55\t13:15\t17:50\nWestray\t7:25\t10:40\t14:00\t18:35\n"
                        "Chapel Bay\t8:10\t11:25\t14:45\t19:20\nOuter Light\t8:50\t12:05\t15:25\t20:00",
                        ETableLook::DarkHead);
     }},
    {"receipt",
     [](CSheet& sheet) {
         sheet.width = 220;
         sheet.height = 420;
         DrawReceipt(sheet, 0, 0);
     },
     {.degreesAskew = 1.5, .resolution = 200, .ink = 110, .grain = 20, .lightAtEdge = 0.7}},
    {"receipt askew",
     [](CSheet& sheet) {
         sheet.width = 260;
         sheet.height = 420;
         DrawReceipt(sheet, 30, 40);
     },
     {.degreesAskew = 7, .resolution = 200, .ink = 90, .grain = 20}},
    {"receipt on a wooden table",
     [](CSheet& sheet) {
         sheet.width = 420;
         sheet.height = 560;
         sheet.Draw(
             "<filter id='w' x='0' y='0' width='1' height='1'><feTurbulence type='fractalNoise' "
             "baseFrequency='0.004 0.15' numOctaves='3' seed='4'/><feColorMatrix values='1.2 0 0 0 -0.1 1 0 0 0 -0.15 "
             "0.8 0 0 0 -0.2 0 0 0 0 1'/></filter><rect width='420' height='560' filter='url(#w)'/>"
             "<g transform='rotate(3 210 280)'>");
         sheet.Frame(95, 80, 200, 360, "fill='#f4f2ee'");
         DrawReceipt(sheet, 100, 100);
         sheet.Draw("</g>");
     },
     {.resolution = 200, .ink = 60, .grain = 12, .lightAtEdge = 0.8}},
    {"contents with dots",
     [](CSheet& sheet) {
         sheet.Write(50, 90, 20, "Contents");
         double y = 140;
         int32_t page = 5;
         for (const char* const title :
              {"The crossing", "A map with a blue line", "The surveyor", "Sand", "Gulls and other company", "Landfall",
               "The chapel road", "What the pencil meant", "Letters from Westray", "Sources"}) {
             sheet.Write(50, y, 12, title);
             sheet.Draw("<path d='M230 " + std::to_string(y) +
                        "h250' stroke='black' stroke-width='1.2' "
                        "stroke-dasharray='1.2 4'/>");
             sheet.Write(500, y, 12, std::to_string(page));
             y += 24;
             page += 13;
         }
     }},
    {"footnotes",
     [](CSheet& sheet) {
         sheet.Tell(70, 90, 11.5, 440, 38);
         sheet.Draw("<path d='M70 640h150' stroke='black' stroke-width='0.6'/>");
         sheet.Write(70, 655, 6, "1");
         sheet.Tell(78, 658, 8.5, 430, 3);
         sheet.Write(70, 689, 6, "2");
         sheet.Tell(78, 692, 8.5, 430, 4);
         sheet.Write(290, 780, 10, "117");
     }},
    {"program",
     [](CSheet& sheet) {
         sheet.Write(60, 90, 10,
                     "def depth(channel, year):\n    \"\"\"Metres of water at low tide.\"\"\"\n"
                     "    if year < 1911 or not channel:\n        return None\n    total = 0\n"
                     "    for point in channel.points:\n        total += point.depth[year] * 0.5\n"
                     "        if point.is_rock and total > 12:\n            break\n"
                     "    return total / len(channel.points)\n\nfor year in range(1911, 1949):\n"
                     "    print(year, depth(north, year))",
                     "font-family='Liberation Mono'");
         sheet.Tell(60, 300, 11, 470, 10);
     }},
    {"small print",
     [](CSheet& sheet) {
         sheet.Write(50, 100, 12, "Conditions of carriage");
         DrawColumns(sheet, 2, 6);
     }},
    {"index in four columns",
     [](CSheet& sheet) {
         int32_t page = 3;
         for (int32_t column = 0; column < 4; ++column) {
             std::string lines;
             for (const char* const word : {"anchor",  "apples", "brass",  "captain", "chapel",  "channel", "charts",
                                            "compass", "ferry",  "gloves", "gulls",   "harbour", "horse",   "island",
                                            "lamps",   "map",    "pencil", "quay",    "rocks",   "rope",    "sand"}) {
                 lines += std::string(word) + ", " + std::to_string(page = (page * 7 + column) % 293) + "\n";
             }
             sheet.Write(50 + 128 * column, 90, 9, lines);
         }
     }},
    {"poster",
     [](CSheet& sheet) {
         sheet.Frame(0, 0, 595, 842, "fill='#f3d34a'");
         sheet.Write(60, 160, 64, "Summer fair", "font-family='Liberation Sans' font-weight='bold' fill='#a22'");
         sheet.Write(60, 250, 30, "on the old quay\nSaturday, 12 July", "fill='#234'");
         sheet.Photo(60, 340, 475, 300);
         sheet.Write(60, 700, 18, "Music, boats and fresh bread from ten o'clock", "fill='#234'");
     }},
    {"leaflet with a white box",
     [](CSheet& sheet) {
         sheet.Frame(0, 0, 595, 842, "fill='#9bc'");
         sheet.Write(60, 90, 28, "Summer on the islands", "font-weight='bold'");
         sheet.Tell(60, 120, 11, 460, 5);
         sheet.Frame(60, 220, 475, 450, "fill='white'");
         sheet.Tell(80, 260, 12, 430, 26);
         sheet.Write(60, 730, 12, "Tickets at the harbour office, 14 Quay Street");
     }},
    {"light text on dark boxes",
     [](CSheet& sheet) {
         for (const int32_t y : {60, 300, 540}) {
             sheet.Frame(50, y, 495, 50, "fill='#345'");
             sheet.Write(65, y + 32, 20, y == 60 ? "Arrival" : y == 300 ? "The chapel" : "Way back", "fill='white'");
             sheet.Tell(50, y + 75, 11, 480, 9);
         }
     }},
    {"light text on a dark page",
     [](CSheet& sheet) {
         sheet.Frame(0, 0, 595, 842, "fill='#123'");
         sheet.Write(60, 110, 24, "Night crossing", "fill='#fd8'");
         sheet.Tell(60, 150, 12, 460, 30, "fill='white'");
     }},
    {"two pages of a book",
     [](CSheet& sheet) {
         sheet.width = 842;
         sheet.height = 595;
         sheet.Draw(
             "<linearGradient id='g'><stop offset='0' stop-color='white'/><stop offset='0.5' "
             "stop-color='#666'/><stop offset='1' stop-color='white'/></linearGradient>");
         sheet.Frame(391, 0, 60, 595, "fill='url(#g)'");
         for (const int32_t x : {50, 470}) {
             sheet.Tell(x, 60, 10, 320, 38);
             sheet.Write(x + 150, 560, 9, x == 50 ? "86" : "87");
         }
     }},
    {"coloured ink on coloured paper",
     [](CSheet& sheet) {
         sheet.Frame(0, 0, 595, 842, "fill='#f6c9c0'");
         sheet.Tell(60, 100, 12, 460, 20, "fill='#2a6'");
         sheet.Tell(60, 420, 12, 460, 20, "fill='#36c'");
     }},
    {"low resolution", [](CSheet& sheet) { sheet.Tell(60, 90, 12, 460, 45); }, {.resolution = 96, .jpegQuality = 60}},
    {"poem with numbers of lines",
     [](CSheet& sheet) {
         sheet.Write(120, 90, 16, "Low water");
         for (int32_t verse = 0; verse < 6; ++verse) {
             sheet.Tell(verse % 2 == 0 ? 120 : 150, 130 + 90 * verse, 12, 200, 4);
             sheet.Write(420, 130 + 90 * verse, 9, std::to_string(5 * verse + 5));
         }
     }},
    {"drawing with names",
     [](CSheet& sheet) {
         sheet.Write(50, 70, 16, "Parts of the pump");
         sheet.DrawPicture(
             "<g fill='none' stroke='black' stroke-width='1.5'><circle cx='300' cy='300' r='110'/>"
             "<circle cx='300' cy='300' r='40'/><path d='M300 190v-80h90M190 300h-80v120M300 410v60h120"
             "M340 300h150M272 272l-80 -80'/></g><g font-size='11'><text x='395' y='114'>Outlet</text>"
             "<text x='130' y='185'>Wheel</text><text x='495' y='304'>Shaft</text><text x='95' y='436'>Inlet</text>"
             "<text x='425' y='474'>Drain</text></g>");
         sheet.Tell(50, 540, 11, 480, 12);
     }},
};

}  // namespace Bench
