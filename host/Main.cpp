/// The example host. It loads the library and shows one of its topics, each in a file of its own.

#include "Host.h"
#include "Memory.h"

#include <VObj/Files/SystemCalls.h>
#include <VObj/Modules/Module.h>
#include <VObj/Modules/ModuleMain.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

VOBJ_MODULE();

namespace Host {

static constinit const VObj::TError<0> NotShown{u"HOST_NOT_SHOWN", u"The output could not be written."};
static constinit const VObj::TError<1> BadArgument{
    u"HOST_BAD_ARGUMENT", u"\"%0\" says nothing that can be done. \"./run help\" lists what can."};

void RefuseArgument(VObj::CUnicodeStringView argument) {
    VObj::GenerateCheck(BadArgument, argument);
}

VObj::CUnicodeString ReadVerb(VObj::CUnicodeStringView argument) {
    VObj::CUnicodeString verb(argument);
    if (verb.ends_with(u"ize")) {
        verb[verb.size() - 2] = u's';
    }
    return verb;
}

Kavari::CKeyValue ReadPair(VObj::CUnicodeStringView argument) {
    const VObj::CUnicodeStringView key = argument.substr(0, argument.find(u'='));
    return {VObj::CUnicodeString(key),
            VObj::CUnicodeString(argument.substr(std::min(key.size() + 1, argument.size())))};
}

bool Apply(Kavari::IKeyValueConfigurable& options, const Kavari::CKeyValue& change, VObj::CUnicodeStringView prefix) {
    // A setter raises an internal error when the value is outside its range.
    return change.key.starts_with(prefix) &&
           VObj::Swallow<VObj::CInternalError>([&] { VObj::Verify(options.ApplyKeyValues({change}).empty()); });
}

VObj::CString ToText(const Kavari::CKeyValue& pair) {
    const bool isSecret = pair.key.ends_with(u"Password") && !pair.value.empty();
    return VObj::ToUtf8(pair.key) + "=" + (isSecret ? "***" : VObj::ToUtf8(pair.value));
}

void Print(const char* prefix, const Kavari::CKeyValues& pairs) {
    for (const Kavari::CKeyValue& pair : pairs) {
        std::printf("%s%s\n", prefix, ToText(pair).c_str());
    }
}

constexpr const char* Usage =
    "What can stand behind ./run:\n"
    "(nothing)               reads a small page that comes along\n"
    "options                 shows which engine options differ from their defaults\n"
    "KEY=VALUE...            changes some first\n"
    "options FILE            shows every document option in a file with its value\n"
    "                        and what else it may be\n"
    "options FILE CHANGE...  changes some, KEY=VALUE or profile=NAME, and shows what\n"
    "                        is different now\n"
    "options FILE languages  lists the languages that can be recognised\n"
    "compare FILE FILE       shows in what two such files differ\n"
    "document FOLDER         lists the pages of a document, after one of these:\n"
    "  new                   makes an empty document\n"
    "  add FILE...           makes pages from images, PDF and SVG files, or all in a\n"
    "                        folder, and the document if need be; passwords of PDF\n"
    "                        files are typed in, or lines of the standard input\n"
    "  edit PAGE rotate 90 deskew undo\n"
    "                        changes a page's picture: also invert, flip, mirror,\n"
    "                        crop, whiten, binarise\n"
    "  preview PAGE FILE     saves a small picture of a page\n"
    "  history PAGE          shows what was done to a page\n"
    "  move PAGE BEHIND      moves a page behind another one, or with 0 to the front\n"
    "  delete PAGE...\n"
    "  hold PAGE...          keeps others from changing the pages until Enter is\n"
    "                        pressed\n"
    "  recognise [PAGE]...   finds the texts of some pages or all; Ctrl-C ends it\n"
    "  synthesise [PAGE]...  finds headings, lists and so on in them, and their fonts\n"
    "  styles                shows what was found\n"
    "  export FILE [PAGE]... [--each]\n"
    "                        writes a PDF, DOCX, ODT, TXT, PNG or other file, as its\n"
    "                        name ends; or one a page\n"
    "  inject FILE.pdf [PAGE]...\n"
    "                        puts the texts into a copy of the PDF file that the\n"
    "                        pages come from\n"
    "  text [PAGE]...        shows the texts\n"
    "  words [PAGE]...       shows each word with its place and how certain it is\n"
    "  pack FILE [PAGE]...   puts pages into one file, with all that was recognised\n"
    "                        and their sources\n"
    "  unpack FILE           makes a document from such a file\n"
    "Several pages may also be written as 3-20.\n";

static void Run(CArguments arguments) {
    UseEngineOptions();
    const VObj::CUnicodeString topic = arguments.empty() ? u"" : arguments.front();
    if (topic == u"help" || (!arguments.empty() && (arguments.back() == u"--help" || arguments.back() == u"-h"))) {
        std::printf("%s", Usage);
    } else if (topic.empty()) {
        ShowSample();
    } else if (topic.find(u'=') != topic.npos) {
        ChangeEngineOptions(arguments);
    } else if (topic == u"options" && arguments.size() == 1) {
        ChangeEngineOptions({});
    } else if (topic == u"options" && arguments.size() > 1) {
        ChangeOptionsFile(arguments[1], arguments.subspan(2));
    } else if (topic == u"compare" && arguments.size() == 3) {
        CompareOptionsFiles(arguments[1], arguments[2]);
    } else if (topic == u"document" && arguments.size() > 1) {
        WorkOnDocument(arguments[1], arguments.subspan(2));
    } else {
        RefuseArgument(VObj::JoinStrings(arguments, u" "));
    }
    if (std::fflush(stdout) != 0 || std::ferror(stdout) != 0) {
        VObj::GenerateCheck(NotShown);
    }
}

/// Answers whether the step succeeded, and tells the user when it didn't.
template <class Step>
static bool Succeeds(Step&& step) {
    try {
        step();
        return true;
    } catch (const std::exception& exception) {
        std::fprintf(stderr, "error: %s\n", exception.what());
        return false;
    }
}

}  // namespace Host

int main(int argumentCount, char** arguments) {
    Host::KeepFreedMemory();
    constexpr VObj::CUnicodeStringView library = u"Kavari.Document.so";
    VObj::CArray<VObj::CUnicodeString> texts;
    std::transform(arguments + 1, arguments + argumentCount, std::back_inserter(texts),
                   VObj::SystemCalls::FromNativePath);  // most are paths
    if (!Host::Succeeds([&] { VObj::LoadModule(library); })) {
        return EXIT_FAILURE;
    }
    const bool hasSucceeded = Host::Succeeds([&] { Host::Run(texts); });
    const bool hasEnded = Host::Succeeds([&] { VObj::UnloadModule(library); });
    return hasSucceeded && hasEnded ? EXIT_SUCCESS : EXIT_FAILURE;
}
