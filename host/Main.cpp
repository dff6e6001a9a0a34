/// The example host. It loads the library and shows one of its topics, each in a file of its own.

#include "Host.h"

#include <VObj/Modules/Module.h>
#include <VObj/Modules/ModuleMain.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

VOBJ_MODULE();

namespace Host {

Kavari::CKeyValue ReadPair(VObj::CUnicodeStringView argument) {
    const VObj::CUnicodeStringView key = argument.substr(0, argument.find(u'='));
    return {VObj::CUnicodeString(key),
            VObj::CUnicodeString(argument.substr(std::min(key.size() + 1, argument.size())))};
}

void Print(const char* prefix, const Kavari::CKeyValues& pairs) {
    for (const auto& [key, value] : pairs) {
        const bool isSecret = key.ends_with(u"Password");
        std::printf("%s%s=%s\n", prefix, VObj::ToUtf8(key).c_str(), isSecret ? "***" : VObj::ToUtf8(value).c_str());
    }
}

constexpr const char* Usage =
    "kavari-host [KEY=VALUE]...              changes the engine options\n"
    "kavari-host options FILE [CHANGE]...    changes document options in a file: KEY=VALUE or profile=NAME\n"
    "kavari-host compare FILE FILE           shows in what two such files differ\n"
    "kavari-host document FOLDER             lists the pages of a document, after one of these:\n"
    "    add FILE...                         makes a page from each file\n"
    "    move PAGE BEHIND                    moves a page behind another one, or with 0 to the front\n"
    "    delete PAGE...\n"
    "    hold PAGE...                        keeps others from changing the pages until Enter is pressed\n";

static void Run(CArguments arguments) {
    const VObj::CUnicodeString topic = arguments.empty() ? u"" : arguments.front();
    const auto isChange = [](const VObj::CUnicodeString& argument) { return argument.find(u'=') != argument.npos; };
    if (topic == u"options" && arguments.size() > 1) {
        ChangeOptionsFile(arguments[1], arguments.subspan(2));
    } else if (topic == u"compare" && arguments.size() == 3) {
        CompareOptionsFiles(arguments[1], arguments[2]);
    } else if (topic == u"document" && arguments.size() > 1) {
        WorkOnDocument(arguments[1], arguments.subspan(2));
    } else if (std::ranges::all_of(arguments, isChange)) {
        ChangeEngineOptions(arguments);
    } else {
        std::printf("%s", Usage);
    }
}

}  // namespace Host

int main(int argumentCount, char** arguments) {
    const bool hasSucceeded = VObj::WarnAndContinue([&] {
        VObj::CArray<VObj::CUnicodeString> texts;
        std::transform(arguments + 1, arguments + argumentCount, std::back_inserter(texts), VObj::FromUtf8);
        VObj::LoadModule(u"Kavari.Document.so");
        Host::Run(texts);
        VObj::UnloadModule(u"Kavari.Document.so");
    });
    return hasSucceeded ? EXIT_SUCCESS : EXIT_FAILURE;
}
