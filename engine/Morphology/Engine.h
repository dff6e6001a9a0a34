/*
 * Creates and opens dictionaries by passing the work to CompileDictionary and CDictionary. The one
 * thing it remembers is the folder of user dictionaries, which the dictionary methods do not
 * consult: they take their path from the caller.
 */
#pragma once

#include "Morphology/Dictionary.h"
#include "ServiceCalls.h"

#include <VObj/Files/FileSystem.h>

namespace Morphology {

class CEngine final : public IEngine {
public:
    VObj::CUnicodeString GetUserDictionariesFolder() const override { return userDictionariesFolder; }
    bool SetUserDictionariesFolder(VObj::CUnicodeStringView folder) override {
        Kavari::NoteServiceCall(u"MorphologyEngine.SetUserDictionariesFolder");
        // Kept even if the folder turns out not to be accessible, so the getter returns the last
        // one given.
        userDictionariesFolder = folder;
        return VObj::FileSystem::AccessDir(folder);
    }
    /// Word lists are small enough to be read without a cache.
    void SetCacheFolder(VObj::CUnicodeStringView /*folder*/) override {
        Kavari::NoteServiceCall(u"MorphologyEngine.SetCacheFolder");
    }
    int32_t ProcessRequest(int32_t /*request*/) override { return 0; }

    void CreateDictionary(uint16_t language, IEnumWordForms& words, VObj::CUnicodeStringView path,
                          ICompilingErrorHandler& errors) override {
        CompileDictionary(language, words, path, errors);
    }
    VObj::CPtr<IDictionary> OpenDictionary(uint16_t language, VObj::CUnicodeStringView path) override {
        VObj::CPtr<CDictionary> dictionary = VObj::Make<CDictionary>(path);
        // A dictionary of another language gives a null pointer and no error, so callers have to
        // test the result.
        return dictionary->GetLanguage() == language ? std::move(dictionary) : nullptr;
    }

    /// Nothing is kept open.
    void ShutDown() override { Kavari::NoteServiceCall(u"MorphologyEngine.ShutDown"); }

private:
    VObj::CUnicodeString userDictionariesFolder;
};

}  // namespace Morphology
