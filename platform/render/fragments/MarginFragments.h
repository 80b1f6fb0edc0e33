// Margins for drawing in tiles.
#pragma once

#include "render/fragments/AProcFragment.h"

namespace VYR::Utilities {

/// One target output, always unset.
class EmptyMarginFragment : public AProcFragment {
    VYR_INTERFACE(EmptyMarginFragment, AProcFragment, L"EmptyMarginFragment")
    EmptyMarginFragment();
    EmptyMarginFragment(const EmptyMarginFragment&) = default;
    EmptyMarginFragment* Clone() override;
};

/// Hands one target input on.
class BaseByPassMarginFragment : public AProcFragment {
    VYR_INTERFACE(BaseByPassMarginFragment, AProcFragment, L"BaseByPassMarginFragment")
    explicit BaseByPassMarginFragment(const UString* parameter);
    BaseByPassMarginFragment(const BaseByPassMarginFragment&) = default;
    BaseByPassMarginFragment* Clone() override;
    bool Run(ScriptInterpreter*) override;
};

} // namespace VYR::Utilities
