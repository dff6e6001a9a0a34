#pragma once

#include <Kavari/Layout/IBlockCollection.h>
#include <Kavari/Layout/IGraphicParams.h>

namespace Kavari {

/// What the automatic detection of checkmarks has learnt of one. Values go from -1, for none, to 100; any other is an
/// internal error.
class IAutoCheckmarkTrainingData : public virtual VObj::IObject {
public:
    KAVARI_OPTION(int32_t, Value0);
    KAVARI_OPTION(int32_t, Value1);
};

class ICheckmarkBlock : public virtual IBlock {
public:
    KAVARI_OPTION(TCheckmarkState, CheckmarkState);
    /// How likely one of the states that can be recognised is; any other is an internal error.
    virtual double GetProbability(TCheckmarkState state) const = 0;
    virtual void SetProbability(TCheckmarkState state, double probability) = 0;

    /// Type 0 is detected automatically, from training data. Another type forgets them.
    KAVARI_OPTION(int32_t, CheckmarkType);
    virtual IAutoCheckmarkTrainingData& GetTrainingData() = 0;
    /// Copies the data.
    virtual void SetTrainingData(const IAutoCheckmarkTrainingData& data) = 0;

    // What these mean is known to the component that recognises pages.
    KAVARI_OPTION(bool, CheckmarkFlagA);
    KAVARI_OPTION(bool, CheckmarkFlagB);
    KAVARI_OPTION(int32_t, CheckmarkValue);

    virtual IGraphicParams& GetGraphicParams() = 0;
};

/// Checkmarks of which so many may be marked.
class ICheckmarkGroupBlock : public virtual IGroupBlock {
public:
    /// -1 for no limit, or from the least number to that of the children; any other is an internal error.
    KAVARI_OPTION(int32_t, MaxMarkedCount);
    /// From 0 to the largest number and that of the children; any other is an internal error.
    KAVARI_OPTION(int32_t, MinMarkedCount);
};

}  // namespace Kavari
