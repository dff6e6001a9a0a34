/// The text holds an option in each line, as in
///
///     Kavari.Library.UserName=Anna
///
/// The key ends at the first "=", blanks around it do not count, and the value is all that follows.
/// Lines without a key are passed over.

#include "Kw/TaskOptionsImpl.h"

#include <algorithm>

namespace Kw {

namespace {

VObj::CUnicodeStringView TrimKey(VObj::CUnicodeStringView key) {
    constexpr VObj::CUnicodeStringView blanks = u" \t";
    key.remove_prefix(std::min(key.find_first_not_of(blanks), key.size()));
    return key.substr(0, key.find_last_not_of(blanks) + 1);
}

}  // namespace

void CTaskOptionsImpl::SetText(VObj::CUnicodeStringView text) {
    VObj::CArray<COption> read;
    for (const VObj::CUnicodeString& line : VObj::SplitString(text, u"\n")) {
        const VObj::CUnicodeStringView option(line.data(), line.size() - (line.ends_with(u'\r') ? 1 : 0));
        const std::size_t separator = option.find(u'=');
        const VObj::CUnicodeString key(TrimKey(option.substr(0, separator)));
        if (separator == VObj::CUnicodeStringView::npos || key.empty()) {
            continue;
        }
        auto place = std::ranges::find(read, key, &COption::key);
        if (place == read.end()) {
            place = read.insert(place, {key, {}});
        }
        place->value = option.substr(separator + 1);
    }
    options = std::move(read);
}

VObj::CArray<VObj::CUnicodeString> CTaskOptionsImpl::GetKeys() const {
    VObj::CArray<VObj::CUnicodeString> keys;
    std::ranges::transform(options, std::back_inserter(keys), &COption::key);
    return keys;
}

VObj::CUnicodeString CTaskOptionsImpl::GetValue(VObj::CUnicodeStringView key) const {
    const auto found = std::ranges::find(options, key, &COption::key);
    return found != options.end() ? found->value : VObj::CUnicodeString();
}

}  // namespace Kw
