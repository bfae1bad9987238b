// A plug-in whose devices the test makes. FACTORY is the function that it exports for them.
#include "tests/support/fake_driver/fake_driver.h"

ZEL_EXTERN_C ZEL_EXPORT FakeFactory fakeFactory;
FakeFactory fakeFactory;

ZEL_EXTERN_C ZEL_EXPORT ErrorCode FACTORY(int32_t deviceNumber, AccessMode mode, void** device)
{
    return fakeFactory(deviceNumber, mode, device);
}
