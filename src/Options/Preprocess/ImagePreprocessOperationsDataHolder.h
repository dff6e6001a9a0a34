#pragma once

#include "Options/Preprocess/ImageContents.h"
#include "Options/Preprocess/ImagePreprocessOperationsData.h"

namespace Kavari {

/// A record, and the kinds of images that it is for.
struct CImagePreprocessOperationsDataAndContentsHolder {
    CImageContents contents;
    CImagePreprocessOperationsData data;

    void Serialize(VObj::CArchive& archive);
    void Serialize(CArchiveNode& node);
    friend bool operator==(const CImagePreprocessOperationsDataAndContentsHolder&,
                           const CImagePreprocessOperationsDataAndContentsHolder&) = default;
};

/// The records for all kinds of images. Each kind has one, and kinds with equal records share it.
class CImagePreprocessOperationsDataHolder {
public:
    using CHolders = VObj::CArray<CImagePreprocessOperationsDataAndContentsHolder>;

    /// Everything is unspecified.
    CImagePreprocessOperationsDataHolder() : holders{{CImageContents::All(), {}}} {}
    /// Makes sense of any holders: a kind that several have goes to the first of them, one that none has gets a record
    /// where everything is unspecified.
    explicit CImagePreprocessOperationsDataHolder(CHolders stored);

    const CHolders& GetHolders() const { return holders; }
    /// A kind that does not exist is an internal error.
    const CImagePreprocessOperationsData& GetData(CImageContent kind) const;
    /// The kinds join those that have an equal record already, or get one of their own at the end.
    void SetData(const CImageContents& kinds, CImagePreprocessOperationsData data);

    void Serialize(VObj::CArchive& archive);
    /// The settings stand under a key such as Operations[Receipt,Book][Photo].
    bool Process(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output,
                 const CImagePreprocessOperationsDataHolder& = {});

    /// The order of the records counts.
    friend bool operator==(const CImagePreprocessOperationsDataHolder&,
                           const CImagePreprocessOperationsDataHolder&) = default;

private:
    CHolders holders;

    bool ProcessSetting(const CDebugOptionRequest& request, std::size_t depth, CDebugOptionOutput& output);
};

/// A collection of the records.
template <>
struct TNamedForm<CImagePreprocessOperationsDataHolder> {
    using CHolder = CImagePreprocessOperationsDataHolder;

    static bool Write(const CHolder& value, CNamedValue& named) {
        return TNamedForm<CHolder::CHolders>::Write(value.GetHolders(), named);
    }
    static bool Read(const CNamedValue& named, CHolder& value) {
        CHolder::CHolders stored;
        const bool isRead = TNamedForm<CHolder::CHolders>::Read(named, stored);
        if (isRead) {
            value = CHolder(std::move(stored));
        }
        return isRead;
    }
};

}  // namespace Kavari
