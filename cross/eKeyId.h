#pragma once

// The texts of Plugin_String_Both.txt.
enum eKeyId {
    TextDevelopTitle = 100,
    TextBaseSetting = 101,
    TextCameraSetting = 102,
    TextCaptureSetting = 103,
    TextSavedSetting = 104,
    TextFillLight = 105,
    TextFileSize = 106,    // with a place for the megabytes
    TextColorSpace = 107,  // with a place for its name
    TextSeconds = 108,
    TextExposureMode = 109,  // the first of five: P, A, S, M, O
    TextWhiteBalance = 114,  // the first of nine, from sunlight to flash
    TextWhiteBalanceAuto = 123,
    TextWhiteBalanceAutoNatural = 124,
    TextWhiteBalanceTemperature = 125,
    TextWhiteBalanceCustom = 127,
    TextColorMode = 129,  // the first of ten, from standard to cinema
    TextOk = 140,
    TextCancel = 141,
    TextFinish = 142,
    TextCautionTitle = 1000,
    TextCaution = 1001,
    TextCautionNeverAgain = 1002,
    TextCautionOk = 1003,
    TextVersionTitle = 2001,
    TextProgress = 3001,
    TextMessageTitle = 3002,
    TextCannotOpen = 3003,
    TextMemoryShort = 3004,
    TextNotSaved = 3005,
};
