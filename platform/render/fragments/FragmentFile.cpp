/*
 * Turns the text of a fragment library into fragments, one statement at a time. Read widens each
 * line, splits it into words and hands them to a Builder, which holds the fragment that is open.
 * Errors travel as a thrown Fault up to Read, which reports the line, drops the open fragment and
 * skips to the next "fragment" statement. Statements act at once, so order counts: a part has to
 * be declared before others name it, and a graph's object exists only from its first part on.
 */
#include "render/fragments/FragmentFile.h"

#include <map>
#include <string>

#include "render/device/AliasParameter.h"
#include "render/fragments/ScriptFragment.h"
#include "render/lines/StyleFragment.h"
#include "render/lines/StyleGraph.h"
#include "render/lines/StyleParameters.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "windows/PlainText.h"

namespace VYR::Graphics {

namespace {

using Words = std::vector<std::wstring>;

/// What is wrong with a statement.
struct Fault {
    std::wstring Text;
};

// Decodes UTF-8: the lead byte tells how many bytes follow, and each of those adds six bits. C3 A9
// gives 3 from the lead, then 3 * 64 + 0x29 = 0xE9. Bytes missing at the end count as zero bits.
std::wstring Widen(const std::string& text) {
    std::wstring wide;
    for (std::size_t i = 0; i < text.size();) {
        const auto lead = static_cast<unsigned char>(text[i]);
        const int more = lead < 0x80 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
        unsigned code = more == 0 ? lead : lead & (0x3F >> more);
        for (int k = 1; k <= more; ++k)
            code = code << 6 | (i + k < text.size() ? static_cast<unsigned char>(text[i + k]) & 0x3F : 0);
        wide.push_back(static_cast<wchar_t>(code));
        i += 1 + more;
    }
    return wide;
}

// A # or a quote has its meaning only where a word starts, so a#b stays one word. The line do say
// "a b" # x gives the words do, say and a b.
Words Split(const std::wstring& line) {
    Words words;
    for (std::size_t i = 0; i < line.size();) {
        if (line[i] == L' ' || line[i] == L'\t' || line[i] == L'\r') {
            ++i;
        } else if (line[i] == L'#') {
            break;
        } else if (line[i] == L'"') {
            // The quotes are stripped and blanks between them kept, so "" gives an empty word. A
            // quote cannot be escaped.
            const std::size_t end = line.find(L'"', i + 1);
            if (end == std::wstring::npos)
                throw Fault{L"text without end"};
            words.push_back(line.substr(i + 1, end - i - 1));
            i = end + 1;
        } else {
            const std::size_t end = std::min(line.find_first_of(L" \t\r", i), line.size());
            words.push_back(line.substr(i, end - i));
            i = end;
        }
    }
    return words;
}

int TypeOf(const std::wstring& word) {
    static const std::map<std::wstring, int> types{
        {L"bool", kBool},        {L"int", kInt},           {L"float", kFloat},     {L"float2", kFloat2},
        {L"float3", kFloat3},    {L"float4", kFloat4},     {L"box2", kBox2},       {L"double", kDouble},
        {L"double4", kDouble4},  {L"string", kString},     {L"target", kTarget},   {L"camera", kCamera},
        {L"world", kWorld},      {L"renderer", kRenderer}, {L"texture", kTexture}, {L"object", kCountedObject},
        {L"floats", kFloatArray}};
    const auto found = types.find(word);
    if (found == types.end())
        throw Fault{L"unknown type " + word};
    return found->second;
}

// Strings are taken as they are, and for a bool any text but true means false. Other kinds are
// read as a list of numbers, with one comma skipped after each.
void SetValue(AParameter& parameter, const std::wstring& text) {
    if (parameter.Type() == kString)
        return parameter.AsString(text);
    if (parameter.Type() == kBool)
        return parameter.AsBool(text == L"true");
    std::vector<float> numbers;
    for (std::wstring_view rest = text; !rest.empty();) {
        double number = 0;
        if (!windows::takeNumber(rest, number))
            throw Fault{L"no number: " + text};
        numbers.push_back(static_cast<float>(number));
        rest.remove_prefix(rest.starts_with(L','));
    }
    if (parameter.Type() == kFloatArray)
        return parameter.AsFloatArray(numbers.data(), static_cast<int>(numbers.size()));
    // Missing numbers become zero and those past the fourth are not used: "1,2" gives a float4 of
    // 1, 2, 0, 0. The resize also keeps the indexing below valid for an empty text.
    numbers.resize(4);
    switch (parameter.Type()) {
    case kInt:
        return parameter.AsInt(static_cast<int>(numbers[0]));
    case kFloat:
        return parameter.AsFloat(numbers[0]);
    case kDouble:
        return parameter.AsDouble(numbers[0]);
    case kFloat2:
        return parameter.AsFloat2({numbers[0], numbers[1]});
    case kFloat3:
        return parameter.AsFloat3({numbers[0], numbers[1], numbers[2]});
    case kFloat4:
        return parameter.AsFloat4({numbers[0], numbers[1], numbers[2], numbers[3]});
    case kBox2:
        return parameter.AsBox2({numbers[0], numbers[1], numbers[2], numbers[3]});
    case kDouble4:
        return parameter.AsDouble4({numbers[0], numbers[1], numbers[2], numbers[3]});
    default:
        throw Fault{L"this kind has no value in a text"};
    }
}

/// The fragment between "fragment" and "end".
class Builder {
public:
    // A graph leaves Made empty here, because its first part decides between StyleGraph and
    // FragmentGraph. The kind code without a class name ends as an unknown kind.
    Builder(const Words& words, const FragmentFile::Find& find) : mFind(find) {
        if (words.size() < 3)
            throw Fault{L"a fragment needs a name and a kind"};
        Name = Intern(words[1]);
        if (words[2] == L"script") {
            Made = mScript = new ScriptFragment;
        } else if (words[2] == L"code" && words.size() > 3) {
            Made = ObjModel::Factory().Create<AFragment>(Intern(words[3]));
            if (!Made)
                throw Fault{L"unknown class " + words[3]};
        } else if (words[2] != L"graph") {
            throw Fault{L"unknown kind " + words[2]};
        }
    }

    void Statement(const Words& words) {
        const std::wstring& verb = words[0];
        const auto word = [&](std::size_t i) -> const std::wstring& {
            if (i >= words.size())
                throw Fault{L"too few words after " + verb};
            return words[i];
        };
        if (verb == L"in") {
            AFragment& fragment = Whole();
            const int type = TypeOf(word(2));
            // An input that is already there keeps its object and type; the statement can still
            // mark it or give it a value.
            AutoPtr<InParameter> input = fragment.Input(Intern(word(1)));
            if (!input) {
                input = new InParameter(&fragment, Intern(word(1)), type);
                fragment.Inputs()->Add(input.Get());
            }
            for (std::size_t i = 3; i < words.size(); ++i)
                words[i] == L"own" ? input->IsNotSharableParam(true) : SetValue(*input, words[i]);
            // A default from the file must not look like a value that was set later, since graphs
            // hand down inputs that are marked as changed.
            input->ClearChanged();
        } else if (verb == L"out") {
            AFragment& fragment = Whole();
            if (!fragment.Output(Intern(word(1))))
                fragment.Outputs()->Add(new OutParameter(&fragment, Intern(word(1)), TypeOf(word(2))));
        } else if (verb == L"alias") {
            // The input has to be there already, as the alias takes its name, type and owner from
            // it.
            InParameter* input = Whole().Input(Intern(word(1)));
            if (!input)
                throw Fault{L"unknown input " + word(1)};
            Whole().Outputs()->Add(new AliasParameter(input));
        } else if (verb == L"std") {
            word(1) == L"target" ? Script().AddStdTargetParameters() : Script().AddStdPipelineParameters();
        } else if (verb == L"do") {
            // Arguments that are absent stay null. The pointers lead into words, so they are good
            // only while words lives.
            const wchar_t* arguments[6] = {};
            for (std::size_t i = 2; i < words.size() && i < 8; ++i)
                arguments[i - 2] = words[i].c_str();
            Script().AddCommand(word(1).c_str(), arguments[0], arguments[1], arguments[2], arguments[3], arguments[4],
                                arguments[5]);
        } else if (verb == L"part") {
            AutoPtr<AFragment> part = mFind(Intern(word(2)));
            if (!part)
                throw Fault{L"unknown fragment " + word(2)};
            // A chain of style fragments makes a style.
            if (!Made) {
                const bool style = dynamic_cast<StyleFragment*>(part.Get()) || dynamic_cast<StyleGraph*>(part.Get());
                Made = mGraph = style ? new StyleGraph : new FragmentGraph;
                if (style)
                    Made->AddKeyword(StyleGraphs::SuperClassID);
            }
            // Only stored under its local name for later statements; the part joins the graph when
            // a wire or give reaches it.
            mParts[word(1)] = part;
        } else if (verb == L"set") {
            SetValue(*Parameter(word(1), true), word(2));
        } else if (verb == L"rename") {
            const std::wstring& path = word(1);
            AFragment& part = Part(path);
            const UString* name = Intern(path.substr(path.find(L'.') + 1));
            // Inputs are tried before outputs, so a name used by both renames the input. Graphs
            // merge inputs by name, so the new name counts from the graph's next scan on.
            AParameter* parameter = part.Input(name);
            if (!parameter)
                parameter = Parameter(path, false);
            parameter->Name(Intern(word(2)));
        } else if (verb == L"wire") {
            FragmentGraph::Connect(static_cast<OutParameter*>(Parameter(word(1), false)),
                                   static_cast<InParameter*>(Parameter(word(2), true)));
        } else if (verb == L"give") {
            // mGraph is null for scripts and classes, and for a graph that has no part yet.
            if (!mGraph)
                throw Fault{L"only graphs give outputs of parts"};
            mGraph->AddGraph(static_cast<OutParameter*>(Parameter(word(1), false)));
        } else {
            throw Fault{L"unknown statement " + verb};
        }
    }

    const UString* Name = nullptr;
    AutoPtr<AFragment> Made;

private:
    AFragment& Whole() {
        if (!Made)
            throw Fault{L"a graph's inputs are those of its parts"};
        return *Made;
    }
    ScriptFragment& Script() {
        if (!mScript)
            throw Fault{L"only scripts have commands"};
        return *mScript;
    }
    AFragment& Part(const std::wstring& path) {
        const auto part = mParts.find(path.substr(0, path.find(L'.')));
        if (part == mParts.end())
            throw Fault{L"unknown part " + path};
        return *part->second;
    }
    AParameter* Parameter(const std::wstring& path, bool input) {
        // In blur.Size the text before the first dot picks the part, and the rest is the
        // parameter's name.
        const std::size_t dot = path.find(L'.');
        const UString* name = Intern(dot == std::wstring::npos ? L"" : path.substr(dot + 1));
        AFragment& part = Part(path);
        AParameter* parameter = input ? static_cast<AParameter*>(part.Input(name)) : part.Output(name);
        if (!parameter)
            throw Fault{L"unknown parameter " + path};
        return parameter;
    }

    const FragmentFile::Find& mFind;
    // This and mGraph are plain pointers to the object that Made holds; at most one of them is
    // set.
    ScriptFragment* mScript = nullptr;
    FragmentGraph* mGraph = nullptr;
    std::map<std::wstring, AutoPtr<AFragment>> mParts;
};

} // namespace

bool FragmentFile::Read(std::istream& stream, const Find& find, const Found& found, const Report& report) {
    std::unique_ptr<Builder> builder;
    bool whole = true, skipping = false;
    std::string line;
    for (int number = 1; std::getline(stream, line); ++number) {
        try {
            // Words are split before the test for skipping, so a text without end is reported even
            // inside a fragment that is being skipped.
            const Words words = Split(Widen(line));
            if (words.empty())
                continue;
            if (words[0] == L"fragment") {
                skipping = false;
                if (builder) {
                    builder.reset();
                    whole = false;
                    report(number, L"fragment without end");
                }
                builder = std::make_unique<Builder>(words, find);
            } else if (skipping) {
                continue;
            } else if (!builder) {
                // Skipping starts with this fault too, so a run of stray statements is reported
                // once.
                throw Fault{L"outside a fragment: " + words[0]};
            } else if (words[0] == L"end") {
                if (!builder->Made)
                    throw Fault{L"empty graph"};
                builder->Made->Name(builder->Name);
                found(builder->Name, builder->Made.Get());
                builder.reset();
            } else {
                builder->Statement(words);
            }
        } catch (const Fault& fault) {
            report(number, fault.Text);
            whole = false;
            // A fault in the Builder's constructor comes here as well; builder is then empty
            // already, and skipping passes over the statements of that fragment.
            builder.reset();
            skipping = true;
        }
    }
    if (builder) {
        report(0, L"fragment without end");
        whole = false;
    }
    return whole;
}

} // namespace VYR::Graphics
