#pragma once

#include "imaging/DataModel.h"

#include <cstddef>

namespace Imvo {
/// The caller's memory for one row.
struct DataBuffer {
    uint8_t* data = nullptr;
    size_t capacity = 0;
};

/// Rows to be pulled, top row first. A provider owns its input and borrows the pixels of its image. One thread.
class RowProviderInterface {
public:
    virtual ~RowProviderInterface() = default;
    virtual void nextRow(DataBuffer& row) = 0;
    virtual int rowsLeft() const = 0;
    virtual Size size() const = 0;
    virtual std::shared_ptr<const DataModel> dataModel() const = 0;
    virtual bool hasSpanInfo() const = 0;
    virtual bool getNextSpan(int& start, int& length) = 0;
    virtual void restartSpans() = 0;
    virtual int numSpans() const = 0;
    virtual int bytesPerRow() const = 0;
    virtual bool isValid() const = 0;
    virtual void convertColor(Pixel& pixel) const = 0;
};

/// Base of filters: answers for its input until it is given a size and model of its own.
class ImageFilter : public RowProviderInterface {
public:
    Size size() const override;
    std::shared_ptr<const DataModel> dataModel() const override;
    bool hasSpanInfo() const override { return false; }
    bool getNextSpan(int&, int&) override { return false; }
    void restartSpans() override {}
    int numSpans() const override { return 0; }
    int bytesPerRow() const override;
    bool isValid() const override;
    void convertColor(Pixel& pixel) const override;

    /// With a wanted model the input's rows arrive converted to it; false when that is impossible.
    bool connectInput(std::unique_ptr<RowProviderInterface> source, std::shared_ptr<const DataModel> wanted = nullptr);
    /// What the filter itself reports.
    void initialise(Size size, std::shared_ptr<const DataModel> model);
    RowProviderInterface* input() const { return m_input.get(); }

private:
    std::unique_ptr<RowProviderInterface> m_input;
    Size m_size;
    std::shared_ptr<const DataModel> m_model;
};
} // namespace Imvo
