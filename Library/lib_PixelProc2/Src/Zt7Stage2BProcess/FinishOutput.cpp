/*
 * Works through the output in bands of rows that threads share, and overwrites it in place. Run
 * first saves the guide rows next to each band, because the neighbouring bands may overwrite them
 * at any time. A band then reads its guide in pairs of rows, two rows ahead of the one it
 * finishes, turns them into colours and ratios, and derives from three such rows the detail and
 * the final pixels.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/FinishOutput.h"

#include <algorithm>
#include <optional>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace {

// A row of the output as it came, with room behind it.
using GuideRow = std::vector<FPixelClass48RGB>;

// Rows outside the picture repeat the nearest one. The 16 pixels more let loads of eight run over
// the end.
void ReadGuide(const FPixmapTemplate<FPixelClass48RGB>& output, int y, GuideRow& guide) {
    guide.resize(output.GetCols() + 16);
    std::copy_n(output.GetRowPtr(std::clamp(y, 0, output.GetRows() - 1)), output.GetCols(), guide.begin());
}

class Band {
public:
    explicit Band(const FinishOutput& work)
        : m_Work(work),
          m_iCols(work.output.GetCols()),
          m_iRows(work.output.GetRows()),
          m_aRows(6, ResidualRow(m_iCols)) {
        if (work.restoration) m_Restored.emplace(*work.restoration, FSize(m_iCols, m_iRows));
    }

    // The rows `first` (even) to `last`, not included. Their detail needs a row more at either end, and so the guide
    // that was there before other bands wrote over it.
    void Finish(int first, int last, const GuideRow& above, const GuideRow& below) {
        // Takes in rows y and y + 1. For a band from 64 to 128, read(62) gives both rows the saved
        // row 63; that row 62 thus has the wrong guide doesn't matter, as FinishRow(64) looks no
        // further up than 63. The same holds for 129 at the lower end.
        auto read = [&](int y) {
            if (y < 0 || y >= m_iRows) return;
            for (int i : {0, 1})
                if (y + i >= first && y + i < last)
                    ReadGuide(m_Work.output, y + i, m_aGuides[i]);
                else
                    m_aGuides[i] = y + i < first ? above : below;
            ReadPair(y);
        };
        read(first - 2);
        read(first);
        for (int y = first; y < last; ++y) {
            // Must come before FinishRow, which needs the row below and overwrites the output: at
            // 64, rows 66 and 67 are read while they still hold the guide.
            if (y % 2 == 0) read(y + 2);
            FinishRow(y);
        }
    }

private:
    ResidualRow& Row(int y) { return m_aRows[y % 6]; }  // of the last three pairs

    void ReadPair(int y) {
        const float* const blue[2] = {&m_Work.blue.GetRowPtr(y)->v,
                                      &m_Work.blue.GetRowPtr(std::min(y + 1, m_iRows - 1))->v};
        if (m_Restored)
            return m_Restored->Restore(y, {m_aGuides[0].data(), m_aGuides[1].data()}, blue, {&Row(y), &Row(y + 1)});
        // The colours are finished here, and `blue` already holds ratios.
        for (int i : {0, 1})
            for (int x = 0; x < m_iCols; x += 8)
                Row(y + i).Set(x, LoadColor8(m_aGuides[i].data() + x), LoadFloat8(blue[i] + x));
    }

    void FinishRow(int y) {
        FPixelClass16SMono* detail = m_Work.sharpL.GetRowPtr(y);
        // These rows lack a neighbour on one side, and Row(-1) would lie outside the buffer.
        if (y == 0 || y == m_iRows - 1)
            std::fill_n(detail, m_iCols, FPixelClass16SMono{});
        else
            m_Work.detail.PartialResidualCreateSharpL(Row(y - 1), Row(y), Row(y + 1), m_iCols, detail);
        if (m_Work.saturation) DampSharpL(m_Work.saturation->GetRowPtr(y), m_Work.highlightBlend, m_iCols, detail);
        ApplyResidual(Row(y), m_iCols, m_Work.strength, m_Work.output.GetRowPtr(y));
    }

    const FinishOutput& m_Work;
    int m_iCols, m_iRows;
    std::optional<RestoredImage> m_Restored;
    std::vector<ResidualRow> m_aRows;
    GuideRow m_aGuides[2];
};

}  // namespace

void FinishOutput::Run() const {
    constexpr int kMostBands = 32;  // more than there are threads: some have more to do
    // Rounded up to an even number, since bands must start with a pair: 1000 rows make 32 bands of
    // 32 rows, the last one shorter.
    const int rows = output.GetRows(), bandRows = (rows + 2 * kMostBands - 1) / (2 * kMostBands) * 2;
    const int bands = (rows + bandRows - 1) / bandRows;
    std::vector<GuideRow> above(bands), below(bands);
    // Has to be complete before the first thread starts to write.
    for (int i = 0; i < bands; ++i) {
        ReadGuide(output, i * bandRows - 1, above[i]);
        ReadGuide(output, (i + 1) * bandRows, below[i]);
    }
    ForRowBands(static_cast<uint32_t>(bands), NumSysCores(), [&](int first, int last) {
        for (int i = first; i <= last; ++i)
            Band(*this).Finish(i * bandRows, std::min((i + 1) * bandRows, rows), above[i], below[i]);
    });
}
