#pragma once

#include "Recognition/Texts/ReadWord.h"

/// The engine leaves out letters, or only where they stand. What it lost is found in the ink, and added in its order to
/// the letters or the shapes of a word that runs to the right.
namespace Recognition {

/// The shapes of a word whose frame begins too early, with a piece of the last word, and ends too early: they lie
/// between the words beside it.
void TakeShapesBetween(CReadWord& word);

/// The shape of a letter that the engine has read before a word: "A machine" is "Amachine" then.
void AddLostInitial(CReadWord& word);

/// The shape of one behind a word: "on a" is "ona" then.
void AddLostEnd(CReadWord& word);

/// The minus that the engine has read together with the first figure of an amount.
void AddLostMinus(CReadWord& word);

/// Points and commas of numbers, which are so small.
void AddLostMarks(CReadWord& word);

/// The figure of "m\u00B3".
void AddLostRaised(CReadWord& word);

/// The small letter of "3.\u00BA" and "1.\u00AA" is lost or taken for others, also together with its point.
void FindOrdinals(CReadWord& word);

/// An apostrophe that nearly touches a letter, as in "needn\u2019t".
void AddLostApostrophe(CReadWord& word);

}  // namespace Recognition
