/*
 * Reads the delivery values of a played-back action and records those of new imports, using the
 * host's descriptor suite. One reader, opened at prepare, stays in the globals and moves on by one
 * picture at each start, until the list is used up or closed. In the other direction each finish
 * adds a handle to the stored ones, and these are written together as one list at the end. Handles
 * made on the way belong to this code until they are disposed of or put into the record.
 */
#include "cross/ImportPluginScripting.h"

#include <cmath>
#include <utility>

namespace {

// A recorded action is a list of Picture objects under PictureList; the keys below stand inside
// each object.
constexpr uint32_t PictureList = FourCharacters("mulK"), Picture = FourCharacters("mulS");
constexpr uint32_t Vertical = FourCharacters("Vrtc"), Horizontal = FourCharacters("Hrzn");
constexpr uint32_t Pixels = FourCharacters("#Pxl");
constexpr uint32_t Mode = FourCharacters("Md  "), ModeType = FourCharacters("grmT");
constexpr uint32_t Invert = FourCharacters("Invr"), Alpha = FourCharacters("alpT");

constexpr uint32_t Modes[] = {FourCharacters("bitM"), FourCharacters("gryS"), FourCharacters("indX"),
                              FourCharacters("rgbC")};  // in the order of AcquireRecord::Mode

AcquireRecord::Mode GetPlugInMode(uint32_t code) {
    for (AcquireRecord::Mode mode : {AcquireRecord::Bitmap, AcquireRecord::Grey, AcquireRecord::Indexed}) {
        if (Modes[mode] == code) return mode;
    }
    // Covers unknown codes as well as the code of RGB itself.
    return AcquireRecord::RGB;
}

const DescriptorSuite* Suite(const Globals& globals) {
    return globals.record->descriptors ? globals.record->descriptors->suite : nullptr;
}

void Close(Globals& globals, DescriptorReader reader) {
    const int16_t answer = Suite(globals)->closeReader(reader);
    // A missing value is no failure of the step: what the descriptor lacks keeps its earlier
    // setting.
    if (answer != 0 && answer != HostMissingValue) *globals.result = answer;
}

void SwitchScriptInfo(Globals& globals, DescriptorReader reader) {
    const DescriptorSuite& suite = *Suite(globals);
    auto readPixels = [&](int32_t& value) {
        double pixels = 0;
        if (suite.getUnitFloat(reader, Pixels, &pixels) == 0) {
            // Limited before the cast, so the result always fits: 0.4 becomes 1, 50000 becomes
            // 30000, and NaN becomes 1, because fmax prefers the number.
            value = static_cast<int32_t>(std::fmin(std::fmax(pixels, 1), 30000));
        }
    };
    // Takes the keys in whatever order they come and passes over unknown ones.
    for (uint32_t key; suite.nextKey(reader, &key);) {
        if (key == Vertical) readPixels(globals.vertical);
        if (key == Horizontal) readPixels(globals.horizontal);
        if (uint32_t code; key == Mode && suite.getEnumerated(reader, &code) == 0) {
            globals.imageMode = GetPlugInMode(code);
        }
        if (key == Invert) suite.getBoolean(reader, &globals.invert);
        if (key == Alpha) suite.getBoolean(reader, &globals.alpha);
    }
}

void WriteScriptParams(Globals& globals) {
    const DescriptorSuite& suite = *Suite(globals);
    DescriptorWriter writer = suite.openWriter();
    // The count goes before the objects, as OpenScriptParams reads it right after the list's key.
    if (writer) suite.putCount(writer, PictureList, static_cast<uint32_t>(globals.storedCount));
    for (int i = 0; i < globals.storedCount; ++i) {
        if (writer) suite.putObject(writer, PictureList, Picture, globals.stored[i]);
        // Disposed of even when no writer could be opened, since the count is set to 0 below and
        // the handles would be lost.
        globals.record->handles->dispose(globals.stored[i]);
    }
    globals.storedCount = 0;
    if (!writer) return;
    HostHandle& descriptor = globals.record->descriptors->descriptor;
    HostHandle written = nullptr;
    // The record's old descriptor is replaced only once the new one is complete; on failure it
    // stays.
    if (suite.closeWriter(writer, &written) != 0) return;
    if (descriptor) globals.record->handles->dispose(descriptor);
    descriptor = written;
}

}  // namespace

void ValidateParameters(Globals& globals) {
    if (!globals.reset) return;
    // Reader and stored handles must go first, because the assignment below overwrites the only
    // references to them.
    CloseScriptParams(globals);
    for (int i = 0; i < globals.storedCount; ++i) globals.record->handles->dispose(globals.stored[i]);
    Globals first;
    first.record = globals.record;
    first.result = globals.result;
    // The number has to survive, or IsCurrent would take the import for an outdated one. The reset
    // flag does not, so the next step starts normally.
    first.import = globals.import;
    globals = first;
}

void OpenScriptParams(Globals& globals) {
    const DescriptorSuite* suite = Suite(globals);
    if (!suite) return;
    globals.reader = suite->openReader(globals.record->descriptors->descriptor, nullptr);
    // Stops right behind the list's key, leaving the reader in front of the first picture. Without
    // such a key the count stays 0, and ReadScriptParams closes the reader.
    for (uint32_t key; globals.reader && suite->nextKey(globals.reader, &key);) {
        if (key != PictureList) continue;
        suite->getCount(globals.reader, &globals.listCount);
        break;
    }
    globals.dialogs = globals.record->descriptors->playDialog == DescriptorParameters::Display;
}

void ReadScriptParams(Globals& globals) {
    if (!globals.reader) return;
    if (globals.listCount == 0) return CloseScriptParams(globals);

    const DescriptorSuite& suite = *Suite(globals);
    // CreateDescriptor leaves this key out when the value is false, so a missing key must not keep
    // the value of the picture before.
    globals.invert = false;
    uint32_t key = 0;
    HostHandle picture = nullptr;
    if (!suite.nextKey(globals.reader, &key) || suite.getObject(globals.reader, Picture, &picture) != 0) {
        return CloseScriptParams(globals);  // the list is shorter than it says
    }
    // The list of keys ends with 0.
    constexpr uint32_t required[] = {Vertical, Horizontal, Mode, 0};
    if (DescriptorReader reader = suite.openReader(picture, required)) {
        SwitchScriptInfo(globals, reader);
        Close(globals, reader);
    }
    globals.record->handles->dispose(picture);
    globals.acquireAgain = true;
    // Closing also clears acquireAgain, so this must follow the line above. With three pictures
    // the starts leave counts of 2, 1 and 0, and only the first two ask for another.
    if (--globals.listCount == 0) CloseScriptParams(globals);
}

void CloseScriptParams(Globals& globals) {
    // Emptied before it is closed, so a second call finds no reader to close.
    if (globals.reader) Close(globals, std::exchange(globals.reader, nullptr));
    globals.listCount = 0;
    globals.acquireAgain = false;
}

void CreateDescriptor(Globals& globals) {
    const DescriptorSuite* suite = Suite(globals);
    DescriptorWriter writer = suite ? suite->openWriter() : nullptr;
    if (!writer) return;
    suite->putUnitFloat(writer, Vertical, Pixels, globals.vertical);
    suite->putUnitFloat(writer, Horizontal, Pixels, globals.horizontal);
    suite->putEnumerated(writer, Mode, ModeType, Modes[globals.imageMode]);
    if (globals.invert) suite->putBoolean(writer, Invert, true);
    if (globals.alpha) suite->putBoolean(writer, Alpha, true);
    HostHandle picture = nullptr;
    if (suite->closeWriter(writer, &picture) != 0) return;
    if (globals.storedCount == Globals::MostStored) {
        // When full, the newest takes the last place: the 51st picture replaces the one at index
        // 49, and the first 49 stay.
        globals.record->handles->dispose(globals.stored[--globals.storedCount]);
    }
    globals.stored[globals.storedCount++] = picture;
}

void CheckAndWriteScriptParams(Globals& globals) {
    // With nothing stored the host's descriptor stays as it is. Stored pictures also imply that
    // there is a suite, which WriteScriptParams relies on.
    if (globals.storedCount > 0) WriteScriptParams(globals);
}
