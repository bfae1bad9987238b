// What a driver says of the firmware of its devices.
#ifndef FW_SPEC_H
#define FW_SPEC_H

#include <initializer_list>
#include <variant>

#include "drivers/common/device/module_text.h"
#include "drivers/common/firmware/fw_item.h"
#include "drivers/common/firmware/fw_version.h"
#include "drivers/common/firmware/mailbox_link.h"
#include "drivers/common/firmware/usb_links.h"

// A board of a product that is told from later ones by a 16-bit word of the block.
struct BoardVariant {
    uint32_t at = 0;
    uint16_t code = 0;
};

constexpr BoardVariant kFirstBoard = {.at = 0x0C, .code = 0xA100}; // later digital cards have "-BE" names

struct FwModel {
    uint32_t product;
    const wchar_t* name;            // that its files carry
    const wchar_t* title = nullptr; // what people call it, where that is not the name
    BoardVariant variant = {};
};

// "{name}" and "{title}" stand for those of the model.
constexpr Translated kFpgaCode = {L"{title} FPGA code", L"{title} 固件", L"{title} 韌體"};
constexpr Translated kFpgaCodeUnspaced = {L"{title} FPGA code", L"{title}固件", L"{title}韌體"};
constexpr Translated kColdReset = {
    L"The device's firmware will be loaded after cold reset!",
    L"设备只有断电重启后才能加载新的固件！",
    L"設備只有斷電重啟后才能加載新的韌體！",
};

struct FwSpec {
    std::initializer_list<FwModel> models; // the first that fits the device counts
    bool englishOnly = false;              // programs cannot choose the language
    Translated description = kFpgaCode;
    Translated notice = kColdReset;

    FileVersion (*readVersion)(std::string_view text) = ::readVersion;
    FwProgress foreignFile = kFwFailed; // the progress that a file with another name leaves
    bool interchangeable = false;       // `FwMandatory` also writes a file for another of the models
    bool abortsWhenReady = false;       // see `FwItem`

    std::variant<MailboxLinkSpec, PacedLinkSpec, PolledLinkSpec> link;
};

// The multifunction cards of the first generation.
constexpr FwSpec firstGenerationFirmware(std::initializer_list<FwModel> models)
{
    return {
        .models = models,
        .englishOnly = true,
        .notice = {L"Don't close or remove device during the download processing!"
                   L"Once the download is complete, please cold reset your computer!"},
        .readVersion = readFourPartVersion,
        .link =
            MailboxLinkSpec{
                .address = 0x200000,
                .largeFromZero = true,
                .command = MailboxCommand::TwoWrites,
                .pause = 10,
                .retryPause = 0,
                .closingSteps = 0,
            },
    };
}

#endif
