// A list of script commands. Compiled at its first run; draw thread.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "render/fragments/AFragment.h"

namespace VYR::Graphics {

class ScriptProgram;

class ScriptFragment : public AFragment {
    VYR_INTERFACE(ScriptFragment, AFragment, L"ScriptFragment")
    static constexpr int kMaxArguments = 6;

    ScriptFragment();
    ScriptFragment(const ScriptFragment&);
    ~ScriptFragment() override;
    ScriptFragment* Clone() override;

    /// Null ends the list, an empty text is an argument. "@name" is bound to the parameter that has the name now.
    void AddCommand(const wchar_t* word, const wchar_t* a1 = nullptr, const wchar_t* a2 = nullptr,
                    const wchar_t* a3 = nullptr, const wchar_t* a4 = nullptr, const wchar_t* a5 = nullptr,
                    const wchar_t* a6 = nullptr);
    int CommandCount() const { return static_cast<int>(mCommands.size()); }
    const KString& CommandWord(int command) const { return mCommands[command].Word; }
    /// Null when there is no such argument.
    const KString* CommandArgument(int command, int argument) const;

    /// Call it before other outputs are added: "output" must be output 0.
    void AddStdTargetParameters();
    void AddStdPipelineParameters();
    /// Before each Render with that renderer variable, the input's value goes into the render parameter.
    void AddRenderParameter(InParameter* input, const UString* name, const UString* renderer);

    /// Runs the commands in order.
    void Render(ScriptInterpreter*);

    struct Argument {
        KString Text;
        AutoPtr<AParameter> In;  ///< parameter that is read
        AutoPtr<AParameter> Out; ///< parameter that is written
    };
    struct Command {
        KString Word;
        int Count = 0;
        std::array<Argument, kMaxArguments> Arguments;
    };
    struct RenderSetting {
        AutoPtr<InParameter> Input;
        const UString* Name;
        const UString* Renderer;
    };
    const std::vector<Command>& Commands() const { return mCommands; }
    const std::vector<RenderSetting>& RenderSettings() const { return mRenderSettings; }

private:
    std::vector<Command> mCommands;
    std::vector<RenderSetting> mRenderSettings;
    std::unique_ptr<ScriptProgram> mProgram;
};

} // namespace VYR::Graphics
