#include <gtest/gtest.h>

#include "sim/kernel.h"
#include "tests/support/plug_in.h"

TEST(Devices, Open)
{
    for (const sim::Family* family : sim::families()) {
        for (const sim::Product& product : family->products) {
            SCOPED_TRACE(product.name);
            sim::Kernel kernel;
            OpenDevice device(kernel.plugIn(product.id));
            EXPECT_EQ(device.result, Success);
        }
    }
}
