/*
 * Keeps one chosen view in a static pointer and turns the user's words into a new choice, a change
 * of drawing order or a listing. The pointer owns nothing and can outlive its view, so
 * findDebugView comes first: it clears a choice that no device holds any more or that is hidden.
 * selectDebugView and listDebugViews both go through it, then fetch the device's views from the
 * draw thread and work on that snapshot by position, counted from 0.
 */
#include "diagnostics/GsDebugViews.h"

#include "common/GsGlobals.h"
#include "diagnostics/GsDebugCommand.h"
#include "diagnostics/readNumber.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "view/GsDevice.h"
#include "view/GsView.h"

#include <algorithm>
#include <vector>

namespace {
GsView* selected = nullptr; ///< only compared until it has been found on a device

struct ListedView {
    GsView* view; ///< null: a view that the host has deleted
    int32_t number;
    bool isVisible() const { return view && view->isVisible(); }
};

/// The views of the device in the order of drawing.
std::vector<ListedView> viewsBeside(GsView* view) {
    GsDrawThread* thread = GsGlobals::get().drawThread;
    GsDrawDevice* device = view && view->gsDevice() ? view->gsDevice()->drawDevice() : nullptr;
    std::vector<ListedView> views;
    // The draw views are read on the draw thread. The lambda fills a local by reference, which
    // works because send waits for it. Without a thread or a device the list stays empty.
    if (thread && device)
        thread->send("list views", [&] {
            for (GsDrawView* drawView : device->views())
                views.push_back({drawView->hostView(), drawView->number()});
        });
    return views;
}

GsView* visibleAt(const std::vector<ListedView>& views, int32_t position) {
    return position >= 0 && size_t(position) < views.size() && views[position].isVisible() ? views[position].view
                                                                                           : nullptr;
}

bool beginsWord(std::wstring_view word, std::wstring_view whole) {
    // The length is compared first, so a word longer than the command can't match. One letter is
    // enough: "n" means Next.
    return word.size() <= whole.size() && isSameWord(word, whole.substr(0, word.size()));
}

/// "DO^" and "DO$" put the view first and last, "DO-3" and "DO+3" before and after the view at position 3.
void moveInOrder(GsView& view, const std::vector<ListedView>& views, const std::wstring& word) {
    constexpr auto kAtEnd = ZxQorIntView::DrawOrder(3);
    // "DO" alone leaves 0 here and moves nothing. A third character guarantees that substr(3) is
    // valid: "DO+12" gives position 12, "DO+" an empty word and so position 0.
    const wchar_t where = word.size() > 2 ? word[2] : 0;
    if (where == L'^')
        view.setDrawOrder(nullptr, ZxQorIntView::kAfterFirst);
    else if (where == L'$')
        view.setDrawOrder(nullptr, kAtEnd);
    else if (GsView* other = where == L'-' || where == L'+' ? visibleAt(views, readNumber(word.substr(3))) : nullptr)
        view.setDrawOrder(other, where == L'-' ? ZxQorIntView::kBefore : ZxQorIntView::kAfter);
}
} // namespace

GsView* findDebugView(GsView* current) {
    const bool exists = std::ranges::any_of(GsGlobals::get().devices, [](const GsDevice* device) {
        return std::ranges::find(device->views(), selected) != device->views().end();
    });
    // The order of the tests matters: the pointer is followed only after the search has found it
    // on a device.
    if (!exists || !selected->isVisible())
        selected = nullptr;
    return selected ? selected : current;
}

void selectDebugView(GsView* current, const std::wstring& word) {
    GsView* view = findDebugView(current);
    if (word.empty() || !view)
        return;
    const std::vector<ListedView> views = viewsBeside(view);
    // With nothing chosen this can stop at a deleted view, whose entry is null too, so Next and
    // Prev also test the choice itself.
    const auto place = std::ranges::find(views, selected, &ListedView::view);
    // Finding nothing clears the choice, which brings back the context's view.
    const auto choose = [&](auto found) { selected = found == views.end() ? nullptr : found->view; };
    if (beginsWord(word, L"First")) {
        choose(std::ranges::find_if(views, [](const ListedView& v) { return v.isVisible() && v.number != 0; }));
    } else if (beginsWord(word, L"Next")) {
        choose(selected && place != views.end()
                   ? std::find_if(place + 1, views.end(), [](const ListedView& v) { return v.isVisible(); })
                   : views.end());
    } else if (beginsWord(word, L"Prev")) {
        // Remembers the last visible view before the chosen one: with 0, 2 and 3 visible and 3
        // chosen, it takes 0, then 2, and ends there. Prev from the first visible view clears the
        // choice.
        const GsView* before = selected;
        selected = nullptr;
        for (auto other = views.begin(); before && place != views.end() && other != place; ++other)
            if (other->isVisible())
                selected = other->view;
    } else if (isSameWord(word.substr(0, 2), L"DO")) {
        moveInOrder(*view, views, word);
    } else if (isSameWord(word, L"X")) {
        view->setTransparency(!view->isTransparent());
        selected = nullptr;
    } else if (word == L"0") {
        // Compared as text, because readNumber also answers 0 for a word that is no number; such a
        // word leaves the choice as it was.
        selected = views.empty() ? nullptr : views.front().view;
    } else if (const int32_t position = readNumber(word)) {
        selected = visibleAt(views, position);
    }
}

std::wstring listDebugViews(GsView* current) {
    std::wstring list;
    int position = -1;
    for (const ListedView& listed : viewsBeside(findDebugView(current))) {
        // Counted before the filter, so that the numbers shown are the positions that
        // selectDebugView takes. View numbers 0, 2 and 5, with the second chosen and the third
        // hidden, give " 1/2* (2)/5".
        ++position;
        if (!listed.view || listed.number == 0)
            continue;
        const std::wstring place = std::to_wstring(position);
        list += listed.isVisible() ? L" " + place : L" (" + place + L")";
        list += L"/" + std::to_wstring(listed.number);
        if (listed.view == selected)
            list += L"*";
    }
    return list;
}
