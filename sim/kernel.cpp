#include "sim/kernel.h"

#include <errno.h>
#include <fcntl.h>
#include <pthread.h>
#include <signal.h>
#include <stdlib.h>
#include <string.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <stdexcept>
#include <thread>

#include "sim/event_device.h"
#include "sim/machine_lock.h"
#include "sim/seed.h"
#include "user/platform.h"
#include "user/zelutil.h"

namespace sim {

namespace {

struct RegisterWindow {
    size_t length;
    Card* card;
};

constexpr const char* kFolderName = "zelk-sim-";
constexpr const char* kDatabaseName = "config.db";

ZelPlatform realMachine;
Kernel* running = nullptr;
std::map<uintptr_t, RegisterWindow> windows; // that drivers have mapped, by their address

} // namespace

std::recursive_mutex& machineMutex()
{
    static std::recursive_mutex& mutex = *new std::recursive_mutex;
    return mutex;
}

// The calls that libraries and drivers make, as `zelPlatform` takes them.
struct Kernel::Calls {
    template <class Match>
    static Card* findCard(Match match)
    {
        if (running) {
            for (const auto& card : running->m_cards) {
                if (match(*card)) {
                    return card.get();
                }
            }
        }
        return nullptr;
    }

    static Card* cardAt(const char* path)
    {
        return findCard([&](const Card& card) { return card.path == path; });
    }

    static Card* cardBehind(int descriptor)
    {
        return findCard([&](const Card& card) { return card.m_blockFile->isBehind(descriptor); });
    }

    static bool hasMaster() { return running && running->m_master.m_loaded; }

    static bool isMasterAt(const char* path)
    {
        return hasMaster() && strcmp(path, ethercat::Master::kPath) == 0;
    }

    static int fail(int error)
    {
        errno = error;
        return -1;
    }

    static bool exists(const char* path)
    {
        MachineLock lock;
        const Card* card = cardAt(path);
        return card ? card->m_present : isMasterAt(path) || realMachine.exists(path);
    }

    static int open(const char* path, int flags)
    {
        MachineLock lock;
        if (strcmp(path, zelPlatform.eventDevice) == 0) {
            return EventDevice::get().open();
        }
        if (isMasterAt(path)) {
            return ethercat::Master::node().open(flags);
        }
        Card* card = cardAt(path);
        if (!card) {
            return realMachine.open(path, flags);
        }
        if (!card->m_present) {
            return fail(ENODEV);
        }
        return card->hesitates(Whim::LateNodes) ? fail(EACCES) : card->m_blockFile->open(flags);
    }

    static int close(int descriptor) { return realMachine.close(descriptor); }

    static int ioctl(int descriptor, unsigned long request, uintptr_t argument)
    {
        if (EventDevice::get().owns(descriptor)) {
            return EventDevice::get().request(request, argument); // may wait: the machine is not locked
        }
        MachineLock lock;
        if (running && running->m_whims.interrupts()) {
            return fail(EINTR);
        }
        Card* card = cardBehind(descriptor);
        if (!card && hasMaster() && ethercat::Master::node().isBehind(descriptor)) {
            return running->m_master.request(uint32_t(request), reinterpret_cast<uint8_t*>(argument))
                       ? 0
                       : fail(EIO);
        }
        if (!card) {
            return realMachine.ioctl(descriptor, request, argument);
        }
        const int error = card->request(uint32_t(request), argument);
        return error == 0 ? 0 : fail(error);
    }

    static void* mmap(void* address, size_t length, int protection, int flags, int descriptor, off_t offset)
    {
        MachineLock lock;
        Card* card = descriptor == -1 ? nullptr : cardBehind(descriptor);
        if (!card && MemoryFile::isOne(descriptor)) { // from before a re-plug
            errno = ENODEV;
            return MAP_FAILED;
        }
        if (!card) {
            return realMachine.mmap(address, length, protection, flags, descriptor, offset);
        }
        const bool writable = (fcntl(descriptor, F_GETFL) & O_ACCMODE) == O_RDWR;
        if ((protection & PROT_WRITE) != 0 && !writable) {
            errno = EACCES;
            return MAP_FAILED;
        }
        const MemoryFile* file = card->fileAt(uint64_t(offset));
        if (!file || (uint64_t(offset) != kBlockOffset && length > file->size())) {
            errno = EINVAL;
            return MAP_FAILED;
        }
        void* start = realMachine.mmap(address, length, protection, flags, file->descriptor(), 0);
        if (start != MAP_FAILED && uint64_t(offset) == kWindowOffset) {
            windows[uintptr_t(start)] = {length, card};
        }
        return start;
    }

    static int munmap(void* address, size_t length)
    {
        MachineLock lock;
        windows.erase(uintptr_t(address));
        if (running) {
            for (const auto& card : running->m_cards) {
                card->unmapped(address, length);
            }
        }
        return realMachine.munmap(address, length);
    }

    // The registers that stand at this address, and their offset there; null for other memory.
    static Registers* registersAt(uintptr_t address, uint32_t& offset)
    {
        auto next = windows.upper_bound(address);
        if (next == windows.begin()) {
            return nullptr;
        }
        const auto& [start, window] = *std::prev(next);
        if (address - start >= window.length) {
            return nullptr;
        }
        Card& card = *window.card;
        offset = uint32_t(address - start) - card.family.registersAt;
        if (offset < card.registers.size()) {
            return &card.registers;
        }
        offset -= uint32_t(card.registers.size());
        return &card.mailbox;
    }

    static uint32_t readRegister(const volatile void* address, uint32_t width)
    {
        MachineLock lock;
        uint32_t offset;
        Registers* registers = registersAt(uintptr_t(address), offset);
        return registers ? registers->read(offset, width) : realMachine.readRegister(address, width);
    }

    static void writeRegister(volatile void* address, uint32_t value, uint32_t width)
    {
        MachineLock lock;
        uint32_t offset;
        Registers* registers = registersAt(uintptr_t(address), offset);
        realMachine.writeRegister(address, value, width); // faults when the driver may not write
        if (registers) {
            registers->write(offset, value, width);
        }
    }

    static uint64_t now()
    {
        MachineLock lock;
        return running ? running->m_clock.now() : realMachine.now();
    }

    static std::function<void(uint32_t)> pauseHandler()
    {
        MachineLock lock;
        return running ? running->m_pauseHandler : nullptr;
    }

    static bool isLate()
    {
        MachineLock lock;
        return running && running->m_whims.isLate(Whims::States);
    }

    // A driver that waits for what is late gets it, however busy the real machine is.
    static void pause(uint32_t microseconds)
    {
        constexpr uint32_t kStep = 200;
        if (const auto handler = pauseHandler()) {
            handler(microseconds);
        }
        while (isLate()) {
            realMachine.pause(kStep);
        }
        std::this_thread::yield();
    }

    // The members stay in place for good: threads of the libraries that outlive a kernel go on using them.
    static bool install()
    {
        realMachine = zelPlatform;
        zelPlatform.exists = exists;
        zelPlatform.open = open;
        zelPlatform.close = close;
        zelPlatform.ioctl = ioctl;
        zelPlatform.mmap = mmap;
        zelPlatform.munmap = munmap;
        zelPlatform.readRegister = readRegister;
        zelPlatform.writeRegister = writeRegister;
        zelPlatform.now = now;
        zelPlatform.pause = pause;
        return true;
    }
};

// A process that crashes, or runs another program in its place, leaves its machine's folder. Nobody holds its
// lock then.
static void removeLeftFolders(const std::filesystem::path& parent)
{
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator(parent, ignored)) {
        if (!entry.path().filename().string().starts_with(kFolderName)) {
            continue;
        }
        const int folder = ::open(entry.path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        // A folder without a database is just being made.
        if (folder != -1 && flock(folder, LOCK_EX | LOCK_NB) == 0 &&
            std::filesystem::exists(entry.path() / kDatabaseName, ignored)) {
            std::filesystem::remove_all(entry.path(), ignored);
        }
        ::close(folder);
    }
}

// In memory, if the system offers that: a database on a disk waits for it at each change.
static std::string makeFolder()
{
    for (const std::string& parent :
         {std::string("/dev/shm"), std::filesystem::temp_directory_path().string()}) {
        removeLeftFolders(parent);
        std::string folder = parent + "/" + kFolderName + "XXXXXX";
        if (mkdtemp(folder.data())) {
            return folder;
        }
    }
    throw std::system_error(errno, std::generic_category(), "the simulated machine's folder");
}

Kernel::Kernel()
{
    static const bool installed = Calls::install();
    (void)installed;

    m_folder = makeFolder();
    m_folderLock = ::open(m_folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    flock(m_folderLock, LOCK_EX);
    m_database = m_folder + "/" + kDatabaseName;
    if (!(std::ofstream(m_database, std::ios::binary) << seedDatabase() << std::flush)) {
        throw std::system_error(errno, std::generic_category(), m_database);
    }

    // The database's lock comes before the machine's: a statement that waits pauses with it.
    if (MachineLock lock; running) {
        throw std::logic_error("one simulated kernel at a time");
    }
    CloseOrvelloConfigDB();
    zelPlatform.configDatabase = m_database.c_str();
    MachineLock lock;
    running = this;
}

Kernel::~Kernel()
{
    m_ticks = {};
    {
        MachineLock lock;
        running = nullptr;
        windows.clear(); // threads may go on while the process ends
    }
    CloseOrvelloConfigDB();
    zelPlatform.configDatabase = realMachine.configDatabase;
    std::error_code ignored;
    std::filesystem::remove_all(m_folder, ignored);
    ::close(m_folderLock);
}

// The row that a kernel driver and the tools of the system make when a device is found.
static void addToDatabase(const DEVICE_HWINFO& identity, const char* path)
{
    DEVICE_HWINFO_EX hardware = {};
    memcpy(&hardware, &identity, sizeof identity);
    const std::string description = identity.DeviceName + (",BID#" + std::to_string(identity.BoardId));
    if (UpdateDeviceInfoDB(hardware, path) != Success ||
        UpdateDeviceFieldADB(int32_t(identity.DeviceNumber), DFN_DESC, description.c_str()) != Success) {
        throw std::runtime_error("the simulated machine's database cannot be written");
    }
}

static DEVICE_HWINFO identityOf(const Card& card)
{
    DEVICE_HWINFO identity = {};
    identity.DeviceNumber = uint32_t(card.number);
    identity.ProductId = card.product.id;
    identity.BoardId = card.block.get<uint32_t>(card.family.head.boardId);
    identity.BusSlot = 1;
    identity.DriverSpec = DRVSPEC_OV4;
    strcpy(identity.DriverName, card.family.driver);
    strcpy(identity.DeviceName, card.product.name);
    return identity;
}

int32_t Kernel::nextNumber() const
{
    auto number = int32_t(m_cards.size() + m_master.slaves().size());
    for (int32_t product = 0; QueryDeviceFieldI32DB(number, DFN_PRODID, &product) == Success;) {
        number++; // a fused device has this one
    }
    return number;
}

Card& Kernel::plugIn(uint32_t productId, uint32_t chassis)
{
    const Family* family = familyOf(productId);
    if (!family) {
        throw std::invalid_argument("no simulated card has this product id");
    }
    const Product& product = *std::find_if(family->products.begin(), family->products.end(),
                                           [&](const Product& each) { return each.id == productId; });

    MachineLock lock;
    Place place = {.number = nextNumber(), .boardId = 0, .slot = 0, .chassis = nullptr};
    if (family->head.slot) {
        place.chassis = &m_chassis.try_emplace(chassis, m_clock).first->second;
        place.slot = 1 + uint32_t(std::ranges::count(m_cards, place.chassis, &Card::chassis));
        place.boardId = chassis << 4 | place.slot;
    } else {
        const auto isAlike = [&](const auto& other) {
            return strcmp(other->product.name, product.name) == 0;
        };
        place.boardId = uint32_t(std::ranges::count_if(m_cards, isAlike));
    }
    m_cards.push_back(std::make_unique<Card>(place, *family, product, m_clock, m_whims));
    addToDatabase(identityOf(*m_cards.back()), m_cards.back()->path.c_str());
    return *m_cards.back();
}

ethercat::Slave& Kernel::hangOnBus(uint32_t productId)
{
    MachineLock lock;
    const int32_t number = nextNumber();
    ethercat::Slave& slave = m_master.add(productId);
    slave.number = number;
    addToDatabase(slave.identity(), ethercat::Master::kPath);
    return slave;
}

void Kernel::onPause(std::function<void(uint32_t)> handler)
{
    MachineLock lock;
    m_pauseHandler = std::move(handler);
}

void Kernel::tick()
{
    MachineLock lock;
    m_clock.hold();
    for (auto& [key, chassis] : m_chassis) {
        chassis.tick();
    }
    for (const auto& card : m_cards) {
        card->tick();
    }
    m_clock.letGo();
}

void Kernel::advance(uint64_t microseconds)
{
    MachineLock lock;
    m_clock.advance(microseconds);
    tick();
}

void Kernel::run()
{
    static constexpr auto kTick = std::chrono::milliseconds(5);
    m_clock.run();
    // A program may block signals, and wait for them in a thread of its own: this one must not take them.
    sigset_t all, ofProgram;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &ofProgram);
    m_ticks = std::jthread([this](std::stop_token stop) {
        while (!stop.stop_requested()) {
            tick();
            std::this_thread::sleep_for(kTick);
        }
    });
    pthread_sigmask(SIG_SETMASK, &ofProgram, nullptr);
}

} // namespace sim
