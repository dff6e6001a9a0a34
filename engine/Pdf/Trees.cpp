#include "Pdf/Trees.h"

#include <set>
#include <stdexcept>
#include <vector>

namespace PdfService {

namespace {

/// What is still to be looked at, the next one last.
struct CPlace {
    QPDFObjectHandle object;
    int32_t depth = 0;
};
using CPlaces = std::vector<CPlace>;

CPlace TakeLast(CPlaces& places) {
    CPlace last = std::move(places.back());
    places.pop_back();
    return last;
}

QPDFObjectHandle GetEntry(QPDFObjectHandle object, const std::string& key) {
    return object.isDictionary() ? object.getKey(key) : QPDFObjectHandle::newNull();
}

void AddItems(QPDFObjectHandle array, int32_t depth, CPlaces& places) {
    for (int i = array.isArray() ? array.getArrayNItems() : 0; i > 0; --i) {
        places.push_back({array.getArrayItem(i - 1), depth});
    }
}

/// Objects that are part of another one count as new each time.
bool IsNew(QPDFObjectHandle object, std::set<QPDFObjGen>& known) {
    return !object.isIndirect() || known.insert(object.getObjGen()).second;
}

}  // namespace

void CheckPageTree(QPDFObjectHandle catalogue) {
    constexpr std::size_t most = 1'000'000;
    constexpr std::size_t mostRepeated = 10'000;
    constexpr int32_t deepest = 500;  // the library takes a piece of the stack for each
    std::set<QPDFObjGen> known;
    std::size_t count = 0;
    std::size_t repeated = 0;
    for (CPlaces places{{GetEntry(catalogue, "/Pages")}}; !places.empty();) {
        const auto [node, depth] = TakeLast(places);
        if (!IsNew(node, known)) {
            ++repeated;
        } else if (QPDFObjectHandle kids = GetEntry(node, "/Kids"); kids.isArray()) {
            AddItems(kids, depth + 1, places);
        } else {
            ++count;
        }
        if (count + places.size() > most || repeated > mostRepeated || depth > deepest) {
            throw std::runtime_error("the file has too many pages");
        }
    }
}

std::map<std::string, QPDFObjectHandle> ReadNames(QPDFObjectHandle catalogue, const std::string& kind) {
    std::map<std::string, QPDFObjectHandle> named;
    std::set<QPDFObjGen> known;
    for (CPlaces places{{GetEntry(GetEntry(catalogue, "/Names"), kind)}}; !places.empty();) {
        const QPDFObjectHandle node = TakeLast(places).object;
        if (!IsNew(node, known)) {
            continue;
        }
        QPDFObjectHandle pairs = GetEntry(node, "/Names");
        for (int i = 0; pairs.isArray() && i + 1 < pairs.getArrayNItems(); i += 2) {
            if (QPDFObjectHandle name = pairs.getArrayItem(i); name.isString()) {
                named.emplace(name.getUTF8Value(), pairs.getArrayItem(i + 1));
            }
        }
        AddItems(GetEntry(node, "/Kids"), 0, places);
    }
    return named;
}

/// Goes the library's way: other pages are not copied with what refers to them.
void CheckNesting(const QPDFObjectHandle& copied) {
    constexpr int32_t deepest = 2000;
    std::set<QPDFObjGen> known;
    for (CPlaces places{{copied}}; !places.empty();) {
        auto [object, depth] = TakeLast(places);
        if (depth > deepest) {
            throw std::runtime_error("the objects are nested too deep");
        }
        const bool isOtherPage =
            object.isDictionaryOfType("/Pages") || (depth > 0 && object.isDictionaryOfType("/Page"));
        if (isOtherPage || !IsNew(object, known)) {
            continue;
        }
        AddItems(object, depth + 1, places);
        QPDFObjectHandle dictionary = object.isStream() ? object.getDict() : object;
        if (dictionary.isDictionary()) {
            const std::set<std::string> keys = dictionary.getKeys();
            for (auto key = keys.rbegin(); key != keys.rend(); ++key) {
                places.push_back({dictionary.getKey(*key), depth + 1});
            }
        }
    }
}

}  // namespace PdfService
