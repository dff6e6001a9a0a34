#pragma once

#include "Document/Background/PageTask.h"

namespace Kavari {

/// "Kavari.CheckIsPageEmptyTask": finds out whether there is anything on a page.
class CCheckIsPageEmptyTask final : public CPageTask {
public:
    /// The answer of a task that is done.
    bool IsPageEmpty() const noexcept { return isEmpty; }

    /// Version 0, the page, the answer.
    void Serialize(VObj::CArchive& archive) override;

protected:
    void WorkOnPage(IGenericTaskCallback& callback) override;

private:
    bool isEmpty = false;
};

}  // namespace Kavari
