#include "core/show_help.h"

#include "core/instance.h"
#include "platform/window/user_interface.h"

namespace rowvane {

void rvShowHelp(const RVInstance& instance, std::u16string_view topic) {
    const HelpSettings& help = instance.help;
    if (help.file.empty()) return;
    HelpRequest request;
    request.owner = topLevelOf(WindowHandle(instance.window));
    request.file = help.file;
    request.topic = topic.empty() ? help.topic : std::u16string(topic);
    request.kind = help.command == 1   ? HelpRequest::Kind::Context
                   : help.command == 2 ? HelpRequest::Kind::Key
                                       : HelpRequest::Kind::Index;
    showHelp(request);
}

}  // namespace rowvane
