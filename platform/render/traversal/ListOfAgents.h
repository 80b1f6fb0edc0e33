// Owning list of agents, order kept.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "render/traversal/AAgent.h"

namespace VYR::Graphics {

class ListOfAgents {
public:
    ListOfAgents();
    ListOfAgents(ListOfAgents&&) noexcept;
    ListOfAgents& operator=(ListOfAgents&&) noexcept;
    ~ListOfAgents();

    /// Comma-separated names; unknown ones are skipped.
    static ListOfAgents FromText(const std::wstring& names);
    /// Makes it through the class factory; null, and nothing added, when the name is unknown.
    AAgent* AddAgent(const UString* name);
    void Append(std::unique_ptr<AAgent>);
    void Insert(int index, std::unique_ptr<AAgent>);
    std::unique_ptr<AAgent> Take(int index);
    void Clear();
    int Count() const { return static_cast<int>(mAgents.size()); }
    /// May be null.
    AAgent* operator[](int index) const { return mAgents[index].get(); }

private:
    std::vector<std::unique_ptr<AAgent>> mAgents;
};

} // namespace VYR::Graphics
