#pragma once

#include "Recognition/Page/Pix.h"

namespace Recognition {

/// A word that the file of a page tells, or what stands among the words of a page.
struct CPageItem {
    enum class EKind {
        Word,
        /// A picture, a table that is known already and so on. No text runs across it.
        Thing,
        /// A line that is drawn between texts.
        Rule,
    };

    /// That of a word reaches from the highest to the lowest letter of its font, as files have it.
    VObj::CRect rect;
    EKind kind = EKind::Word;
    /// That of a word's font, in pixels; 0 if that is not known.
    double size = 0;
    /// How much room each letter takes if all take the same, as those of a typewriter do; 0 if not.
    double pitch = 0;
    /// Of all kinds, and those that are digits.
    int32_t letterCount = 0;
    int32_t digitCount = 0;
    /// Whether it may begin an item of a list.
    bool beginsItem = false;
    /// Whether it announces what stands beside it, as "Date:" does, or "--help", or "$".
    bool isLabel = false;
    /// Whether a sentence may end with it. More room than between other words may follow.
    bool endsSentence = false;
    /// Whether it is one of the points that lead to what ends their line.
    bool isLeader = false;
    /// Whether dots follow its letters right away, as those of a name whose numbers stand beside it.
    bool endsInDots = false;
    /// Whether it begins with a small letter or a bracket, as no name in a table does.
    bool goesOn = false;
    /// Whether it is a thing whose frame may have empty corners, which texts run into.
    bool isPicture = false;
};

}  // namespace Recognition
