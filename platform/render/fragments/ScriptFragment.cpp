/*
 * Keeps a list of commands whose arguments are bound to the fragment's parameters, and turns it
 * into a program at the first Render. Adding a command or a render parameter drops the program, so
 * the next Render compiles the whole list anew. A copy binds its commands to its own parameters
 * and starts without a program.
 */
#include "render/fragments/ScriptFragment.h"

#include "render/fragments/ScriptProgram.h"

namespace VYR::Graphics {

// Both are defined here, where ScriptProgram is complete; the header only declares it, and
// unique_ptr needs the whole type to delete it.
ScriptFragment::ScriptFragment() = default;
ScriptFragment::~ScriptFragment() = default;

namespace {

/// The parameter of the copy that stands where this one stands in the original.
AParameter* Twin(const AParameter* parameter, AFragment& from, AFragment& to) {
    // Compares by identity, not by name, and relies on the copy having its parameters in the same
    // order. Null finds nothing and stays null.
    for (int i = 0; i < from.Inputs()->Count(); ++i)
        if ((*from.Inputs())[i] == parameter)
            return (*to.Inputs())[i];
    for (int i = 0; i < from.Outputs()->Count(); ++i)
        if ((*from.Outputs())[i] == parameter)
            return (*to.Outputs())[i];
    return nullptr;
}

} // namespace

// The copied commands still point to the parameters of the original. Each pointer is exchanged for
// its twin, or the copy would read and write the original's values.
ScriptFragment::ScriptFragment(const ScriptFragment& other)
    : AFragment(other), mCommands(other.mCommands), mRenderSettings(other.mRenderSettings) {
    auto& original = const_cast<ScriptFragment&>(other);
    for (Command& command : mCommands)
        for (int i = 0; i < command.Count; ++i) {
            Argument& argument = command.Arguments[i];
            argument.In = Twin(argument.In.Get(), original, *this);
            argument.Out = Twin(argument.Out.Get(), original, *this);
        }
    // The cast holds because AddRenderParameter sees to it that each setting's input is among the
    // inputs.
    for (RenderSetting& setting : mRenderSettings)
        setting.Input = static_cast<InParameter*>(Twin(setting.Input.Get(), original, *this));
}

ScriptFragment* ScriptFragment::Clone() { return new ScriptFragment(*this); }

void ScriptFragment::AddCommand(const wchar_t* word, const wchar_t* a1, const wchar_t* a2, const wchar_t* a3,
                                const wchar_t* a4, const wchar_t* a5, const wchar_t* a6) {
    if (!word)
        return;
    Command command;
    command.Word = word;
    for (const wchar_t* text : {a1, a2, a3, a4, a5, a6}) {
        // Arguments after a gap are dropped: a1, null, a3 gives a count of 1.
        if (!text)
            break;
        Argument& argument = command.Arguments[command.Count++];
        argument.Text = text;
        // "@final" is looked up as "final" among inputs and outputs alike, since either side may
        // have the name. Text keeps the sign.
        if (text[0] == L'@') {
            const UString* name = Intern(text + 1);
            argument.In = (*Inputs())[name];
            argument.Out = (*Outputs())[name];
        }
    }
    mCommands.push_back(std::move(command));
    mProgram.reset();
}

// Only the argument is checked; the command must be from 0 to CommandCount() - 1.
const KString* ScriptFragment::CommandArgument(int command, int argument) const {
    const Command& asked = mCommands[command];
    return argument >= 0 && argument < asked.Count ? &asked.Arguments[argument].Text : nullptr;
}

void ScriptFragment::AddStdTargetParameters() {
    Inputs()->Add(new InParameter(this, Intern(L"final"), kTarget));
    Inputs()->Add(new InParameter(this, Intern(L"finalDesc"), kTarget));
    Inputs()->Add(new InParameter(this, Intern(L"viewport"), kFloat4));
    Outputs()->Add(new OutParameter(this, Intern(L"output"), kTarget));
}

void ScriptFragment::AddStdPipelineParameters() {
    static constexpr std::pair<const wchar_t*, int> kInputs[] = {{L"camera", kCamera},
                                                                 {L"world", kWorld},
                                                                 {L"multiThreaded", kBool},
                                                                 {L"drawAgents", kString},
                                                                 {L"imposterEffect", kCountedObject},
                                                                 {L"imposterMesh", kCountedObject},
                                                                 {L"occurrencePath", kCountedObject}};
    for (const auto& [name, type] : kInputs)
        Inputs()->Add(new InParameter(this, Intern(name), type));
}

void ScriptFragment::AddRenderParameter(InParameter* input, const UString* name, const UString* renderer) {
    if (!input)
        return;
    // One input may feed several settings, so it is added to the inputs once, while the setting is
    // added at each call.
    bool there = false;
    for (int i = 0; i < Inputs()->Count(); ++i)
        there = there || (*Inputs())[i] == input;
    if (!there)
        Inputs()->Add(input);
    mRenderSettings.push_back({input, name, renderer});
    mProgram.reset();
}

void ScriptFragment::Render(ScriptInterpreter* interpreter) {
    if (!interpreter)
        return;
    if (!mProgram)
        mProgram = std::make_unique<ScriptProgram>(*this);
    mProgram->Run(*interpreter);
}

} // namespace VYR::Graphics
