-- The tables of the configuration database. The libraries read some of them by the columns' positions, so
-- new columns go to the end.

CREATE TABLE device_map(
    DeviceNumber INTEGER PRIMARY KEY,
    ProductID INTEGER,
    BoardID INTEGER,
    BusSlot INTEGER,
    Active INTEGER,
    TerminalBoard INTEGER,
    DriverSPEC INTEGER,
    DriverName TEXT,
    DevicePath TEXT,
    Description TEXT,
    Parameter TEXT,
    FusionID TEXT,
    TreePath TEXT);

-- `Model` is the product id as text, in upper-case digits: 0x81A. Programs that list the supported products
-- expect nine columns.
CREATE TABLE supp_product(
    Model TEXT PRIMARY KEY,
    Name TEXT,
    Bus TEXT,
    DriverName TEXT,
    Reserved4 TEXT,
    Reserved5 TEXT,
    Reserved6 TEXT,
    Reserved7 TEXT,
    Reserved8 TEXT);

-- Each product has a further table, prop_dev_0x81a, with the values that its driver doesn't answer itself:
-- (Category, ID, Replay, Size, Value).

CREATE TABLE prop_attr(
    ID INTEGER PRIMARY KEY,
    Symbol TEXT UNIQUE,
    Description TEXT,
    Type INTEGER,
    Attribute INTEGER,
    Tip TEXT);

CREATE TABLE enum_string(
    Category TEXT,
    ID INTEGER,
    Text TEXT,
    Text_zh_cn TEXT,
    Text_zh_tw TEXT,
    Symbol TEXT,
    PRIMARY KEY(Category, ID));

CREATE TABLE vrg_info(
    ID INTEGER PRIMARY KEY,
    Unit INTEGER,
    Low REAL,
    High REAL,
    Description TEXT);

CREATE TABLE misc(
    Name TEXT PRIMARY KEY,
    Value TEXT);
