#include "TextSamples.h"

#include "support/Bytes.h"
#include "support/Damage.h"
#include "support/Expect.h"

#include <TextLayout/IDocumentGlobalData.h>
#include <TextLayout/IPageStructure.h>
#include <TextLayout/ITextVariantsStorage.h>
#include <VObj/Archive/StoredObjects.h>

namespace TextLayout {
namespace {

using Synthesis::TParagraphExtraction;
using Tests::IdOf;

TEST(TextParagraphs, AreThoseThatOneSees) {
    using CLines = std::vector<Tests::CPrintedLine>;
    const struct {
        const char* name;
        CLines text;
        std::vector<int> lineCounts;
        /// Up to where other texts of the column go; 0 where nobody knows.
        int room = 0;
    } cases[] = {
        {"none", {}, {}},
        {"first lines are indented",
         {{u"The old clock on the wall had stopped long ago and", 40, 1000, 0},
          {u"nobody in the village knew how to mend it, and so", 0, 1000, 50},
          {u"the children learned to read the time from the sun.", 0, 1000, 100},
          {u"When summer came to an end, a stranger with a box", 40, 1000, 150},
          {u"of small brass wheels knocked at the first door.", 0, 900, 200}},
         {3, 2}},
        {"last lines are short",
         {{u"The old clock on the wall had stopped long ago and", 0, 1000, 0},
          {u"nobody in the village could mend it.", 0, 690, 50},
          {u"When summer came to an end, a stranger with a box", 0, 1000, 100},
          {u"of small brass wheels knocked at the first door, as", 0, 1000, 150},
          {u"others had done.", 0, 320, 200}},
         {2, 3}},
        {"narrower than the column",
         {{u"We expect two visits to the tower, each of them will be", 0, 1000, 0},
          {u"most effective if they are long, and that we think the", 0, 1000, 50},
          {u"best of all.", 0, 200, 100}},
         {3},
         1500},
        {"narrower than the column, with a name before the first line",
         {{u"The clock      stopped long ago on the wall and it was", 0, 1000, 0},
          {u"mended by nobody in the village that knew", 400, 1000, 50},
          {u"how to read the time.", 400, 700, 100}},
         {3},
         1500},
        {"speeches below the names of those who speak",
         {{u"Anna looks at the old clock on the wall for a while, and then at the small", 0, 1500, -50},
          {u"box in his hand.", 0, 320, 0},
          {u"ANNA", 700, 790, 100},
          {u"Don't you know that it has", 400, 930, 150},
          {u"stopped again in the night and", 400, 1010, 200},
          {u"nobody mends it?", 400, 720, 250},
          {u"PAUL", 700, 790, 350},
          {u"(looking about", 550, 830, 400},
          {u"the room)", 550, 730, 450},
          {u"The village has forgotten its", 400, 980, 500},
          {u"clock.", 400, 520, 550},
          {u"ANNA", 700, 790, 650},
          {u"Have you brought small wheels?", 400, 1010, 700},
          {u"They are all lost.", 400, 760, 750}},
         {2, 1, 3, 1, 2, 2, 1, 2}},
        {"the fields of a record in a program",
         {{u"CREATE TABLE clocks_and_wheels", 0, 800, 0},
          {u"(", 0, 15, 50},
          {u"wheel text,", 100, 360, 100},
          {u"height text,", 100, 480, 150},
          {u"maker text,", 100, 340, 200},
          {u"village text,", 100, 430, 250},
          {u"years integer", 100, 530, 300},
          {u");", 0, 30, 350}},
         {1, 1, 1, 1, 1, 1, 1, 1},
         1500},
        {"one item is longer than the others of a list",
         {{u"\u2022 How will the clock meet with", 0, 600, 0},
          {u"favour?", 40, 180, 50},
          {u"\u2022 Wheels", 0, 180, 100},
          {u"\u2022 Box", 0, 120, 150},
          {u"\u2022 Prices of small clocks", 0, 470, 200}},
         {2, 1, 1, 1},
         1500},
        {"a number below a bullet that stands further in",
         {{u"8. Which clock is the only one outside the village?", 0, 950, 0},
          {u"\u2022 a) The old clock on the wall, in the mill", 100, 1000, 50},
          {u"9. The children learned to read the time from the sun", 0, 1000, 100},
          {u"in which summer?", 0, 320, 150}},
         {1, 1, 2}},
        {"an item in brackets below shorter ones that stand further in",
         {{u"(a) The old clock on the wall had stopped", 100, 830, 0},
          {u"(b) Nobody in the village could mend it, or so", 100, 900, 50},
          {u"(2) When summer came to an end, a stranger with a box", 50, 1000, 100},
          {u"of small brass wheels knocked at the door of the mill", 0, 800, 150},
          {u"(3) The children learned to read the time from the sun", 50, 1000, 200}},
         {1, 1, 2, 1}},
        {"names before texts in a narrow column",
         {{u"Agency: Coastal Railways", 0, 700, 0},
          {u"Administration, Wolverdene.", 0, 760, 50},
          {u"Action: Notice of proposed", 0, 940, 100},
          {u"rulemaking.", 0, 330, 150}},
         {2, 2},
         1000},
        {"an example in the middle of its column",
         {{u"The old clock on the wall had stopped long ago and", 0, 1000, 0},
          {u"nobody in the village wrote", 0, 520, 50},
          {u"mend(clock,wheels(brass));", 260, 740, 100},
          {u"to the old man who had once made it.", 0, 780, 150}},
         {2, 1, 1}},
        {"two full lines far apart",
         {{u"The old clock on the wall had stopped long ago, too.", 0, 1000, 0},
          {u"Nobody in the village knew how to mend it.", 0, 800, 90}},
         {1, 1}},
        {"two full lines far apart, the first of which ends with a bracket",
         {{u"14.The clock on the wall (of the old mill, with wheels)", 0, 1000, 0},
          {u"Nobody in the village knew how to mend it.", 0, 800, 90}},
         {1, 1}},
        {"two full lines far apart, below a total",
         {{u"Net pay: 2,162", 700, 1000, 0, 54},
          {u"The old clock on the wall had stopped long ago, too.", 0, 1000, 90},
          {u"Nobody in the village knew how to mend it.", 0, 800, 180}},
         {1, 1, 1}},
        {"worn letters within a sentence seem smaller",
         {{u"The old clock on the wall had stopped long ago and", 0, 1000, 0},
          {u"nobody in the village knew how to mend it, so that", 0, 1000, 50},
          {u"the children had to learn to read the time from the", 0, 1000, 100, 34},
          {u"height of the sun above the old mill in the valley.", 0, 1000, 150}},
         {4}},
        {"notes in small letters stand closer together",
         {{u"The old clock on the wall had stopped long ago and", 0, 1000, 0},
          {u"nobody in the village knew how to mend it.", 0, 800, 54},
          {u"The children of the village learned to read the time from the height of the sun,", 0, 1000, 158, 32},
          {u"and those of other villages learned it from them.", 0, 700, 201, 32}},
         {2, 2}},
        {"a note far below an example",
         {{u"Example:", 150, 330, 0},
          {u"problem  case=4  years=3000  2000  1000", 300, 1000, 90},
          {u"(Note that only the years are numbers of this kind.)", 0, 960, 180}},
         {1, 1, 1}},
        {"most have one line",
         {{u"The old clock on the wall had stopped long ago and", 0, 1000, 0},
          {u"nobody in the village knew how to mend it.", 0, 800, 50},
          {u"The children learned to read the time from the sun.", 0, 1000, 130},
          {u"Notwithstanding all that, a stranger came.", 0, 800, 210}},
         {2, 1, 1}},
        {"rows of figures, whose gaps are all wide",
         {{u"Loaf   2.13   10   8   0   0   2   4.26", 0, 900, 0},
          {u"Rolls   2.78   12   4   0   0   8   22.24", 0, 900, 50}},
         {1, 1}},
        {"the same value in each row of a form",
         {{u"Not on file", 0, 300, 0}, {u"Not on file", 0, 300, 50}, {u"Not on file", 0, 300, 100}},
         {1, 1, 1}},
        {"a list without marks",
         {{u"small brass wheels and a box", 0, 560, 0},
          {u"oil", 0, 60, 50},
          {u"a new bell", 0, 200, 100},
          {u"ropes, ask the miller", 0, 420, 150},
          {u"one ladder", 0, 200, 200}},
         {1, 1, 1, 1, 1}},
        {"ragged lines end before words that don't fit",
         {{u"The old clock on the wall had stopped", 0, 800, 0},
          {u"notwithstanding all that the village had done", 0, 960, 50},
          {u"for it, and so children learned to read", 0, 830, 100},
          {u"extraordinarily fast from the sun alone", 0, 900, 150}},
         {4}},
        {"beside a picture",
         {{u"The old clock on the wall had stopped long ago and", 0, 1000, 0},
          {u"nobody in the village knew how to mend it, or to", 0, 1000, 50},
          {u"read the time without it on", 0, 500, 100},
          {u"a day without any sun, and", 0, 500, 150},
          {u"so the children learned it", 0, 500, 200},
          {u"from the birds and from a", 0, 500, 250},
          {u"stranger with a small box.", 0, 500, 300}},
         {7}},
        {"at the right of a picture",
         {{u"The old clock on the wall had stopped long ago and", 0, 1000, 0},
          {u"nobody in the village knew how to mend it, or to", 0, 1000, 50},
          {u"read the time on", 650, 1000, 100},
          {u"days without sun,", 650, 1000, 150},
          {u"so the children of", 650, 1000, 200},
          {u"Miller learned it", 650, 1000, 250},
          {u"from a stranger.", 650, 1000, 300}},
         {7}},
        {"contents whose page numbers stand in a column of their own",
         {{u"2.3 The clock and (its repair) . . . . . . . . . . . .", 0, 1000, 0},
          {u"2.3.1 Wheels of (brass) ones . . . . . . . . . . . .", 130, 1000, 50},
          {u"2.3.2 Wheels of (wood) ones . . . . . . . . . . . .", 130, 1000, 100}},
         {1, 1, 1}},
        {"an address at the right edge",
         {{u"Green Garden", 320, 600, 0},
          {u"12 Mill Lane", 330, 600, 50},
          {u"Oxford OX1 2AB", 250, 600, 100},
          {u"Phone 01865 123456", 160, 600, 150}},
         {1, 1, 1, 1}},
        {"a date at the right edge and a salutation",
         {{u"Monday, 20 April 2026", 620, 1000, 0}, {u"Dear parents and carers,", 0, 430, 50}},
         {1, 1}},
        {"two numbers at the right edge",
         {{u"INVOICE 2291", 300, 600, 0}, {u"DATE: FEBRUARY 6, 2025", 100, 600, 50}},
         {1, 1}},
        {"an address at the right edge with one long line",
         {{u"41 Quarry Lane", 280, 600, 0},
          {u"Sheffield S6 4HD", 250, 600, 50},
          {u"United Kingdom", 265, 600, 100},
          {u"M 0770 090 0412", 240, 600, 150},
          {u"E rowan@achterberg.example", 0, 600, 200}},
         {1, 1, 1, 1, 1}},
        {"lines at the right edge that begin with small letters, above a letter",
         {{u"Offer no. 418", 760, 1000, 0},
          {u"of 6 June 2025", 740, 1000, 50},
          {u"valid until 31 July 2025", 590, 1000, 100},
          {u"Dear Mr and Mrs Brereton, thank you very much for", 0, 980, 200},
          {u"the friendly talk in your house.", 0, 560, 250}},
         {1, 1, 1, 2}},
        {"lines that end together where others of the column go on",
         {{u"Nobody told me before last summer who pays for the", 0, 1000, 0},
          {u"Green Garden and for all that grows in there, or when", 0, 1000, 50},
          {u"it was sold.", 0, 250, 100},
          {u"Probably the papers were lost on their way to the", 0, 1000, 170},
          {u"Oxford office. I add a copy.", 0, 560, 220}},
         {3, 2},
         1200},
        {"an address in capitals",
         {{u"MR T & MRS J BRERETON", 0, 630, 0},
          {u"6 ORCHARD CLOSE", 0, 450, 50},
          {u"NETHER ALDERTON", 0, 450, 100},
          {u"SANDFORD", 0, 240, 150},
          {u"CW11 7PL", 0, 240, 200}},
         {1, 1, 1, 1, 1}},
        {"an address",
         {{u"Anna Smith", 0, 220, 0},
          {u"Station Road 47", 0, 330, 50},
          {u"London", 0, 150, 100},
          {u"anna@example.org", 0, 400, 150}},
         {1, 1, 1, 1}},
        {"an address of lines that are equally long, one of which begins with a small letter",
         {{u"Valley Ramblers", 0, 370, 0},
          {u"c/o Mr Dennis Port", 0, 360, 50},
          {u"27 Heavitree Gardens", 0, 400, 100},
          {u"Exeter EX1 3LP", 0, 280, 150}},
         {1, 1, 1, 1},
         1000},
        {"lines that each name what they tell",
         {{u"Patient: Anna Smith", 0, 480, 0},
          {u"Born on: 4 October 1952", 0, 560, 50},
          {u"Insurance: Green Garden", 0, 570, 100},
          {u"Date: 16 June", 0, 310, 150}},
         {1, 1, 1, 1}},
        {"centred lines that had room on both sides",
         {{u"between Wolfgang Reuter, 17 Maple Road, Oxford (landlord)", 100, 900, 0},
          {u"and Sabine Marquardt, 21 Maple Road, Oxford (tenant)", 130, 870, 50}},
         {1, 1},
         1000},
        {"a narrow column of names",
         {{u"Dr Fiona Mackenzie (University of", 0, 780, 0},
          {u"Stirling), Professor Ludvig Nyberg", 0, 770, 50},
          {u"(Uppsala) and Maria Teresa Gomes", 0, 790, 100},
          {u"(Lisbon) will speak about moorland birds.", 0, 940, 150},
          {u"Afterwards there will be tea in the", 0, 770, 200},
          {u"Lindsay Room.", 0, 330, 250}},
         {6},
         940},
        {"lines that end anywhere, beside a text that ends further up",
         {{u"The old clock on the wall had stopped long ago and", 0, 1000, 0},
          {u"nobody in the village knew how to mend it, so that", 0, 970, 50},
          {u"the children learned to read the time from the", 0, 920, 100},
          {u"height of the sun.", 0, 350, 150},
          {u"When summer came to an end, a stranger with a", 0, 930, 230},
          {u"box of small brass wheels knocked at the first", 0, 930, 280},
          {u"door.", 0, 100, 330}},
         {4, 3},
         1400},
        {"paragraphs of a column with few words in each line",
         {{u"New jerseys came.", 0, 310, 0},
          {u"They cost 42 pounds", 0, 380, 50},
          {u"and run small, so try", 0, 400, 100},
          {u"one on before you pay.", 0, 430, 150}},
         {1, 3},
         440},
        {"names and values that end at nearly the same place",
         {{u"Rooms 3, kitchen, bathroom", 0, 480, 0},
          {u"Floor second of four", 0, 410, 50},
          {u"Built in 1963, renovated 2019", 0, 500, 100},
          {u"Heating district heating", 0, 420, 150}},
         {1, 1, 1, 1},
         1000},
        {"two lines that had room for more",
         {{u"Present: L. Moreau, H. Abbott, S. Iyer, P. Novak", 0, 600, 0}, {u"Excused: T. Brandt", 0, 230, 50}},
         {1, 1},
         1000},
        {"two sentences that nothing but their distance tells apart",
         {{u"The old clock on the wall had stopped long ago.", 0, 1000, 0},
          {u"Nobody in the village knew how to mend it, or so", 0, 1000, 100}},
         {1, 1}},
        {"boxes to tick in lines that fill their column",
         {{u"\u2610 the old clock on the wall had stopped long ago", 0, 1000, 0},
          {u"\u2612 nobody in the village knew how to mend it, so", 0, 1000, 50}},
         {1, 1}},
        {"a formula at the beginning of a line",
         {{u"The old clock on the wall had stopped for the hours", 0, 1000, 0},
          {u"\uFFFC and nobody in the village knew how to mend it,", 0, 1000, 50}},
         {2}},
        {"a mailbox below an address that fills its line",
         {{u"Green Garden, 12 Mill Lane, Oxford OX1 2AB", 0, 900, 0},
          {u"green@garden.example", 0, 400, 50},
          {u"Whoever would like to see it should write to the", 0, 1000, 130},
          {u"green@garden.example", 0, 400, 180}},
         {1, 1, 2}},
        {"a line to sign on",
         {{u"Claims that arrive later than three months cannot be paid.", 0, 1000, 0},
          {u"Date and signature: ____________________", 0, 700, 50}},
         {1, 1}},
        {"dishes with their prices",
         {{u"Pie with mushrooms and ale..............15.80", 0, 1000, 0},
          {u"Lamb shoulder, cooked for seven hours.. . . .21.50", 0, 1000, 50},
          {u"Dumplings, spinach, hazelnuts...........14.60", 0, 1000, 100}},
         {1, 1, 1}},
        {"years of a life", {{u"since 04/2020", 0, 260, 0}, {u"08/2014 to 03/2020", 0, 380, 50}}, {1, 1}},
        {"prices far behind their dishes",
         {{u"Pie with mushrooms and ale                       15.80", 0, 1000, 0},
          {u"Lamb shoulder, cooked for seven hours            21.50", 0, 1000, 50},
          {u"Lemon tart                                        6.50", 0, 1000, 100}},
         {1, 1, 1}},
        {"prices behind their dishes, and what is in these",
         {{u"Pie of the village                               15.80", 0, 1000, 0},
          {u"with mushrooms and ale", 0, 420, 50},
          {u"Lamb shoulder                                    21.50", 0, 1000, 100},
          {u"cooked for seven hours", 0, 430, 150}},
         {1, 1, 1, 1}},
        {"entries of an index with their pages",
         {{u"G", 0, 20, 0},
          {u"glue, hide, 67", 0, 280, 50},
          {u"gouge, 43, 123", 0, 290, 100},
          {u"grain, 22, 31", 0, 270, 150},
          {u"of oak, 24", 40, 240, 200},
          {u"grindstone, 54", 0, 300, 250}},
         {1, 1, 1, 1, 1, 1}},
        {"entries of an index that refer to others",
         {{u"K", 0, 20, 0}, {u"kiln, see charcoal", 0, 330, 50}, {u"knots, 25, 33", 0, 270, 100}},
         {1, 1, 1}},
        {"names above their values",
         {{u"Your sign            Our sign", 0, 500, 0}, {u"EW-B                    HF-C", 0, 490, 50}},
         {1, 1}},
        {"names above values that begin with small letters",
         {{u"Your address            Name of the owner", 0, 900, 0},
          {u"anna@mill.example       de Lattre Anna", 0, 860, 50}},
         {1, 1}},
        {"something was left out",
         {{u"A glass of water was poured. . . . A paper was", 0, 1000, 0},
          {u"crumpled and torn; it did not sound like a fire.", 0, 1000, 50}},
         {2}},
        {"set from the right",
         {{u"Then he told them how he got lost on the way to the", 0, 1000, 0},
          {u"village, and how he went on in the dark with all the", 40, 1000, 50},
          {u"Green Lanterns after him, until a light", 240, 1000, 100},
          {u"showed him the way.", 620, 1000, 150}},
         {4}},
        {"lines that differ as little as can be",
         {{u"The bells were mended by an international", 0, 860, 0},
          {u"Reading Group of the village and tried out in", 0, 850, 50},
          {u"most of the other villages. What came out was", 0, 940, 100},
          {u"used to find out how hard the work had been, and", 0, 1000, 150},
          {u"the other ways of mending a bell were left", 0, 840, 200},
          {u"to those who know more of them than all the", 0, 900, 250},
          {u"people in the village do.", 0, 520, 300}},
         {7}},
        {"a sender beside a date and a subject",
         {{u"The House Keepers of Hameln            Hameln, the 9th of June 2026", 0, 1000, 0},
          {u"Linden Street 52 in Hameln             Our house 117, the flat 6 there", 0, 1000, 50}},
         {1, 1}},
        {"a note behind its sign",
         {{u"Note:            the old clock on the wall had stopped long ago", 0, 1000, 0},
          {u"and nobody in the village knew how to mend it.", 300, 900, 50}},
         {2}},
        {"a heading of two lines",
         {{u"Pumpkin soup with", 0, 780, 0, 80},
          {u"ginger", 0, 200, 98, 80},
          {u"A soup for the first cold evening. It takes forty", 0, 900, 150},
          {u"minutes, and most of the time the pot works alone.", 0, 900, 198},
          {u"Peel the pumpkin, cut it, and take out the seeds.", 0, 900, 246}},
         {2, 3}},
        {"apart",
         {{u"The old clock on the wall had stopped long ago and", 0, 1000, 0},
          {u"nobody in the village knew how to mend it, or to", 0, 1000, 50},
          {u"read the time without it on a day without any sun.", 0, 1000, 100},
          {u"When summer came to an end, a stranger with a box", 0, 1000, 180},
          {u"of small brass wheels knocked at the first door.", 0, 1000, 230}},
         {3, 2}},
        {"heading and items",
         {{u"The village", 0, 330, 0, 60},
          {u"Three things were known of it by those who never", 0, 1000, 60},
          {u"had been there:", 0, 300, 110},
          {u"\u2022 a clock that had stopped long ago, so that its", 0, 1000, 160},
          {u"people were late", 30, 350, 210},
          {u"\u2022 a tower", 0, 200, 260},
          {u"\u2022 the wheels of a stranger", 0, 500, 310}},
         {1, 2, 2, 1, 1}},
        {"behind an item",
         {{u"\u2022 a clock that had stopped long ago, so that its", 40, 1000, 0},
          {u"people were late on every day of the week but one", 70, 1000, 50},
          {u"Three things were known of it by those who never", 40, 1000, 100},
          {u"had been there.", 0, 300, 150}},
         {2, 2}},
        {"behind an item of one line, where others go on behind their markers",
         {{u"1. Fry the onions in a little oil until they are glassy, and", 40, 1000, 0},
          {u"stir for two minutes.", 70, 400, 50},
          {u"2. Blend the soup, and season it with salt, pepper and lime.", 40, 930, 100},
          {u"Roasted seeds go well with it. The soup tastes even better on", 0, 980, 150},
          {u"the second day.", 0, 250, 200}},
         {2, 1, 2}},
        {"items of few words in a narrow column",
         {{u"\u2022 6 June: beginners' ride to", 0, 584, 0},
          {u"Tynemouth", 50, 290, 50},
          {u"\u2022 14 June: time trial, ten", 0, 522, 100},
          {u"miles", 50, 167, 150},
          {u"\u2022 11 July: coast to coast", 0, 531, 200}},
         {2, 2, 1},
         644},
        {"items whose lines begin further out than their markers",
         {{u"2.1 The clock on the wall, and what was done for it by", 0, 1000, 0},
          {u"the village.", 80, 300, 50},
          {u"(a) Nobody in the village knew how to mend the old", 50, 1000, 100},
          {u"clock, or to read the time without it on days with no", 0, 1000, 150},
          {u"sun.", 0, 90, 200}},
         {2, 3}},
        {"items as long as their lines, and numbers that only happen to stand first",
         {{u"c. the hour on Saturday, or one of the other events", 0, 1000, 0},
          {u"d. to work or study in the library until the end of", 0, 1000, 50},
          {u"7. April when it is closed.", 30, 500, 100}},
         {1, 2}},
        {"digital pages",
         {{u"The old clock on the wall had stopped long ago and", 0, 1000, 0, 40, true},
          {u"nobody in the village knew how to mend it, or so it", 0, 1000, 50, 40, true},
          {u"seems.", 0, 110, 100, 40, true}},
         {3}},
        {"letters that are nearly all as wide as the others",
         {{u"Возможность продолжения сотрудничества", 0, 930, 0},
          {u"между предприятиями подробно описана в", 0, 1000, 50},
          {u"приложении, которое составляет важнейшую", 0, 980, 100},
          {u"часть соглашения.", 0, 400, 150}},
         {4}},
        {"paragraphs of two lines and one, where a number didn't fit any more",
         {{u"There are two ways to put it right, and each costs", 0, 950, 0},
          {u"190 pounds or more.", 0, 380, 50},
          {u"Please leave the valve alone until I come next week.", 0, 960, 124},
          {u"It is old.", 0, 200, 198}},
         {2, 1, 1}},
        {"full lines that each begin with a name",
         {{u"Delivery: nine pounds for up to fifty small plants.", 0, 990, 0},
          {u"Opening hours: from nine to four, but not on Sunday.", 0, 1000, 50}},
         {1, 1}},
        {"names before full lines that end no sentence",
         {{u"Present: Anna Brown, Carl Green, Nora Hill, Otto Lane", 0, 1000, 0}, {u"Apologies: Ida Wood", 0, 380, 50}},
         {1, 1}},
        {"a date at the end of a line",
         {{u"Bill number 2026-087      Oldtown, the 22nd of June", 0, 1000, 0},
          {u"Customer: Anna Brown, Brass Lane 46", 0, 700, 80},
          {u"Clock: of brass, from the tower", 0, 620, 130},
          {u"Dear Mrs Brown,", 0, 300, 210}},
         {1, 1, 1, 1}},
        {"broken in the middle of a page",
         {{u"would love you to join them there", 200, 800, 0}, {u"for their golden wedding", 280, 720, 50}},
         {1, 1},
         1000},
        {"items far inside their column, below a sentence",
         {{u"Name of the clock: it stands above the old square.", 100, 1000, 0},
          {u"\u2022 It has to be written in small letters.", 300, 900, 50},
          {u"\u2022 No other clock in the village has that one, of", 300, 1000, 100},
          {u"course.", 340, 480, 150}},
         {1, 1, 2}},
        {"notes",
         {{u"1 See the clock.", 0, 300, 0}, {u"2 See the tower.", 0, 300, 50}, {u"3 Ibid.", 0, 140, 100}},
         {1, 1, 1}},
        {"the rest of a sentence, whose few letters seem smaller",
         {{u"The old clock on the wall had stopped long ago and", 0, 1000, 0},
          {u"nobody in the village knew how to mend it on their", 0, 1000, 50},
          {u"own.", 0, 100, 100, 26},
          {u"When summer came to an end, a stranger with a box", 0, 1000, 150},
          {u"of small brass wheels knocked at the first door.", 0, 900, 200}},
         {3, 2}},
        {"sentences that go on with a bracket or a number",
         {{u"The old clock on the wall had stopped in the days of", 0, 1000, 0},
          {u"(or so they say) the first mayor. In the years 1920,", 0, 940, 50},
          {u"12 men had tried to mend it.", 0, 500, 100}},
         {3}},
        {"dots for words that were left out",
         {{u"We have no clock on the wall. . . . [W]e would like one", 0, 1000, 0},
          {u"that is as large as those of the other villages are.", 0, 980, 50}},
         {2}},
        {"prices behind dots, with a currency in small letters",
         {{u"Washing, cutting and drying . . . . . . . . . 120 kr", 0, 1000, 0},
          {u"Drying long hair . . . . . . . . . . . . . . . 85 kr", 0, 1000, 50}},
         {1, 1}},
        {"addresses of pages",
         {{u"www.oldclock.org", 0, 300, 0},
          {u"www.village.org", 0, 280, 50},
          {u"www.brass-wheels.org", 0, 360, 100},
          {u"www.summer.org", 0, 270, 150}},
         {1, 1, 1, 1},
         1000},
        {"an address whose lines end where the longest one does",
         {{u"Anna Brown", 0, 220, 0},
          {u"Brass Lane 46", 0, 270, 50},
          {u"35001 Oldtown", 0, 275, 100},
          {u"Netherlands", 0, 230, 150}},
         {1, 1, 1, 1}},
        {"a heading that goes on in a word far below",
         {{u"The Clock and its Repair by a Stran-", 0, 990, 0, 50},
          {u"ger with a Box of Wheels", 0, 700, 95, 50},
          {u"The old clock on the wall had stopped long ago and", 0, 1000, 200},
          {u"nobody in the village knew how to mend it.", 0, 800, 250}},
         {2, 2}},
        {"a comma in the corner of its square",
         {{u"人人生而自由在尊严和权利上一律平等他们赋有理性", 0, 1000, 0, 54},
          {u"人人有资格享受本宣言所载的一切权利和自由种族，", 0, 968, 50, 54},
          {u"人人生而自由在尊严和权利上一律平等他们赋有理性", 0, 1000, 100, 54},
          {u"人人生而自由在尊严和权利上一律平等他们赋有理性", 0, 1000, 150, 54},
          {u"人人生而自由", 0, 260, 200, 54}},
         {5}},
    };
    const auto storage = Tests::MakeTextStorage();
    for (const auto& [name, text, lineCounts, room] : cases) {
        CRecognizedText printed = Tests::Printed(text);
        printed.room = {0, 0, room, room};
        storage->SetRecognizedText(IdOf(1), std::move(printed), TParagraphExtraction::Normal);
        std::vector<int> found;
        for (const auto& paragraph : Tests::FindText(*storage, 1)->GetParagraphs()) {
            found.push_back(paragraph->GetLineCount());
        }
        EXPECT_EQ(found, lineCounts) << name;
    }
}

/// The next line of a program often begins with a small letter, where the one above reaches the edge of its column.
TEST(TextParagraphs, AreTheLinesOfPrograms) {
    const auto storage = Tests::MakeTextStorage();
    for (const bool isProgram : {true, false}) {
        std::vector<Tests::CPrintedLine> lines = {{u"mend(clock, // the one on the wall, if it has"},
                                                  {u"     wheels(brass), // as small as they come,"},
                                                  {u"     box); // the stranger has to bring it all"}};
        if (!isProgram) {
            lines = {{u"The old clock on the wall had stopped and all"},
                     {u"nobody in the village could mend it, and also"},
                     {u"the children learned to read time from others"}};
        }
        for (std::size_t i = 0; i < lines.size(); ++i) {
            lines[i].baseline = 50 * static_cast<int>(i);
            lines[i].isTyped = true;
        }
        storage->SetRecognizedText(IdOf(1), Tests::Printed(lines), TParagraphExtraction::Normal);
        EXPECT_EQ(Tests::FindText(*storage, 1)->GetParagraphs().size(), isProgram ? 3u : 1u);
    }
}

/// Those of plays and letters end early before each gap.
TEST(TextParagraphs, MayBeTypedWithGapsBetweenThem) {
    std::vector<Tests::CPrintedLine> lines = {{u"Anna looks at the clock that has stopped on the", 0, 1000, 0},
                                              {u"wall, and then at the door.", 0, 570, 50},
                                              {u"ANNA", 400, 480, 150},
                                              {u"Is it still noon?", 200, 560, 200},
                                              {u"BEN", 400, 460, 300},
                                              {u"It always is.", 200, 480, 350}};
    std::ranges::for_each(lines, [](Tests::CPrintedLine& line) { line.isTyped = line.isDigital = true; });
    CRecognizedText text = Tests::Printed(lines);
    text.fonts.resize(lines.size(), {40, false, false});
    const auto storage = Tests::MakeTextStorage();
    storage->SetRecognizedText(IdOf(1), std::move(text), TParagraphExtraction::Normal);
    EXPECT_EQ(Tests::FindText(*storage, 1)->GetParagraphs().front()->GetLineCount(), 2);
}

/// As a file tells them: a note in brackets, or the end of a form, may be set smaller from some word on.
TEST(TextParagraphs, GoOnInSmallerLettersWhereALineWasFull) {
    const auto storage = Tests::MakeTextStorage();
    for (const bool isFull : {true, false}) {
        CRecognizedText text = Tests::Printed({{u"The old clock on the wall had stopped long ago and the", 0, 1000, 0},
                                               {u"story was told by all of the", 0, isFull ? 1000 : 500, 50},
                                               {u"children who lived there then and", 0, 600, 100}});
        text.fonts = {{48, false, false}, {48, false, false}, {40, false, false}};
        storage->SetRecognizedText(IdOf(1), std::move(text), TParagraphExtraction::Normal);
        EXPECT_EQ(Tests::FindText(*storage, 1)->GetParagraphs().size(), isFull ? 1u : 2u);
    }
}

TEST(TextParagraphs, BeginWithAnotherColor) {
    CRecognizedText text = Tests::Printed(
        {{u"For members who have done the whole evening course", 0, 990, 0}, {u"First firing", 0, 240, 60}});
    const auto storage = Tests::MakeTextStorage();
    for (const bool isColored : {false, true}) {
        for (CRecognizedWord& word : text.words) {
            const bool isHeading = isColored && word.begin >= text.lines[1].begin;
            word.look.colors.ink = Kavari::CBlockColor::FromChannels(isHeading ? 170 : 30, isHeading ? 60 : 30, 25);
        }
        storage->SetRecognizedText(IdOf(1), text, TParagraphExtraction::Normal);
        EXPECT_EQ(Tests::FindText(*storage, 1)->GetParagraphs().size(), isColored ? 2u : 1u);
    }
}

TEST(TextParagraphs, MayRunToTheLeft) {
    CRecognizedText text = Tests::Printed({{u"כל בני האדם נולדו בני חורין ושווים בערכם ובזכויותיהם", 40, 1000, 0},
                                           {u"כולם חוננו בתבונה ובמצפון לפיכך חובה עליהם לנהוג איש", 0, 1000, 50},
                                           {u"ברעהו ברוח של אחווה", 0, 400, 100},
                                           {u"כל אדם זכאי לזכויות ולחרויות שנקבעו בהכרזה זו ללא", 40, 1000, 150},
                                           {u"הפליה כלשהי מטעמי גזע צבע מין לשון דת דעה פוליטית", 0, 1000, 200}});
    const auto mirror = [](auto& found) {
        if (!found.rect.IsEmpty()) {
            found.rect = {1000 - found.rect.right, found.rect.top, 1000 - found.rect.left, found.rect.bottom};
        }
    };
    std::ranges::for_each(text.lines, mirror);
    std::ranges::for_each(text.chars, mirror);
    const auto storage = Tests::MakeTextStorage();
    storage->SetRecognizedText(IdOf(1), text, TParagraphExtraction::Normal);
    const CParagraphs paragraphs = Tests::FindText(*storage, 1)->GetParagraphs();
    ASSERT_EQ(paragraphs.size(), 2u);
    EXPECT_EQ(paragraphs[0]->GetLineCount(), 3);
}

TEST(TextParagraphs, CanKeepTheGapsOfLinesAsBlanks) {
    const auto storage = Tests::MakeTextStorage();
    storage->SetRecognizedText(IdOf(1), Tests::Recognized({{u"a   b?", 20, 0}, {u"cc dd", 0, 30}}),
                               TParagraphExtraction::SpaceFormatted);
    EXPECT_EQ(Tests::TextOf(*storage, 1), "  a   b?|cc dd");
    const auto text = Tests::FindText(*storage, 1);
    EXPECT_EQ(text->GetRecognized(0, 6).rect, (VObj::CRect{60, 0, 70, 20}));
    EXPECT_TRUE(text->GetParagraphs()[0]->params.At(7).isSuspicious);
}

TEST(TextStyles, AreThereFromTheStartAndSurviveDamage) {
    const auto data = VObj::CreateObject<IDocumentGlobalData>(u"Text.DocumentGlobalData");
    const VObj::CPtr<IStyleCollection> styles = data->GetStyles();
    const auto plain = styles->FindCharacterStyle(styles->GetDefaultStyleId());
    ASSERT_TRUE(plain);
    EXPECT_TRUE(plain->IsPlain());
    EXPECT_NE(styles->GetAt(0).name, u"");
    EXPECT_INTERNAL_ERROR(styles->AddParagraphStyle(styles->GetAt(0)));
    EXPECT_INTERNAL_ERROR(styles->AddCharacterStyle({IdOf(2), IdOf(1), {}, {}}));

    CParagraphStyle heading{IdOf(1), u"Mine", EStyleRole::Heading, 2, {}};
    heading.params.size = 280;
    styles->AddParagraphStyle(heading);
    styles->AddCharacterStyle({IdOf(2), IdOf(1), heading.params, {ECharParam::Size}});
    data->SetLegacyValue(-5);
    data->SetRunningTitles({{u"chapter", false, 80000, 180}});
    const auto loaded = VObj::CreateObject<IDocumentGlobalData>(u"Text.DocumentGlobalData");
    const VObj::CPtr<IStyleCollection> loadedStyles = loaded->GetStyles();
    VObj::CopyObject(*data, *loaded);
    EXPECT_EQ(loadedStyles, loaded->GetStyles());
    EXPECT_EQ(loadedStyles->FindParagraphStyle(IdOf(1)), heading);
    EXPECT_EQ(loadedStyles->FindCharacterStyle(IdOf(2))->paragraphStyle, IdOf(1));
    EXPECT_EQ(loaded->GetLegacyValue(), -5);
    EXPECT_EQ(loaded->GetRunningTitles(), data->GetRunningTitles());
    Tests::ExpectSurvivesDamage(VObj::StoredBytes(*data), [&](VObj::CArchive& archive) {
        loaded->Serialize(archive);
        ASSERT_TRUE(loadedStyles->FindParagraphStyle(loadedStyles->GetDefaultStyleId()));
    });
}

TEST(TextStyles, AreReplacedAllOrNone) {
    const auto data = VObj::CreateObject<IDocumentGlobalData>(u"Text.DocumentGlobalData");
    const VObj::CPtr<IStyleCollection> styles = data->GetStyles();
    const CParagraphStyle plain = styles->GetAt(0);
    const CParagraphStyle heading{IdOf(1), u"", EStyleRole::Heading, 1, {}};
    EXPECT_INTERNAL_ERROR(styles->SetStyles({heading}, {}));
    EXPECT_INTERNAL_ERROR(styles->SetStyles({plain, heading, heading}, {}));
    EXPECT_INTERNAL_ERROR(styles->SetStyles({plain}, {{IdOf(2), IdOf(1), {}, {}}}));
    EXPECT_EQ(styles->GetCount(), 1);
    styles->SetStyles({heading, plain}, {{IdOf(2), IdOf(1), {}, {}}});
    EXPECT_EQ(styles->GetAt(0), heading);
    EXPECT_EQ(styles->GetCharacterStyles().size(), 1u);
}

TEST(TextStyles, LoadTheFirstForm) {
    const VObj::CBytes stored = Tests::Bytes(
        "00070000000000000002000000AA9A4F10CEE47643A4DE5A1AD40CBFC8287B00310030003400460039004100410041002D00"
        "45003400430045002D0034003300370036002D0041003400440045002D003500410031004100440034003000430042004600"
        "430038007D007C00310000000000FFFFFFFF00000000000000000000000000000000000000000000000000E8030000000000"
        "00000000FFFFFFFEFFFFFFFE0001000000000000000000000000000000044D0069006E006500020000000200000000000000"
        "000000000000000000000000001801000000000000E803000000000000000000FFFFFFFEFFFFFFFE00010000000200000000"
        "0000000000000000000000010000000000000000000000000000000000000000000000000000000000000000180100000000"
        "0000E803000000000000000000FFFFFFFEFFFFFFFE00000404000000");
    const auto data = VObj::CreateObject<IDocumentGlobalData>(u"Text.DocumentGlobalData");
    data->SetRunningTitles({{}});
    VObj::LoadStoredBytes(*data, stored, u"old");
    EXPECT_EQ(data->GetLegacyValue(), 7);
    EXPECT_EQ(data->GetStyles()->FindParagraphStyle(IdOf(1))->params.size, 280);
    EXPECT_EQ(data->GetStyles()->FindCharacterStyle(IdOf(2))->overridden, CCharParamSet{ECharParam::Size});
    EXPECT_TRUE(data->GetRunningTitles().empty());
}

TEST(PageStructure, KnowsWhichParagraphsStandOutsideTheFlow) {
    const auto storage = Tests::MakeTextStorage();
    storage->SetRecognizedText(IdOf(1), Tests::Recognized({{u"title"}, {u"text", 0, 40}}),
                               TParagraphExtraction::SingleLines);
    const auto text = Tests::FindText(*storage, 1);
    const auto structure = VObj::CreateObject<IPageStructure>(u"Text::PageStructure");
    structure->Bind(storage, VObj::CreateObject<IDocumentGlobalData>(u"Text.DocumentGlobalData"));
    const CStructureEntry entry{IdOf(1), {{0, 0, 50, 20}}};
    structure->SetContent({{{{{entry}}}}, {}, {}});
    EXPECT_TRUE(entry.Includes(*text->GetParagraphs()[0]));
    EXPECT_FALSE(entry.Includes(*text->GetParagraphs()[1]));
    EXPECT_EQ(structure->Find(IdOf(1)), std::nullopt);
    text->Replace(1, 0, 4, u"");
    EXPECT_EQ(structure->Find(IdOf(1)), (CStructurePlace{0, 0, 0}));
}

TEST(PageStructure, LeavesOutTextsThatAreGone) {
    const auto storage = Tests::MakeTextStorage();
    storage->SetBarcodeText(IdOf(1), u"1");
    storage->SetBarcodeText(IdOf(2), u"2");
    const auto structure = VObj::CreateObject<IPageStructure>(u"Text::PageStructure");
    structure->SetPage({4});
    structure->SetContent({{{{{{IdOf(1), {{0, 0, 1, 1}}}}, {{IdOf(2), {}}}}}}, {}, {{IdOf(1), {}}}});
    EXPECT_INTERNAL_ERROR(structure->Find(IdOf(1)));

    const auto copy = VObj::As<IPageStructure>(VObj::DuplicateObject(*structure));
    EXPECT_EQ(copy->GetPage(), Kavari::CStoredPageId{4});
    const int32_t references = storage->GetReferenceCount();
    copy->Bind(storage, VObj::CreateObject<IDocumentGlobalData>(u"Text.DocumentGlobalData"));
    EXPECT_EQ(storage->GetReferenceCount(), references + 1);
    EXPECT_EQ(copy->Find(IdOf(2)), (CStructurePlace{0, 1, 0}));
    storage->RemoveElement(IdOf(1));
    EXPECT_EQ(copy->Find(IdOf(1)), std::nullopt);
    EXPECT_TRUE(copy->GetContent().trailing.empty());
    copy->Detach();
    EXPECT_FALSE(copy->IsReady());
    Tests::ExpectSurvivesDamage(VObj::StoredBytes(*structure),
                                [&](VObj::CArchive& archive) { copy->Serialize(archive); });
}

TEST(TextVariants, SurviveDamage) {
    const auto variants = VObj::CreateObject<ITextVariantsStorage>(u"Text.TextVariantsStorageClass");
    variants->SetReadings(IdOf(1), {{{0, u"a", 50}}, {{0, u"ab", 40}}});
    variants->SetReadings(IdOf(2), {{{0, u"a", 50}}, {}});
    variants->SetReadings(IdOf(2), {});
    const auto copy = VObj::As<ITextVariantsStorage>(VObj::DuplicateObject(*variants));
    EXPECT_EQ(copy->GetReadings(IdOf(1)), variants->GetReadings(IdOf(1)));
    EXPECT_TRUE(copy->GetReadings(IdOf(2)).IsEmpty());
    Tests::ExpectSurvivesDamage(VObj::StoredBytes(*variants),
                                [&](VObj::CArchive& archive) { copy->Serialize(archive); });
}

}  // namespace
}  // namespace TextLayout
