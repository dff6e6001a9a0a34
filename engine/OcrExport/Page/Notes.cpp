#include "OcrExport/Page/Notes.h"

#include "OcrExport/Page/Flow.h"
#include "OcrExport/Page/Lists.h"

#include <TextLayout/Letters.h>

#include <set>

namespace OcrExport {

namespace {

/// The mark that a note begins with, and what follows it: "7 ", "7) " or "* ". Its length is 0 without one.
struct CNoteMark {
    VObj::CUnicodeString text;
    int32_t length = 0;
};

CNoteMark FindMark(const CParagraph& paragraph) {
    constexpr VObj::CUnicodeStringView digits = u"0123456789";
    constexpr VObj::CUnicodeStringView signs = u"*\u2020\u2021\u00A7";
    const VObj::CUnicodeString text = paragraph.GetText();
    const VObj::CUnicodeStringView kind = !text.empty() && digits.find(text[0]) != digits.npos ? digits : signs;
    std::size_t end = std::min(text.find_first_not_of(kind), text.size());
    constexpr std::size_t longest = 3;
    if (end == 0 || end > longest) {
        return {};
    }
    CNoteMark mark{text.substr(0, end), 0};
    end = std::min(text.find_first_not_of(u".) ", end), text.size());
    mark.length = static_cast<int32_t>(end);
    return end < text.size() ? mark : CNoteMark();
}

CRun* FindReference(CPage& page, const VObj::CUnicodeString& mark) {
    for (CBlock& block : page.blocks) {
        if (block.isAside || block.isRunningTitle) {
            continue;
        }
        for (CParagraph& paragraph : block.paragraphs) {
            const auto found = std::ranges::find_if(paragraph.runs, [&](const CRun& run) {
                const VObj::CUnicodeStringView text = VObj::Trim(run.text);
                return run.note == nullptr && run.params.isSuperscript && text.substr(0, text.find(u')')) == mark;
            });
            if (found != paragraph.runs.end()) {
                return &*found;
            }
        }
    }
    return nullptr;
}

/// No text has these signs right behind its words as often as notes, nor a question right behind a full stop.
bool IsSpoiledMark(VObj::CUnicodeStringView text, std::size_t place) {
    constexpr VObj::CUnicodeStringView signs = u"\u2122\u00AE\u00B0";
    const char16_t before = place > 0 ? text[place - 1] : u' ';
    return (signs.find(text[place]) != signs.npos && TextLayout::IsSmallLetter(before)) ||
           (text[place] == u'?' && before == u'.');
}

/// What a scan has read for the raised number of a note, if it can be only one place; it becomes a run of its own.
CRun* FindSpoiledReference(CPage& page) {
    CParagraph* own = nullptr;
    std::size_t index = 0;
    std::size_t place = 0;
    int32_t count = 0;
    const auto look = [&](CParagraph& paragraph) {
        for (std::size_t i = 0; i < paragraph.runs.size(); ++i) {
            const VObj::CUnicodeString& text = paragraph.runs[i].text;
            for (std::size_t at = 0; at < text.size(); ++at) {
                if (IsSpoiledMark(text, at)) {
                    own = &paragraph;
                    index = i;
                    place = at;
                    ++count;
                }
            }
        }
    };
    for (CBlock& block : page.blocks) {
        if (!block.isAside && !block.isRunningTitle) {
            std::ranges::for_each(block.paragraphs, look);
        }
    }
    if (count != 1) {
        return nullptr;
    }
    const CRun whole = own->runs[index];
    VObj::CArray<CRun> parts(3, whole);
    parts[0].text.resize(place);
    parts[1].text = whole.text.substr(place, 1);
    parts[2].text.erase(0, place + 1);
    const auto run = own->runs.erase(own->runs.begin() + static_cast<std::ptrdiff_t>(index));
    return &*(own->runs.insert(run, parts.begin(), parts.end()) + 1);
}

/// Whether a number has all figures of another one, in their order, and more.
bool HasFiguresOf(VObj::CUnicodeStringView number, VObj::CUnicodeStringView part) {
    std::size_t found = 0;
    for (const char16_t figure : number) {
        found += found < part.size() && part[found] == figure ? 1 : 0;
    }
    return !part.empty() && found == part.size() && part.size() < number.size();
}

/// A scan may have lost a figure of a raised number. What is left belongs to the note if no other one has that mark,
/// and only one place can be it.
CRun* FindRestOfReference(CPage& page, const VObj::CUnicodeString& mark, const std::set<VObj::CUnicodeString>& marks) {
    CRun* reference = nullptr;
    int32_t count = 0;
    for (CBlock& block : page.blocks) {
        for (CParagraph& paragraph : block.paragraphs) {
            for (CRun& run : paragraph.runs) {
                const VObj::CUnicodeString rest(VObj::Trim(run.text));
                if (!block.isAside && !block.isRunningTitle && run.note == nullptr && run.params.isSuperscript &&
                    !marks.contains(rest) && HasFiguresOf(mark, rest)) {
                    reference = &run;
                    ++count;
                }
            }
        }
    }
    return count == 1 ? reference : nullptr;
}

/// Whether a note's number may be the next one. Others only begin a line, as that of a page does.
bool Follows(const VObj::CUnicodeString& mark, const VObj::CUnicodeString& last) {
    const auto number = VObj::Value<int32_t>(mark);
    return !number || *number == VObj::Value<int32_t>(last).value_or(0) + 1;
}

/// Marks that are raised further than others may have become texts of their own, right before the first line.
void TakeLoneMarks(CPage& page) {
    for (CBlock& block : page.blocks) {
        for (CParagraph& paragraph : block.paragraphs) {
            if (!block.isAside || paragraph.role != TextLayout::EStyleRole::Footnote ||
                FindMark(paragraph).length > 0) {
                continue;
            }
            const VObj::CRect& line = paragraph.lines.front().rect;
            const auto isMark = [&](const CBlock& other) {
                const VObj::CRect& rect = other.rect;
                const int32_t gap = line.left - rect.right;
                if (!IsPlainText(other) || other.isAside || other.paragraphs.size() != 1 || gap < 0 ||
                    gap >= line.bottom - line.top || rect.top >= line.bottom || rect.bottom <= line.top) {
                    return false;
                }
                const VObj::CUnicodeString text = other.paragraphs.front().GetText();
                return !text.empty() && std::ranges::all_of(text, TextLayout::IsDigit);
            };
            const auto mark = std::ranges::find_if(page.blocks, isMark);
            if (mark != page.blocks.end()) {
                paragraph.runs.insert(paragraph.runs.begin(), mark->paragraphs.front().runs.front());
                paragraph.runs.front().text += u' ';
                mark->paragraphs.clear();
            }
        }
    }
}

/// The paragraphs that begin with the mark of a note.
VObj::CArray<CParagraph*> FindMarked(CPage& page) {
    VObj::CArray<CParagraph*> marked;
    for (CBlock& block : page.blocks) {
        for (CParagraph& paragraph : block.paragraphs) {
            if (block.isAside && paragraph.role == TextLayout::EStyleRole::Footnote && FindMark(paragraph).length > 0) {
                marked.push_back(&paragraph);
            }
        }
    }
    return marked;
}

/// A scan may have spoiled the number of a note, but not the one in the text. It is that of the missing note. Longer
/// numbers are those of pages.
void CorrectMarks(CPage& page) {
    const VObj::CArray<CParagraph*> marked = FindMarked(page);
    VObj::CUnicodeString last;
    for (CParagraph* const note : marked) {
        const CNoteMark mark = FindMark(*note);
        const VObj::CUnicodeString next =
            VObj::FromUtf8(std::to_string(VObj::Value<int32_t>(last).value_or(INT16_MAX) + 1));
        const auto isNext = [&](const CParagraph* other) { return FindMark(*other).text == next; };
        last = mark.text;
        if (mark.text.size() <= next.size() && std::ranges::none_of(marked, isNext) &&
            FindReference(page, mark.text) == nullptr && FindReference(page, next) != nullptr) {
            RemoveBeginning(note->runs, mark.length);
            note->runs.front().text.insert(0, next + u' ');
            last = next;
        }
    }
}

/// Powers stand behind figures and single letters.
bool EndsInWord(VObj::CUnicodeStringView text) {
    return text.size() > 1 && !TextLayout::IsDigit(text.back()) && text[text.size() - 2] != u' ';
}

/// The raised numbers in the main text that no note has. Small ones may be powers of units.
VObj::CArray<VObj::CUnicodeString> FindMissing(const CPage& page, const VObj::CArray<CParagraph*>& notes) {
    constexpr int32_t highestPower = 3;
    VObj::CArray<VObj::CUnicodeString> missing;
    for (const CBlock& block : page.blocks) {
        for (const CParagraph& paragraph : block.paragraphs) {
            VObj::CUnicodeStringView before;
            for (const CRun& run : paragraph.runs) {
                const VObj::CUnicodeString number(VObj::Trim(run.text));
                const auto isOwn = [&](const CParagraph* note) { return FindMark(*note).text == number; };
                if (!block.isAside && !block.isRunningTitle && run.params.isSuperscript && EndsInWord(before) &&
                    std::ranges::all_of(number, TextLayout::IsDigit) &&
                    VObj::Value<int32_t>(number).value_or(0) > highestPower && std::ranges::none_of(notes, isOwn)) {
                    missing.push_back(number);
                }
                before = run.text;
            }
        }
    }
    return missing;
}

/// A scan may have made a star of a note's small number. Nothing else on the page has one then.
void CorrectStar(CPage& page) {
    const VObj::CArray<CParagraph*> marked = FindMarked(page);
    const auto note = std::ranges::find_if(marked, [](const CParagraph* each) { return FindMark(*each).text == u"*"; });
    if (note == marked.end()) {
        return;
    }
    std::ptrdiff_t starCount = 0;
    ForEachText(page.blocks, [&](const CBlock& block) {
        for (const CParagraph& paragraph : block.paragraphs) {
            starCount += std::ranges::count_if(paragraph.GetText(),
                                               [](char16_t letter) { return letter == u'*' || letter == u'\u2217'; });
        }
    });
    const VObj::CArray<VObj::CUnicodeString> missing = FindMissing(page, marked);
    if (starCount == 1 && missing.size() == 1) {
        RemoveBeginning((*note)->runs, FindMark(**note).length);
        (*note)->runs.front().text.insert(0, missing.front() + u' ');
    }
}

/// Whether most notes have their mark in the text, too. Where a scan has spoiled the marks, some notes at the foot of
/// the page and the others in the text would be out of order.
bool HaveReferences(CPage& page) {
    const VObj::CArray<CParagraph*> marked = FindMarked(page);
    const auto missing = std::ranges::count_if(
        marked, [&](const CParagraph* note) { return FindReference(page, FindMark(*note).text) == nullptr; });
    return missing < 2 || std::ssize(marked) > 2 * missing;  // one may only begin a line with a number
}

/// Takes them out of their blocks.
void MoveNotes(CPage& page) {
    std::set<VObj::CUnicodeString> marks;
    std::ranges::for_each(FindMarked(page), [&](const CParagraph* each) { marks.insert(FindMark(*each).text); });
    std::shared_ptr<CNote> note;
    int32_t bottom = 0;
    for (CBlock& block : page.blocks) {
        if (!block.isAside) {
            continue;
        }
        VObj::CArray<CParagraph> left;
        // Wide blanks may have divided the lines of a note.
        note = block.rect.top - bottom < page.resolution / 8 ? note : nullptr;
        bool isCut = note != nullptr;
        for (CParagraph& paragraph : block.paragraphs) {
            const bool isNote = paragraph.role == TextLayout::EStyleRole::Footnote;
            const CNoteMark mark = isNote ? FindMark(paragraph) : CNoteMark();
            CRun* reference = mark.length > 0 ? FindReference(page, mark.text) : nullptr;
            const bool isRead = !paragraph.lines.empty() &&  // files tell their words for certain
                                std::ranges::any_of(paragraph.lines.front().words,
                                                    [](const CWord& word) { return word.confidence < 100; });
            if (reference == nullptr && isRead && mark.length > 0 && TextLayout::IsDigit(mark.text.front())) {
                reference = FindRestOfReference(page, mark.text, marks);
                reference = reference != nullptr ? reference : FindSpoiledReference(page);
            }
            if (reference != nullptr) {
                note = std::make_shared<CNote>();
                note->mark = mark.text;
                reference->note = note;
                RemoveBeginning(paragraph.runs, mark.length);
            } else if (mark.length > 0 && (note == nullptr || Follows(mark.text, note->mark))) {
                note = nullptr;
            } else if (isNote && note != nullptr && (isCut || mark.length > 0)) {
                Join(note->paragraphs.back(), paragraph);
                continue;
            }
            isCut = false;
            (isNote && note != nullptr ? note->paragraphs : left).push_back(std::move(paragraph));
        }
        block.paragraphs = std::move(left);
        bottom = block.rect.bottom;
    }
}

/// Whether several lines stand apart below the notes, as those of an address at the foot of a letter. Programs would
/// put the notes below these, and leave a gap where they were.
bool HaveTextBelow(CPage& page) {
    constexpr std::size_t several = 3;
    int32_t bottom = 0;
    for (const CParagraph* const note : FindMarked(page)) {
        bottom = std::max(bottom, note->lines.back().rect.bottom);
    }
    std::size_t count = 0;
    for (const CBlock& block : page.blocks) {
        if (!block.isRunningTitle && block.rect.top >= bottom + page.resolution / 8) {
            count += block.content == EContent::Table ? block.rows.size() - 1 : 0;
            std::ranges::for_each(block.paragraphs, [&](const auto& paragraph) { count += paragraph.lines.size(); });
        }
    }
    return count >= several;
}

/// Programs that show notes draw the line above them, too. Room for longer notes may lie between.
void EraseLinesAboveNotes(CPage& page) {
    VObj::CArray<VObj::CRect> notes;
    VObj::CArray<VObj::CRect> others;  // but for lines, which may be double
    for (const CBlock& block : page.blocks) {
        if (block.isAside && block.paragraphs.empty()) {
            notes.push_back(block.rect);
        }
        if (!block.IsLevelLine()) {
            others.push_back(block.rect);
        }
    }
    const auto isRightAbove = [&](const VObj::CRect& line, const VObj::CRect& note) {
        const VObj::CRect between{line.left, line.bottom, line.right, note.top};
        return note.top >= line.bottom && note.top - line.bottom < page.resolution &&
               std::ranges::none_of(others, [&](const VObj::CRect& other) { return Touches(other, between); });
    };
    std::erase_if(page.blocks, [&](const CBlock& block) {
        return block.IsLevelLine() &&
               std::ranges::any_of(notes, [&](const VObj::CRect& note) { return isRightAbove(block.rect, note); });
    });
}

}  // namespace

void AttachNotes(CPage& page) {
    TakeLoneMarks(page);
    CorrectMarks(page);
    CorrectStar(page);
    int32_t foot = 0;
    for (const CBlock& block : page.blocks) {
        foot = std::max(foot, block.isAside ? block.rect.bottom : 0);
    }
    const bool isFoot = 4 * foot >= 3 * page.size.height && !HaveTextBelow(page);  // others are those of a table
    if (isFoot && HaveReferences(page)) {
        MoveNotes(page);
    }
    EraseLinesAboveNotes(page);
    EraseEmptyTexts(page);
}

}  // namespace OcrExport
