/*
 * Counts down frame by frame, then finds a component of the target by method name and calls it
 * with the argument words turned into values.
 */
#include "tools/trials/trial_call.h"

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

void TrialCall::EachFrame(float seconds) {
    // The wait is added to what is left, so lateness carries over: -0.006 with an interval of 1.5
    // leaves 1.494. This happens before the search, so a single call that fails is reported once.
    if ((left_ -= seconds) > 0) return;
    if (every > 0)
        left_ += every;
    else
        SetEnabled(false);
    engine::Component* called = nullptr;
    // The search doesn't stop at a match, so the last component with such a method is called.
    if (target)
        for (engine::Component* component : target->Components())
            if (!TypeOf(*component).FindMethods(method).empty()) called = component;
    if (!called) return engine::Error("{}: its target has no component with a method {}", Describe(), method);
    std::vector<engine::Value> values;
    double number;
    for (const std::string& word : arguments) {
        // The fixed words are tried first, then numbers; whatever is left goes as text.
        if (word == "object")
            values.emplace_back(object.Get());
        else if (word == "true" || word == "false")
            values.emplace_back(word == "true");
        else if (engine::Parse(word, number))
            values.emplace_back(number);
        else
            values.emplace_back(word);
    }
    engine::CallByName(*called, method, values);
}

DESCRIBE(TrialCall) {
    using T = TrialCall;
    type.Base<engine::Component>();
    type.Fields<&T::target, &T::method, &T::arguments, &T::object, &T::after, &T::every>();
}
