// A script fragment's commands made ready to run: words as codes, names as places, numbers as numbers.
// Owned by its fragment; draw thread.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "render/device/IRenderEffect.h"
#include "render/device/StateSetter.h"
#include "render/device/TextureInstance.h"
#include "render/fragments/AScriptCallback.h"
#include "render/fragments/ScriptFragment.h"

namespace VYR::Graphics {

class ScriptProgram {
public:
    explicit ScriptProgram(ScriptFragment&);
    ~ScriptProgram();
    void Run(ScriptInterpreter&);

private:
    enum class Word {
        Unknown,
        Declare,
        SetParameter,
        If,
        IfNot,
        Else,
        EndIf,
        Call,
        AssignTarget,
        AcquireTarget,
        CopyTarget,
        SetTarget,
        SetDepthStencil,
        SetViewport,
        Clear,
        SetCamera,
        SetRenderer,
        SetRenderParameter,
        GetRenderParameter,
        Render,
        RenderQuad,
        SetEffect,
        SetTexture,
        SetEffectParameter,
        RestoreOverrideEffect,
        SetState,
        SetRenderState,
        CommitState,
        RestoreState
    };
    enum class State {
        None,
        DepthEnable,
        DepthWrite,
        DepthFunction,
        BlendEnable,
        SourceBlend,
        DestinationBlend,
        AlphaSource,
        AlphaDestination,
        Cull
    };
    /// What a command reads or writes.
    struct Operand {
        AParameter* In = nullptr;  ///< parameter, variable or literal that is read; null when missing
        AParameter* Out = nullptr; ///< parameter or variable that is written
        int Variable = -1;
        bool Empty = true; ///< missing or an empty text
        const UString* Name = nullptr;
        std::vector<float> Numbers; ///< of a literal
    };
    struct Command {
        Word What = Word::Unknown;
        std::vector<Operand> Operands;
        State Field = State::None;
        int Value = 0;
        // What a command keeps from run to run.
        AutoPtr<ScriptPipeRenderer> Renderer;
        AutoPtr<EffectInstance> Effect;
        AutoPtr<TextureInstance> Texture;
        std::unique_ptr<AScriptCallback> Callback;
    };
    struct Variable {
        KString Name;
        AutoPtr<AParameter> Value;
        std::optional<StateSetter> Setter;
        bool IsSetter = false, MakesRenderer = false;
    };

    int FindVariable(const KString& name) const;
    int MakeVariable(const KString& name, int type);
    Operand Compile(const ScriptFragment::Argument& argument);
    void CompileState(Command& command, const ScriptFragment::Command& source);
    void Execute(Command&, ScriptInterpreter&);
    void Render(const Operand&, ScriptInterpreter&);
    void DrawQuad(bool plain, ScriptInterpreter&);
    StateSetter* Setter(const Operand&, AVirtualDevice*);
    ScriptPipeRenderer* RendererOf(const Operand&);
    static ATarget* TargetOf(const AParameter*);

    ScriptFragment& mFragment;
    std::vector<Command> mCommands;
    std::vector<Variable> mVariables;
    std::vector<AutoPtr<AParameter>> mLiterals;
    const UString* mRendererName = nullptr; ///< variable of the current renderer
    AutoPtr<EffectInstance> mOldOverride;
    bool mOverridden = false;
};

} // namespace VYR::Graphics
