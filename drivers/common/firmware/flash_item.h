// Firmware whose files have a header with a name and a version, and then an image for the device's flash.
#ifndef FLASH_ITEM_H
#define FLASH_ITEM_H

#include <memory>

#include "drivers/common/firmware/fw_spec.h"

class DeviceModule;

class FlashItem : public FwItem {
public:
    FlashItem(DeviceModule& device, const FwSpec& spec, const FwModel& model);

    std::wstring description(int32_t language) const override;
    std::wstring notice(int32_t language) const override;
    std::wstring versionOnDevice() override { return dottedText(version()); }
    FwCheck check(const FwFile& file) override;
    int32_t transfer(const FwDownload& download) override;
    bool abortsWhenReady() const override { return m_spec.abortsWhenReady; }

protected:
    virtual const FwModel& model() const { return m_model; }
    // What the device runs. A new image changes it only after a cold reset.
    virtual uint32_t version() { return m_version; }
    virtual std::unique_ptr<FwLink> openLink(const FwDownload& download) const;

    const FwSpec& m_spec;
    const DaqKernStub& m_kernel;

private:
    std::wstring withModel(std::wstring text) const;
    FwCheck checkForeign(std::wstring_view name) const;

    const FwModel& m_model;
    Mailbox& m_mailbox;
    const uint32_t m_version;
};

#endif
