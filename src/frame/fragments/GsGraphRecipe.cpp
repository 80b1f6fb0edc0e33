/*
 * Turns lines of text into a wired fragment graph and offers it to the class factory. The lines go
 * one by one through a step function, which keeps the named fragments in a map and resolves texts
 * such as draw.final to a part with one of its inputs or outputs. A line can use just those parts
 * that were provided or that an earlier line made, so the order of lines matters. Enrolling
 * belongs after a build that succeeded.
 */
#include "frame/fragments/GsGraphRecipe.h"

#include "frame/fragments/GsFragmentsLibrary.h"
#include "render/objects/ObjModel.h"

#include <sstream>
#include <vector>

using namespace VYR::Devices;

struct GsGraphRecipe::Port {
    AFragment* part = nullptr;
    std::wstring name;

    // The first character decides: "0" is a place and goes through stoi, "final" is a name. An
    // input whose name begins with a digit therefore can't be reached by name.
    bool isPlace() const { return !name.empty() && name[0] >= L'0' && name[0] <= L'9'; }
    InParameter* input() const {
        return !part ? nullptr : isPlace() ? part->Input(std::stoi(name)) : part->Input(Intern(name));
    }
    OutParameter* output() const {
        return !part ? nullptr : isPlace() ? part->Output(std::stoi(name)) : part->Output(Intern(name));
    }
};

AFragment* GsGraphRecipe::part(std::wstring_view id) const {
    const auto found = m_parts.find(std::wstring(id));
    return found == m_parts.end() ? nullptr : found->second.Get();
}

GsGraphRecipe::Port GsGraphRecipe::port(const std::wstring& text) const {
    // The first dot parts the two: "draw.final" is the input or output final of draw. Without a
    // dot the whole text is the part's ID, as call and into need it.
    const size_t dot = text.find(L'.');
    return {part(text.substr(0, dot)), dot == text.npos ? std::wstring() : text.substr(dot + 1)};
}

namespace {
void setNumbers(InParameter& input, const std::vector<float>& numbers) {
    // Numbers left out count as 0, so a single 1 for a kFloat4 gives (1, 0, 0, 0).
    const auto at = [&](size_t i) { return i < numbers.size() ? numbers[i] : 0.0f; };
    switch (input.Type()) {
    case kBool:
        input.AsBool(at(0) != 0);
        break;
    case kInt:
        input.AsInt(int(at(0)));
        break;
    case kFloat4:
        input.AsFloat4({at(0), at(1), at(2), at(3)});
        break;
    default:
        input.AsFloat(at(0));
    }
}
} // namespace

void GsGraphRecipe::addOutputs(FragmentGraph& graph, const Port& from) {
    if (from.name != L"*") {
        graph.AddGraph(from.output());
        return;
    }
    // The star dereferences the part, so it has to exist.
    for (int i = 0; i < from.part->Outputs()->Count(); ++i)
        graph.AddGraph(from.part->Output(i));
}

bool GsGraphRecipe::step(const std::wstring& line) {
    std::wistringstream words(line);
    words.imbue(std::locale::classic()); // numbers have a point
    std::wstring verb, first, second;
    // Blank lines and lines of a single word do nothing and count as done.
    if (!(words >> verb >> first))
        return true;
    if (verb == L"keyword") {
        m_graph->AddKeyword(Intern(first));
        return true;
    }
    if (verb == L"part") {
        words >> second;
        return (m_parts[first] = GsFragmentsLibrary::createFragment(Intern(second))).Get() != nullptr;
    }
    if (verb == L"graph") {
        words >> second;
        m_parts[first] = new FragmentGraph;
        m_parts[first]->Name(Intern(second));
        return true;
    }
    const Port port = this->port(first);
    if (!port.part)
        return false;
    if (verb == L"give") {
        addOutputs(*m_graph, port);
    } else if (verb == L"own" || verb == L"set") {
        InParameter* input = port.input();
        // An input that the part lacks is passed over; a part that is missing fails the build.
        if (!input)
            return true;
        if (verb == L"own")
            input->IsNotSharableParam(true);
        std::vector<float> numbers;
        for (float number; words >> number;)
            numbers.push_back(number);
        if (!numbers.empty())
            setNumbers(*input, numbers);
    } else if (verb == L"none") {
        if (InParameter* input = port.input()) {
            input->AsTarget(nullptr);
            input->IsNotSharableParam(true);
        }
    } else {
        // For into, the cast throws std::bad_cast if the first part isn't a graph.
        words >> second;
        if (verb == L"call")
            port.part->Name(Intern(second));
        else if (AParameter* parameter = verb == L"in" ? port.input() : nullptr)
            parameter->Name(Intern(second));
        else if (AParameter* renamed = verb == L"out" ? port.output() : nullptr)
            renamed->Name(Intern(second));
        else if (verb == L"into")
            addOutputs(dynamic_cast<FragmentGraph&>(*port.part), this->port(second));
        else if (verb == L"wire")
            FragmentGraph::Connect(port.output(), this->port(second).input());
    }
    return true;
}

bool GsGraphRecipe::build(std::wstring_view steps) {
    std::wistringstream lines{std::wstring(steps)};
    // Steps before a failing one keep their effect, so the graph is then half built.
    for (std::wstring line; std::getline(lines, line);)
        if (!step(line))
            return false;
    return true;
}

bool GsGraphRecipe::enroll(const UString* name, int numericProperty) {
    m_graph->Name(name);
    m_graph->NumericProperty(numericProperty);
    return ObjModel::Factory().AddObject(name, m_graph.Get());
}
