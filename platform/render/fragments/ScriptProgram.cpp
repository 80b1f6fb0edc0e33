/*
 * Turns a script fragment's text commands into a compiled list once, then runs that list as often
 * as asked. The constructor resolves words, variables and literals; Run gives every variable a
 * fresh value, walks the list, follows If, Else and EndIf itself and passes the rest to Execute.
 * Commands work together through variables and through the state in interpreter and context, so
 * SetTarget, SetCamera, SetRenderer and SetEffect must come before the Render that uses them.
 * Callbacks, effect instances and the like that are made for a command stay with it from run to
 * run.
 */
#include "render/fragments/ScriptProgram.h"

#include <algorithm>

#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/DrawManager.h"
#include "render/device/Sys.h"
#include "render/fragments/IScriptDebugHook.h"
#include "render/fragments/ScriptInterpreter.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "render/scene/IWorld.h"
#include "render/traversal/ScriptPipeRenderer.h"
#include "windows/PlainText.h"

namespace VYR::Graphics {

namespace {

template <class T>
struct Named {
    const wchar_t* Text;
    T Value;
};

// A linear search; the caller chooses through `missing` what an unknown word means.
template <class T, std::size_t N>
T Look(const Named<T> (&table)[N], const KString& text, T missing) {
    for (const Named<T>& entry : table)
        if (text == entry.Text)
            return entry.Value;
    return missing;
}

constexpr Named<int> kStateValues[] = {{L"true", 1},
                                       {L"false", 0},
                                       {L"LessEqual", kLessEqual},
                                       {L"Greater", kGreater},
                                       {L"Always", kAlways},
                                       {L"Zero", kZero},
                                       {L"One", kOne},
                                       {L"SourceAlpha", kSourceAlpha},
                                       {L"InvSourceAlpha", kInvSourceAlpha},
                                       {L"ECullNone", kCullNone},
                                       {L"ECullFront", kCullFront},
                                       {L"ECullBack", kCullBack}};

// A stateSetter keeps its state in the variable's Setter, not in its parameter; kBool is just the
// mark by which MakeVariable knows it.
constexpr Named<int> kVariableTypes[] = {{L"target", kTarget},
                                         {L"int", kInt},
                                         {L"ScriptPipeRenderer", kRenderer},
                                         {L"TraversalStateList", kCountedObject},
                                         {L"stateSetter", kBool}};

} // namespace

// Variables and operands are made in one pass, and a command's own variable comes before its
// operands. So a name counts as a variable from the command that makes it onward; used earlier, it
// compiles to a literal.
ScriptProgram::ScriptProgram(ScriptFragment& fragment) : mFragment(fragment) {
    static constexpr Named<Word> kWords[] = {{L"Declare", Word::Declare},
                                             {L"SetParameter", Word::SetParameter},
                                             {L"If", Word::If},
                                             {L"IfNot", Word::IfNot},
                                             {L"Else", Word::Else},
                                             {L"EndIf", Word::EndIf},
                                             {L"Call", Word::Call},
                                             {L"AssignTarget", Word::AssignTarget},
                                             {L"AcquireTarget", Word::AcquireTarget},
                                             {L"CopyTarget", Word::CopyTarget},
                                             {L"SetTarget", Word::SetTarget},
                                             {L"SetDepthStencil", Word::SetDepthStencil},
                                             {L"SetViewport", Word::SetViewport},
                                             {L"Clear", Word::Clear},
                                             {L"SetCamera", Word::SetCamera},
                                             {L"SetRenderer", Word::SetRenderer},
                                             {L"SetRenderParameter", Word::SetRenderParameter},
                                             {L"GetRenderParameter", Word::GetRenderParameter},
                                             {L"Render", Word::Render},
                                             {L"SetEffect", Word::SetEffect},
                                             {L"SetTexture", Word::SetTexture},
                                             {L"SetEffectParameter", Word::SetEffectParameter},
                                             {L"RestoreOverrideEffect", Word::RestoreOverrideEffect},
                                             {L"SetStateCommand", Word::SetState}};
    for (const ScriptFragment::Command& source : fragment.Commands()) {
        Command command;
        command.What = Look(kWords, source.Word, Word::Unknown);
        const auto text = [&](int i) { return i < source.Count ? source.Arguments[i].Text : KString(); };
        // These make the variable that they write when it hasn't been declared.
        switch (command.What) {
        case Word::Declare:
            // A type that isn't in the table, or none, gives kCountedObject, for which Execute
            // makes a TraversalStateList.
            MakeVariable(text(0), Look(kVariableTypes, text(1), int(kCountedObject)));
            break;
        case Word::AssignTarget:
        case Word::AcquireTarget:
            MakeVariable(text(0), kTarget);
            break;
        case Word::SetEffect:
            MakeVariable(text(0), kCountedObject);
            break;
        default:
            break;
        }
        // The operation is itself an argument here, so CompileState replaces the word and shifts
        // the operands by one.
        if (command.What == Word::SetState) {
            CompileState(command, source);
        } else {
            for (int i = 0; i < source.Count; ++i)
                command.Operands.push_back(Compile(source.Arguments[i]));
            // `Quad` stays operand 0 as a literal, so the switch for plain drawing is operand 1.
            if (command.What == Word::Render && text(0) == L"Quad")
                command.What = Word::RenderQuad;
        }
        // So that a missing argument reads as an empty one.
        command.Operands.resize(std::max<std::size_t>(command.Operands.size(), 4));
        mCommands.push_back(std::move(command));
    }
}

ScriptProgram::~ScriptProgram() = default;

int ScriptProgram::FindVariable(const KString& name) const {
    for (std::size_t i = 0; i < mVariables.size(); ++i)
        if (mVariables[i].Name == name)
            return static_cast<int>(i);
    return -1;
}

// Gives the variable's index, or -1 for an empty name or one with '@', which stands for a
// parameter of the fragment. A name made before keeps its first type, so AssignTarget after
// Declare adds nothing.
int ScriptProgram::MakeVariable(const KString& name, int type) {
    if (name.empty() || name[0] == L'@')
        return -1;
    if (const int there = FindVariable(name); there >= 0)
        return there;
    Variable variable;
    variable.Name = name;
    variable.Value = new AParameter(Intern(name), type);
    variable.IsSetter = type == kBool;
    variable.MakesRenderer = type == kRenderer;
    mVariables.push_back(std::move(variable));
    return static_cast<int>(mVariables.size()) - 1;
}

// Tries in order: '@' parameter, variable, numbers, true or false, plain text. Out can be set for
// the first two alone, so no command writes to a literal. Name holds the text as written unless
// that is empty, for commands that want a word rather than a value.
ScriptProgram::Operand ScriptProgram::Compile(const ScriptFragment::Argument& argument) {
    Operand operand;
    const KString& text = argument.Text;
    operand.Empty = text.empty();
    if (text.empty())
        return operand;
    operand.Name = Intern(text);
    if (text[0] == L'@') {
        // A parameter that is just an output is read through that output, so a script can use what
        // it wrote there before.
        operand.In = argument.In ? argument.In.Get() : argument.Out.Get();
        operand.Out = argument.Out.Get();
        return operand;
    }
    operand.Variable = FindVariable(text);
    if (operand.Variable >= 0) {
        operand.In = operand.Out = mVariables[operand.Variable].Value.Get();
        return operand;
    }
    // `0,0,1,1` gives four numbers and a kFloat4, `0.5` gives one and a kFloat. The result of
    // starts_with takes off one character or none. With two numbers, as in `1,2`, the literal is
    // the text itself, while Numbers still has both.
    double number = 0;
    for (std::wstring_view rest = text; windows::takeNumber(rest, number);) {
        operand.Numbers.push_back(static_cast<float>(number));
        rest.remove_prefix(rest.starts_with(L','));
    }
    AutoPtr<AParameter> literal;
    if (operand.Numbers.size() == 1) {
        literal = new AParameter(operand.Name, kFloat);
        literal->AsFloat(operand.Numbers[0]);
    } else if (operand.Numbers.size() == 4) {
        literal = new AParameter(operand.Name, kFloat4);
        literal->AsFloat4({operand.Numbers[0], operand.Numbers[1], operand.Numbers[2], operand.Numbers[3]});
    } else if (text == L"true" || text == L"false") {
        literal = new AParameter(operand.Name, kBool);
        literal->AsBool(text == L"true");
    } else {
        literal = new AParameter(operand.Name, kString);
        literal->AsString(text);
    }
    mLiterals.push_back(literal);
    operand.In = literal.Get();
    return operand;
}

// Argument 0 is the operation and gets no operand, so operand 0 is the setter. The arguments
// `SetStateParameter`, `s`, `CullMode`, `ECullNone` become What SetState, Field Cull and Value
// kCullNone. An unknown operation or field ends as Unknown or None, which Execute passes over; an
// unknown value counts as 0.
void ScriptProgram::CompileState(Command& command, const ScriptFragment::Command& source) {
    static constexpr Named<Word> kOperations[] = {{L"SetStateParameter", Word::SetState},
                                                  {L"SetRenderState", Word::SetRenderState},
                                                  {L"CommitNewState", Word::CommitState},
                                                  {L"RestorePreviousState", Word::RestoreState}};
    static constexpr Named<State> kFields[] = {{L"DepthEnable", State::DepthEnable},
                                               {L"DepthWriteEnable", State::DepthWrite},
                                               {L"DepthFunction", State::DepthFunction},
                                               {L"SetBlendEnable", State::BlendEnable},
                                               {L"SourceBlend", State::SourceBlend},
                                               {L"DestinationBlend", State::DestinationBlend},
                                               {L"AlphaSourceBlend", State::AlphaSource},
                                               {L"AlphaDestinationBlend", State::AlphaDestination},
                                               {L"CullMode", State::Cull}};
    const auto text = [&](int i) { return i < source.Count ? source.Arguments[i].Text : KString(); };
    command.What = Look(kOperations, text(0), Word::Unknown);
    for (int i = 1; i < source.Count; ++i)
        command.Operands.push_back(Compile(source.Arguments[i]));
    if (command.What == Word::SetState) {
        command.Field = Look(kFields, text(2), State::None);
        command.Value = Look(kStateValues, text(3), 0);
    }
}

// The setter is built at its first use in a run and then shared by the commands that name the
// variable, so Commit and Restore act on the one that SetState filled. Null without a device or
// when the operand isn't a stateSetter variable.
StateSetter* ScriptProgram::Setter(const Operand& operand, AVirtualDevice* device) {
    if (operand.Variable < 0 || !mVariables[operand.Variable].IsSetter || !device)
        return nullptr;
    std::optional<StateSetter>& setter = mVariables[operand.Variable].Setter;
    if (!setter)
        setter.emplace(device);
    return &*setter;
}

// A variable declared as ScriptPipeRenderer gets its renderer when first asked for, and a new one
// in the next run, as Run renews the values. Other operands give what they hold, which may be
// null.
ScriptPipeRenderer* ScriptProgram::RendererOf(const Operand& operand) {
    if (!operand.In)
        return nullptr;
    if (!operand.In->AsRenderer() && operand.Variable >= 0 && mVariables[operand.Variable].MakesRenderer)
        operand.In->AsRenderer(new ScriptPipeRenderer);
    return operand.In->AsRenderer();
}

// Accepts a target or a texture whose picture is a target, so scripts can pass either. A texture
// of another kind gives null.
ATarget* ScriptProgram::TargetOf(const AParameter* parameter) {
    if (!parameter)
        return nullptr;
    if (ATarget* target = parameter->AsTarget())
        return target;
    const TextureInstance* texture = parameter->AsTexture();
    return texture ? dynamic_cast<ATarget*>(texture->TheTexture()) : nullptr;
}

void ScriptProgram::Run(ScriptInterpreter& interpreter) {
    // New parameters instead of cleared ones: this run sees nothing of the last, and a value still
    // held elsewhere isn't overwritten.
    for (Variable& variable : mVariables) {
        variable.Setter.reset();
        variable.Value = new AParameter(variable.Value->Name(), variable.Value->Type());
    }
    // The operands point to this run's variables.
    for (Command& command : mCommands)
        for (Operand& operand : command.Operands)
            if (operand.Variable >= 0)
                operand.In = operand.Out = mVariables[operand.Variable].Value.Get();
    mRendererName = nullptr;
    mOverridden = false;

    IScriptDebugHook* hook = IScriptDebugHook::mDebugHook;
    AutoPtr<ScriptFragment> held = &mFragment;
    // For each open If: whether its present branch runs, and whether it stands in one that does.
    struct Level {
        bool Runs, Outer;
    };
    std::vector<Level> levels;
    bool runs = true;
    for (std::size_t i = 0; i < mCommands.size(); ++i) {
        Command& command = mCommands[i];
        // The hook hears of skipped commands too. `runs` is the state before this command, so at
        // an Else it tells about the branch that ends there.
        if (hook)
            hook->RunCommand(&mFragment, &interpreter, static_cast<std::int32_t>(i), runs);
        switch (command.What) {
        case Word::If:
        case Word::IfNot: {
            // A missing condition counts as false, so If skips and IfNot runs. Inside a skipped
            // branch Outer is false, and then neither this branch nor its Else can run, whatever
            // the condition says.
            const AParameter* condition = command.Operands[0].In;
            const bool holds = (condition && condition->IsTrue()) == (command.What == Word::If);
            levels.push_back({holds, runs});
            runs = runs && holds;
            break;
        }
        case Word::Else:
            if (!levels.empty())
                runs = levels.back().Outer && !levels.back().Runs;
            break;
        case Word::EndIf:
            if (!levels.empty()) {
                runs = levels.back().Outer;
                levels.pop_back();
            }
            break;
        default:
            if (runs)
                Execute(command, interpreter);
        }
    }
    mOldOverride = nullptr;
}

void ScriptProgram::Execute(Command& command, ScriptInterpreter& interpreter) {
    ADrawContext* context = interpreter.DrawContext();
    AVirtualDevice* device = context ? context->VirtualDevice() : nullptr;
    // Has at least four entries, as the constructor fills up short lists, so o[0] to o[3] need no
    // check of the size.
    const std::vector<Operand>& o = command.Operands;
    switch (command.What) {
    case Word::Declare:
        if (o[0].Out) {
            // A list starts empty in each run. For other types the third argument, if there is
            // one, is the starting value.
            if (o[0].Out->Type() == kCountedObject)
                o[0].Out->AsCountedObject(new TraversalStateList);
            else if (o[2].In)
                o[0].Out->CopyValue(*o[2].In);
        }
        break;
    case Word::SetParameter:
        if (o[0].Out && o[1].In) {
            // A renderer variable may still be empty; this fills it first, so that there is a
            // renderer to copy.
            if (o[1].In->Type() == kRenderer)
                RendererOf(o[1]);
            o[0].Out->CopyValue(*o[1].In);
        }
        break;
    case Word::Call:
        // Made from its class name at the first call and then kept, so a callback object can carry
        // state from run to run. If none could be made, the command does nothing and tries again
        // next time.
        if (!command.Callback && o[0].Name)
            command.Callback.reset(ObjModel::Factory().Create<AScriptCallback>(o[0].Name));
        if (command.Callback)
            command.Callback->invoke(&interpreter, o[1].In, o[2].In);
        break;
    case Word::AssignTarget:
    case Word::AcquireTarget: {
        if (!o[0].Out)
            break;
        // AssignTarget takes the ready target in its second argument, or else makes a temporary
        // one like its third. AcquireTarget makes one in any case: if the second is 800 by 600 and
        // the third has another format, the result is 800 by 600 in the third's format and sample
        // type. Without a third, the second gives both.
        ATarget* given = TargetOf(o[1].In);
        ATarget* like = TargetOf(o[2].In);
        if (command.What == Word::AcquireTarget)
            std::swap(given, like); // `like` is now the one that gives the size, `given` the format
        if (command.What == Word::AssignTarget && given)
            o[0].Out->AsTarget(given);
        else if (like) {
            const ATarget* format = command.What == Word::AcquireTarget && given ? given : like;
            o[0].Out->AsTarget(interpreter.TemporaryTarget(like->Width(), like->Height(), format->Format(),
                                                           format->MultisampleType()));
        }
        break;
    }
    case Word::CopyTarget:
        if (ATarget* from = TargetOf(o[0].In), *to = TargetOf(o[1].In); from && to && device)
            device->CopyTarget(from, to);
        break;
    case Word::SetTarget:
        interpreter.BindColor(TargetOf(o[1].In));
        break;
    case Word::SetDepthStencil:
        interpreter.BindDepth(TargetOf(o[0].In));
        break;
    case Word::SetViewport:
        interpreter.Viewport(o[0].In && o[0].In->IsSet() ? o[0].In->AsFloat4() : float4(0, 0, 1, 1));
        break;
    case Word::Clear: {
        std::uint32_t flags = 0;
        // Presence picks what is cleared: with only the second argument set, the flags are
        // kClearDepth, and colour and stencil stay. The defaults below just fill the places of
        // parts that aren't cleared.
        const auto given = [](const Operand& operand) { return operand.In && operand.In->IsSet(); };
        if (given(o[0]))
            flags |= kClearColor;
        if (given(o[1]))
            flags |= kClearDepth;
        if (given(o[2]))
            flags |= kClearStencil;
        if (device && flags)
            device->Clear(flags, given(o[0]) ? o[0].In->AsFloat4() : float4(), given(o[1]) ? o[1].In->AsFloat() : 1.0f,
                          given(o[2]) ? o[2].In->AsInt() : 0);
        break;
    }
    case Word::SetCamera:
        interpreter.Camera(o[0].In ? o[0].In->AsCamera() : nullptr);
        break;
    case Word::SetRenderer:
        // With a chain of agents and no variable, the command has its own renderer and
        // mRendererName is null. Otherwise operand 0 gives the renderer, and its name is kept for
        // Render to match with the fragment's settings.
        if (o[0].Variable < 0 && !o[1].Empty) {
            if (!command.Renderer)
                command.Renderer = new ScriptPipeRenderer;
            command.Renderer->AgentChain(o[1].In ? o[1].In->AsString() : KString());
            interpreter.Renderer(command.Renderer.Get());
            mRendererName = nullptr;
        } else {
            interpreter.Renderer(RendererOf(o[0]));
            mRendererName = o[0].Name;
        }
        break;
    case Word::SetRenderParameter:
        if (ScriptPipeRenderer* renderer = RendererOf(o[0]); renderer && o[2].In)
            renderer->RenderParameter(o[1].Name, *o[2].In);
        break;
    case Word::GetRenderParameter:
        if (ScriptPipeRenderer* renderer = RendererOf(o[0]); renderer && o[2].Out)
            if (AParameter* value = renderer->RenderParameter(o[1].Name))
                o[2].Out->CopyValue(*value);
        break;
    case Word::Render:
        Render(o[0], interpreter);
        break;
    case Word::RenderQuad:
        // The word as written counts, not a variable's value: only `false` leaves the states to
        // the script. Empty is asked first, since an empty operand has no Name.
        DrawQuad(o[1].Empty || o[1].Name->Text() != L"false", interpreter);
        break;
    case Word::SetEffect: {
        if (!context || !device || !o[0].Out || !o[1].Name)
            break;
        IRenderEffect* effect = device->Caches()->Effects()->Find(o[1].Name);
        if (!effect)
            break;
        if (!command.Effect || command.Effect->Effect() != effect)
            command.Effect = effect->CreateInstance();
        // Just the first SetEffect saves the old override. After SetEffect for A and then B,
        // RestoreOverrideEffect goes back to what was there before A.
        if (!mOverridden) {
            mOldOverride = context->OverrideEffect();
            mOverridden = true;
        }
        o[0].Out->AsCountedObject(command.Effect.Get());
        context->OverrideEffect(command.Effect.Get());
        break;
    }
    case Word::SetTexture:
    case Word::SetEffectParameter: {
        // Operand 0 must hold an EffectInstance, as SetEffect leaves in its variable. With
        // anything else, or when the effect has no such parameter, the command does nothing.
        auto* effect = o[0].In ? dynamic_cast<EffectInstance*>(o[0].In->AsCountedObject()) : nullptr;
        AParameter* parameter = effect ? effect->Parameter(o[1].Name) : nullptr;
        if (!parameter)
            break;
        if (command.What == Word::SetTexture) {
            // The target in the fourth argument wins over the texture in the third. It is wrapped
            // in an instance that the command reuses, and TheTexture is set only when the target
            // differs from last time.
            if (ATarget* target = TargetOf(o[3].In)) {
                if (!command.Texture)
                    command.Texture = new TextureInstance;
                if (command.Texture->TheTexture() != target)
                    command.Texture->TheTexture(target);
                parameter->AsTexture(command.Texture.Get());
            } else {
                // A command that unbinds must not keep the picture alive.
                command.Texture = nullptr;
                parameter->AsTexture(o[2].In ? o[2].In->AsTexture() : nullptr);
            }
        } else if (parameter->Type() == kSampler && device && o[2].Name) {
            // For a sampler the third argument is the name of a cached state, not a value to copy.
            parameter->AsSampler(device->Caches()->SamplerStates()->Acquire(o[2].Name).Get());
        } else if (o[2].In) {
            parameter->CopyValue(*o[2].In);
        }
        break;
    }
    case Word::RestoreOverrideEffect:
        // With the flag cleared below, a second restore does nothing and the next SetEffect saves
        // afresh.
        if (context && mOverridden)
            context->OverrideEffect(mOldOverride.Get());
        mOverridden = false;
        mOldOverride = nullptr;
        break;
    case Word::SetState:
        if (StateSetter* setter = Setter(o[0], device)) {
            const int value = command.Value;
            switch (command.Field) {
            case State::DepthEnable:
                setter->DepthEnable(value != 0);
                break;
            case State::DepthWrite:
                setter->DepthWrite(value != 0);
                break;
            case State::DepthFunction:
                setter->DepthFunction(value);
                break;
            case State::BlendEnable:
                setter->BlendEnable(value != 0);
                break;
            case State::SourceBlend:
                setter->SourceBlend(value);
                break;
            case State::DestinationBlend:
                setter->DestinationBlend(value);
                break;
            case State::AlphaSource:
                setter->AlphaSourceBlend(value);
                break;
            case State::AlphaDestination:
                setter->AlphaDestinationBlend(value);
                break;
            case State::Cull:
                setter->CullMode(value);
                break;
            case State::None:
                break;
            }
        }
        break;
    case Word::SetRenderState:
        if (StateSetter* setter = Setter(o[0], device); setter && o[1].Name)
            setter->RenderState(o[1].Name);
        break;
    case Word::CommitState:
        if (StateSetter* setter = Setter(o[0], device))
            setter->Commit();
        break;
    case Word::RestoreState:
        if (StateSetter* setter = Setter(o[0], device))
            setter->Restore();
        break;
    // Run deals with the flow words itself, so of these only Unknown gets here: a word that isn't
    // in the tables is passed over.
    case Word::Unknown:
    case Word::If:
    case Word::IfNot:
    case Word::Else:
    case Word::EndIf:
        break;
    }
}

void ScriptProgram::Render(const Operand& operand, ScriptInterpreter& interpreter) {
    ADrawContext* context = interpreter.DrawContext();
    if (!context || !operand.In)
        return;
    // A list needs no renderer. The camera is activated first, because SortByDistance gets nothing
    // but the context to measure from.
    if (auto* list = dynamic_cast<TraversalStateList*>(operand.In->AsCountedObject())) {
        if (auto* camera = dynamic_cast<ARenderCamera*>(interpreter.Camera()))
            camera->Activate(*context);
        list->SortByDistance(*context);
        list->Draw(*context);
        return;
    }
    IWorld* world = operand.In->AsWorld();
    ScriptPipeRenderer* renderer = interpreter.Renderer();
    if (!world || !renderer)
        return;
    // Only settings for the renderer of the last SetRenderer are passed on. After the form with a
    // chain of agents the name is null, so those that name no renderer match.
    for (const ScriptFragment::RenderSetting& setting : mFragment.RenderSettings())
        if (setting.Input && setting.Renderer == mRendererName)
            renderer->RenderParameter(setting.Name, *setting.Input);
    static const UString* const strategy = Intern(L"LOD Strategy");
    static const UString* const global = Intern(L"::gLODStrategy");
    // Comes after the settings, so a global strategy replaces one from the fragment. While the
    // global is unset, the renderer keeps what it has.
    if (const AParameter* chosen = (*interpreter.Parameters())[global]; chosen && chosen->IsSet())
        renderer->RenderParameter(strategy, *chosen);
    renderer->Render(*context, world, interpreter.Camera());
}

// Draws with the context's override effect, so SetEffect or other code must have set one; without
// it nothing is drawn. A plain quad turns depth, blending and culling off for the draw and
// restores them afterwards. Otherwise the states in force apply, such as blending that the script
// committed.
void ScriptProgram::DrawQuad(bool plain, ScriptInterpreter& interpreter) {
    ADrawContext* context = interpreter.DrawContext();
    AVirtualDevice* device = context ? context->VirtualDevice() : nullptr;
    if (!device || !context->OverrideEffect())
        return;
    StateSetter setter(device);
    if (plain) {
        setter.DepthEnable(false);
        setter.DepthWrite(false);
        setter.BlendEnable(false);
        setter.CullMode(kCullNone);
        setter.Commit();
    }
    Sys::mDrawManager.DrawFullScreen(*context, context->OverrideEffect());
    if (plain)
        setter.Restore();
}

} // namespace VYR::Graphics
