#include "OcrExport/Files/Programs.h"

#include <VObj/Errors/Exceptions.h>
#include <VObj/Errors/ExportErrors.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>
#include <VObj/Files/TempFile.h>

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

namespace OcrExport {

namespace FileSystem = VObj::FileSystem;

namespace {

/// What a program prints; only what goes wrong is of interest. It lies in memory, since a full disk is what goes wrong
/// most.
class CMessages {
public:
    CMessages() : descriptor(memfd_create("messages", MFD_CLOEXEC)) {
        if (descriptor < 0) {
            throw VObj::CMemoryException();
        }
    }
    CMessages(const CMessages&) = delete;
    CMessages& operator=(const CMessages&) = delete;
    ~CMessages() { close(descriptor); }

    int GetDescriptor() const noexcept { return descriptor; }
    VObj::CString GetFirstLine() const {
        VObj::CString said(1000, '\0');
        said.resize(static_cast<std::size_t>(std::max<ssize_t>(pread(descriptor, said.data(), said.size(), 0), 0)));
        const std::size_t begin = std::min(said.find_first_not_of("* \n"), said.size());
        return said.substr(begin, said.find('\n', begin) - begin);
    }

private:
    const int descriptor;
};

/// Empty when there is none.
VObj::CString FindProgram(const VObj::CString& name) {
    const char* const path = std::getenv("PATH");
    for (const VObj::CUnicodeString& folder :
         VObj::SplitString(VObj::SystemCalls::FromNativePath(path != nullptr ? path : "/usr/bin:/bin"), u":")) {
        const VObj::CString program = VObj::SystemCalls::NativePath(folder) + "/" + name;
        if (folder.starts_with(u'/') && access(program.c_str(), X_OK) == 0) {
            return program;
        }
    }
    return {};
}

/// All of a child between its birth and the program. It shares the memory of this process, so it makes system calls and
/// nothing else.
struct CStart {
    const char* program;
    char* const* arguments;
    const char* folder;
    int messages;
    pid_t parent;

    int Run() const {
        // Ctrl-C reaches the whole group in front, and only the host may answer that.
        setpgid(0, 0);
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        const int nothing = open("/dev/null", O_RDWR | O_CLOEXEC);
        if (getppid() != parent || chdir(folder) != 0 || nothing < 0) {
            return errno;
        }
        dup2(nothing, STDIN_FILENO);
        dup2(messages, STDOUT_FILENO);
        dup2(messages, STDERR_FILENO);
        sigset_t none;
        sigemptyset(&none);
        sigprocmask(SIG_SETMASK, &none, nullptr);
        execv(program, arguments);
        return errno;
    }
};

/// Signals wait meanwhile: their handlers would run in the child as well.
pid_t Start(const CStart& start) {
    sigset_t all;
    sigset_t usual;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &usual);
    volatile int error = 0;
    const pid_t child = vfork();
    if (child == 0) {
        error = start.Run();
        _exit(EXIT_FAILURE);
    }
    const int failure = child < 0 ? errno : error;
    pthread_sigmask(SIG_SETMASK, &usual, nullptr);
    if (failure != 0) {
        if (child > 0) {
            waitpid(child, nullptr, 0);
        }
        VObj::SystemCalls::Raise(failure, VObj::SystemCalls::FromNativePath(start.program));
    }
    return child;
}

/// A host may have its own way to wait for children; then nobody knows how this one ended.
bool HasFailed(pid_t child) {
    int status = 0;
    while (waitpid(child, &status, 0) < 0) {
        if (errno != EINTR) {
            return false;
        }
    }
    return status != 0;
}

}  // namespace

CPrograms::CPrograms(VObj::CUnicodeStringView package, const VObj::CArray<VObj::CString>& names,
                     VObj::CUnicodeStringView besideFile) {
    for (const VObj::CString& name : names) {
        const VObj::CString program = FindProgram(name);
        if (program.empty()) {
            VObj::GenerateCheck(VObj::ERR_EXPORT_NO_PROGRAM, VObj::FromUtf8(name), package);
        }
        programs.emplace(name, program);
    }
    folder = VObj::TempFile::NewDirInDir(FileSystem::GetDrivePath(FileSystem::CanonicalizePath(besideFile)));
}

CPrograms::~CPrograms() {
    VObj::WarnAndContinue([&] { VObj::TempFile::DeleteDir(folder); });
}

VObj::CUnicodeString CPrograms::GetPath(std::string_view fileName) const {
    return FileSystem::MergePath(folder, VObj::FromUtf8(fileName));
}

void CPrograms::Write(std::string_view fileName, std::string_view bytes) const {
    VObj::CFile file(GetPath(fileName), VObj::EOpen::Create);
    file.Write(bytes.data(), bytes.size());
    file.Close();
}

void CPrograms::Run(const VObj::CString& name, VObj::CArray<VObj::CString> arguments) const {
    const VObj::CString program = programs.at(name);
    arguments.insert(arguments.begin(), name);
    VObj::CArray<char*> words;
    std::ranges::transform(arguments, std::back_inserter(words), [](VObj::CString& word) { return word.data(); });
    words.push_back(nullptr);
    const VObj::CString place = VObj::SystemCalls::NativePath(folder);
    const CMessages messages;
    if (HasFailed(Start({program.c_str(), words.data(), place.c_str(), messages.GetDescriptor(), getpid()}))) {
        Write("room", VObj::CString(1 << 16, ' '));  // not every program says that the disk is full
        VObj::GenerateCheck(VObj::ERR_EXPORT_PROGRAM_FAILED, VObj::FromUtf8(name),
                            VObj::FromUtf8(messages.GetFirstLine()));
    }
}

}  // namespace OcrExport
