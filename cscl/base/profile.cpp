// XML profiles: settings that were saved for the modules of a device.
//
//     <Profile>                           the names of this element
//         <DaqAi ModuleIndex="0">
//             <Property ID="65">          and of this one don't matter
//                 <Attribute>1</Attribute>
//                 <Value>3</Value>
//
// A property with bit 0 of its attribute set is written to the module. Its value has the form that values
// have in the configuration database.
#include <stdio.h>
#include <stdlib.h>
#include <tinyxml2.h>

#include <filesystem>
#include <memory>
#include <optional>
#include <utility>

#include "cscl/base/daq_ctrl_base.h"
#include "cscl/base/property.h"
#include "user/guarded.h"
#include "user/wide_text.h"

using tinyxml2::XMLElement;

namespace {

const char* elementName(ModuleType type)
{
    switch (type) {
    case DaqAi:
        return "DaqAi";
    case DaqAo:
        return "DaqAo";
    case DaqDio:
        return "DaqDio";
    case DaqCounter:
        return "DaqCounter";
    default:
        return nullptr;
    }
}

// What is missing or no number reads as 0. A number that doesn't fit matches nothing.
std::optional<int32_t> toNumber(const char* text)
{
    const long long number = text ? strtoll(text, nullptr, 10) : 0;
    return std::in_range<int32_t>(number) ? std::optional(int32_t(number)) : std::nullopt;
}

// A pipe or a device might never answer.
bool load(tinyxml2::XMLDocument& document, const std::string& path)
{
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) {
        return false;
    }
    const std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(path.c_str(), "rbe"), fclose);
    return file && document.LoadFile(file.get()) == tinyxml2::XML_SUCCESS && document.RootElement();
}

const char* textOf(const XMLElement& property, const char* part)
{
    const XMLElement* const element = property.FirstChildElement(part);
    return element ? element->GetText() : nullptr;
}

// What can't be converted or is not supported is passed over. A setting that fails keeps none of the others
// from being written.
ErrorCode writeText(DaqModule& module, PropertyId id, const char* text)
{
    return guarded([&] {
        alignas(double) uint8_t value[4096];
        uint32_t size = sizeof value;
        if (checkRead(PropStringToValueA(id, text, &size, value)) != Success) {
            return Success;
        }
        const ErrorCode result = PropWriteHelper(module, id, size, value);
        return result == ErrorPropNotSpted ? Success : result;
    });
}

ErrorCode writeSettings(DaqCtrlBaseImpl& control, const XMLElement& settings)
{
    int32_t count = 0;
    int32_t failed = 0;
    for (const XMLElement* property = settings.FirstChildElement(); property;
         property = property->NextSiblingElement()) {
        const auto numberIn = [](const char* text) { return text ? toNumber(text) : std::nullopt; };
        const std::optional<int32_t> id = numberIn(property->Attribute("ID"));
        const std::optional<int32_t> attribute = numberIn(textOf(*property, "Attribute"));
        const char* const value = textOf(*property, "Value");
        if (attribute && !(*attribute & Writable)) {
            continue;
        }
        count++;
        if (!id || !attribute || !value || ZelFailed(writeText(control.module(), PropertyId(*id), value))) {
            failed++;
        } else {
            control.OnPropChanged();
        }
    }
    return failed == 0 ? Success : failed == count ? ErrorPropAllFailed : WarningPropPartialFailed;
}

} // namespace

ErrorCode DaqCtrlBaseImpl::LoadProfile(const wchar_t* path)
{
    if (!isSelected()) {
        return ErrorFuncNotInited;
    }
    if (const ErrorCode refusal = checkRules(WhenSelected | WhenNotRunning)) {
        return refusal;
    }
    tinyxml2::XMLDocument document(true, tinyxml2::COLLAPSE_WHITESPACE);
    if (!path || !load(document, toUtf8(path))) {
        return WarningProfileNotValid;
    }
    const char* const name = elementName(module()->getType());
    if (!name) {
        return ErrorFuncNotSpted;
    }
    const XMLElement* settings = document.RootElement()->FirstChildElement(name);
    while (settings && toNumber(settings->Attribute("ModuleIndex")) != module()->getNumber()) {
        settings = settings->NextSiblingElement(name);
    }
    if (!settings) {
        return WarningProfileNotValid;
    }
    const ErrorCode result = writeSettings(*this, *settings);
    if (!ZelFailed(result)) {
        ReloadProperties();
    }
    return result;
}
