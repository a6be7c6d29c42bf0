/*
 * Lets the engine call functions that a host program registers as a table of C callbacks.
 * rvSetHostServices creates or updates one Program per host pointer in a shared map, and
 * servicesOf finds it again by the same pointer, which an instance carries in hostContext. Methods
 * work on a snapshot of the table, so replacing the table during a call doesn't disturb that call.
 * Arguments of script functions go out through ToProgram, and their results come back through
 * fromProgram.
 */
#include <bit>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <vector>

#include "core/instance.h"
#include "core/program_structs.h"
#include "host/api_frame.h"
#include "host/exports/host_services.h"
#include "platform/host_vm.h"

// Functions that host programs provide for their reports: functions for expressions, dialogs, and the
// handling of errors.

using namespace rowvane;

namespace {

// Visitor that turns the alternative held by a HostVm::Value into the C struct. Text is borrowed,
// not copied: the pointer is valid only as long as the visited value lives unchanged.
struct ToProgram {
    RVFunctionValue operator()(std::monostate) const { return {}; }
    RVFunctionValue operator()(bool value) const { return {.type = RV_BOOLEAN, .number = value ? 1.0 : 0.0}; }
    RVFunctionValue operator()(double value) const { return {.type = RV_NUMBER, .number = value}; }
    RVFunctionValue operator()(const rowvane::Decimal& value) const {
        // The cast compiles only if both Decimal types have the same size, so a change to one of
        // them has to be made in the other too.
        return {.type = RV_DECIMAL, .decimal = std::bit_cast<::RVDecimal>(value)};
    }
    RVFunctionValue operator()(const rowvane::DateTime& value) const {
        // A moment without a date goes out as RV_TIME and any other as RV_DATETIME. RV_DATE is
        // accepted from the host by fromProgram but never sent.
        return {.type = value.hasDate() ? RV_DATETIME : RV_TIME,
                .moment = std::bit_cast<::RVDateTime>(value)};
    }
    RVFunctionValue operator()(const std::u16string& value) const {
        return {.type = RV_TEXT, .text = value.c_str()};
    }
};

HostVm::Value fromProgram(const RVFunctionValue& value) {
    switch (value.type) {
        case 0:
            return {};
        case RV_TEXT:
            // The text is copied, so the host's string isn't needed after this. A null pointer
            // gives a null value, which differs from an empty text.
            return value.text ? HostVm::Value(std::u16string(value.text)) : HostVm::Value();
        case RV_DECIMAL:
            return std::bit_cast<rowvane::Decimal>(value.decimal);
        case RV_BOOLEAN:
            return value.number != 0;
        case RV_TIME:
        case RV_DATE:
        case RV_DATETIME:
            return std::bit_cast<rowvane::DateTime>(value.moment);
        // Every other type code is read from `number`, so a host that answers with an integer type
        // has to fill that field.
        default:
            return value.number;
    }
}

class Program final : public HostVm {
 public:
    // Installs an empty table at once, so services() can be dereferenced before the host has
    // registered anything.
    explicit Program(void* host) : host_(host) { set(nullptr); }

    // Builds a new constant table instead of changing the current one. A caller that holds the
    // previous table keeps it alive through its shared_ptr.
    void set(const RVHostServices* services) { services_.set(std::make_shared<const Services>(services)); }

    void setResolveName(decltype(RVHostServices::resolveName) resolve) {
        RVHostServices other = *services();
        other.resolveName = resolve;
        // The copy is a complete struct, whatever size the host once registered, so its size is
        // stated anew before set() reads it.
        other.size = sizeof other;
        set(&other);
    }

    bool isSilent() const override { return services()->isSilent != 0; }
    bool showsErrors() const override { return services()->showsErrors != 0; }
    std::uintptr_t context() const override { return reinterpret_cast<std::uintptr_t>(host_); }
    std::u16string vmHostGetText() const override { return services()->ownTitle; }

    std::vector<std::u16string> vmSessionGetLibraryList() const override { return services()->ownLibraries; }

    std::optional<std::u16string> resolveResourceName(std::u16string_view name) const override {
        const auto own = services();
        if (!own->resolveName) return std::nullopt;
        return textFrom([&](char16_t* text, std::int32_t length) {
            // The C function needs a terminating null, which a string_view needn't have. The
            // temporary string lives until the call returns.
            return own->resolveName(host_, std::u16string(name).c_str(), text, length);
        });
    }

    bool hasFormatDialog() const { return services()->chooseFormat != nullptr; }
    std::optional<std::u16string> chooseFormat(RVHandle owner, const std::u16string& format, int kind) const {
        const auto own = services();
        // Checked again, because the table may have been replaced between hasFormatDialog() and
        // the moment the user opens the dialog.
        if (!own->chooseFormat) return std::nullopt;
        return textFrom([&](char16_t* text, std::int32_t length) {
            return own->chooseFormat(host_, owner, format.c_str(), kind, text, length);
        });
    }

    Function vmFunctionFind(std::u16string_view name, std::span<const Type> arguments) override {
        const auto own = services();
        // Both callbacks are needed: a function that could be found but not called is treated as
        // if the host had none.
        if (!own->findFunction || !own->callFunction) return {};
        const std::u16string text(name);
        std::vector<std::int32_t> types;
        for (Type type : arguments) types.push_back(type);
        const std::int32_t type =
            own->findFunction(host_, text.c_str(), types.data(), static_cast<std::int32_t>(types.size()));
        // A positive answer is the type of the result, 0 means that the name is unknown, and a
        // negative one that the name exists with other arguments.
        if (type <= 0) return {.found = type == 0 ? Found::Unknown : Found::OtherArguments};
        // Locked only after the callback has returned, so host code never runs while this mutex is
        // held.
        std::lock_guard lock(mutex_);
        // Elements of a std::set keep their address when others are inserted, and inserting a
        // known name finds the existing element. So the id stays valid, and looking up the same
        // name twice gives the same id.
        return {Found::Yes, static_cast<Type>(type),
                reinterpret_cast<std::uintptr_t>(&*names_.insert(text).first)};
    }

    Value vmFunctionInvoke(const Function& function, std::span<const Value> arguments) override {
        std::vector<RVFunctionValue> values;
        for (const Value& argument : arguments) values.push_back(std::visit(ToProgram(), argument));
        RVFunctionValue result{};
        const auto own = services();
        // The host may have replaced its table since vmFunctionFind, so the callback is checked
        // here too.
        if (!own->callFunction) return {};
        own->callFunction(host_, reinterpret_cast<const std::u16string*>(function.id)->c_str(), values.data(),
                          static_cast<std::int32_t>(values.size()), &result);
        return fromProgram(result);
    }

    int chainFailed(RVHandle control, int number, const std::u16string& message, RVFunctionValue* value) {
        constexpr std::int32_t ignore = 1, answerValue = 3;
        const auto own = services();
        if (!own->chainFailed) return number;
        RVFunctionValue given{};
        const std::int32_t action =
            own->chainFailed(host_, control, number, message.c_str(), value ? &given : nullptr);
        // The script gets its error unless the host answers 1, or answers 3 and the caller has
        // room for a value. With `value` null, an answer of 3 therefore still returns `number`; an
        // answer of 1 returns 0 and, if there is room, an empty value.
        if (action != ignore && (action != answerValue || !value)) return number;
        if (value) *value = action == answerValue ? given : RVFunctionValue{};
        return 0;
    }

 private:
    // Returns the text that a function of the host program has written to its buffer, or nothing if the
    // function returned 0.
    template <typename Call>
    static std::optional<std::u16string> textFrom(Call call) {
        constexpr std::int32_t longest = 1024;
        // One unit more than the host is told, and filled with zeros: a host that writes all 1024
        // units without a terminator still leaves a terminated text.
        char16_t text[longest + 1] = {};
        return call(text, longest) != 0 ? std::optional(std::u16string(text)) : std::nullopt;
    }

    struct Services : RVHostServices {
        // Copies the title and library names, so readers of ownTitle and ownLibraries don't depend
        // on the host's strings. The base is initialized first, which is why `title` and
        // `libraries` can be used here.
        explicit Services(const RVHostServices* given)
            : RVHostServices(given ? knownPart(*given) : RVHostServices{}), ownTitle(textOf(title)) {
            for (std::int32_t i = 0; libraries && i < libraryCount; ++i)
                ownLibraries.emplace_back(textOf(libraries[i]));
        }
        std::u16string ownTitle;
        std::vector<std::u16string> ownLibraries;
    };
    std::shared_ptr<const Services> services() const { return services_.get(); }

    void* host_;
    ProgramFunctions<Services> services_;  // never null
    std::mutex mutex_;
    std::set<std::u16string> names_;  // of functions that were found; their addresses are the ids
};

// Host programs are never removed, because controls refer to them.
struct Programs {
    std::mutex mutex;
    // A map doesn't move its elements, so the pointers that servicesOf gives out stay valid when
    // further hosts are added.
    std::map<void*, Program> all;
};
Programs& programs() {
    static Programs only;
    return only;
}

}  // namespace

HostVm* rowvane::servicesOf(void* host) {
    std::lock_guard lock(programs().mutex);
    auto found = programs().all.find(host);
    return found == programs().all.end() ? nullptr : &found->second;
}

bool rowvane::setResolveName(RVInstance& instance, decltype(RVHostServices::resolveName) resolve) {
    // The map holds only Program objects, which makes the downcast from HostVm correct.
    auto* program = static_cast<Program*>(servicesOf(reinterpret_cast<void*>(instance.hostContext)));
    if (program) program->setResolveName(resolve);
    return program != nullptr;
}

std::function<std::optional<std::u16string>(RVHandle, const std::u16string&, int)> rowvane::formatDialogOf(
    void* host) {
    const auto* program = static_cast<const Program*>(servicesOf(host));
    if (!program || !program->hasFormatDialog()) return nullptr;
    // The function can keep the bare pointer for as long as it likes, because programs are never
    // removed.
    return [program](RVHandle owner, const std::u16string& format, int kind) {
        return program->chooseFormat(owner, format, kind);
    };
}

int rowvane::chainFailed(RVInstance& instance, RVHandle control, int number, const std::u16string& message,
                         RVFunctionValue* value) {
    auto* program = static_cast<Program*>(servicesOf(reinterpret_cast<void*>(instance.hostContext)));
    return program ? program->chainFailed(control, number, message, value) : number;
}

int32_t rvSetHostServices(void* host, const RVHostServices* services) {
    return guarded([=] {
        // Null `services` is allowed and clears the callbacks. Otherwise the struct must at least
        // contain its own size field.
        if (!host || (services && services->size < sizeof services->size)) return int{RV_ERR_HANDLE};
        std::lock_guard lock(programs().mutex);
        // For a known host, try_emplace leaves the Program in place and only its table is
        // exchanged, so controls that already use it see the new callbacks.
        programs().all.try_emplace(host, host).first->second.set(services);
        return 0;
    });
}
