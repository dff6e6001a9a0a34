/// Where things lie on this machine.

#include <VObj/Errors/Exceptions.h>
#include <VObj/Files/File.h>
#include <VObj/Files/FileSystem.h>
#include <VObj/Files/SystemCalls.h>
#include <VObj/Files/TempFile.h>

#include <dlfcn.h>
#include <link.h>
#include <pwd.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

namespace VObj {

namespace FileSystem {

namespace {

/// The folder that an environment variable names; relative ones don't count.
CUnicodeString FolderFromEnvironment(const char* variable) {
    const char* const value = std::getenv(variable);
    return value != nullptr && *value == '/' ? SystemCalls::FromNativePath(value) : CUnicodeString();
}

CUnicodeString HomeFolder() {
    CUnicodeString home = FolderFromEnvironment("HOME");
    if (home.empty()) {
        const passwd* const user = getpwuid(getuid());
        home = user != nullptr ? SystemCalls::FromNativePath(user->pw_dir) : u"/";
    }
    return home;
}

constexpr CUnicodeStringView VirtualRootPrefix = u"vobj-virtual.";

/// The folder that the virtual roots of all processes lie in.
const CUnicodeString& FolderOfVirtualRoots() {
    static const auto* const folder = [] {
        std::error_code error;
        const bool isInMemory = access("/dev/shm", W_OK) == 0;
        const std::filesystem::path path = isInMemory ? "/dev/shm" : std::filesystem::temp_directory_path(error);
        return new CUnicodeString(CanonicalizePath(SystemCalls::FromNativePath(path.native())));
    }();
    return *folder;
}

/// Held until the process ends, whatever ends it.
const CFile* MakeVirtualRoot() {
    TempFile::DeleteAbandonedDirs(FolderOfVirtualRoots(), VirtualRootPrefix);
    const CUnicodeString root = TempFile::NewDirInDir(FolderOfVirtualRoots(), VirtualRootPrefix);
    SystemCalls::ChangeMode(root, 0700);
    return new CFile(root, EOpen::Read);
}

}  // namespace

CUnicodeString GetEXEFileName() {
    std::error_code error;
    return SystemCalls::FromNativePath(std::filesystem::read_symlink("/proc/self/exe", error).native());
}

CUnicodeString GetBinariesDir() {
    return CanonicalizePath(GetDrivePath(GetEXEFileName()));
}

CUnicodeString GetResourcesDir() {
    return GetBinariesDir();
}

CUnicodeString GetModuleFileName(const void* address) {
    Dl_info info{};
    const link_map* module = nullptr;
    Verify(dladdr1(address, &info, reinterpret_cast<void**>(const_cast<link_map**>(&module)), RTLD_DL_LINKMAP) != 0);
    const bool isHostProgram = *module->l_name == '\0';
    return isHostProgram ? GetEXEFileName() : CanonicalizePath(SystemCalls::FromNativePath(module->l_name));
}

CUnicodeString GetApplicationDataPath(EApplicationData kind) {
    const bool isKept = kind == EApplicationData::Kept;
    CUnicodeString folder = FolderFromEnvironment(isKept ? "XDG_DATA_HOME" : "XDG_CACHE_HOME");
    if (folder.empty()) {
        folder = MergePath(HomeFolder(), isKept ? u".local/share" : u".cache");
    }
    return MergePath(folder, u"Kavari");
}

CUnicodeString GetVirtualRootDir() {
    static const CFile* const root = MakeVirtualRoot();
    return root->GetFileName();
}

bool IsVirtualObject(CUnicodeStringView path) {
    return CanonicalizePath(path).starts_with(MergePath(FolderOfVirtualRoots(), VirtualRootPrefix));
}

}  // namespace FileSystem

CUnicodeString GetSharedFilesFolder(CUnicodeStringView moduleFolder, CUnicodeStringView name,
                                    CUnicodeStringView otherFolder) {
    CUnicodeString folder = FileSystem::MergePath(moduleFolder, name);
    return otherFolder.empty() || FileSystem::AccessDir(folder) ? folder : CUnicodeString(otherFolder);
}

}  // namespace VObj
