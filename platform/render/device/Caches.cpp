/*
 * Hands out the objects that drawing on a device needs and keeps those worth sharing: formats,
 * targets, textures, states, queries and effects. Buffers are made anew for each call. The caches
 * hold counted references, so a count of 1 means that nobody outside uses the object, and pools
 * reuse or drop it on that ground. Names are interned and compared as pointers. DevCacheManager
 * joins the caches of one device and takes a new serial number whenever it empties them.
 */
#include "render/device/Caches.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "render/effects/StockEffect.h"
#include "render/lines/LineStyle.h"
#include "render/opengl/GLDevice.h"
#include "render/opengl/GLFormats.h"

#include "imaging/DataModel.h"
#include "imaging/Image.h"
#include "imaging/ImageServices.h"
#include "windows/SystemServices.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

namespace VYR::Devices {

// --- Formats and buffers ------------------------------------------------------------------------------------------

namespace {
// One list for the whole process, not one for each device. Formats stay in it, so equal ones can
// be told by their pointer.
struct Formats {
    Threads::Mutex mutex;
    std::vector<AutoPtr<AVertexFormat>> all;
};
Formats& SharedFormats() {
    static Formats formats;
    return formats;
}
} // namespace

// Looks for a format with these bits first and builds the list of fields only when there is none.
AutoPtr<AVertexFormat> FormatCache::Acquire(std::uint32_t bits) {
    Formats& formats = SharedFormats();
    {
        // The lock ends with this block, because the other Acquire takes the same mutex again
        // below.
        std::lock_guard lock(formats.mutex);
        for (const auto& format : formats.all)
            if (format->Identity() == bits)
                return format;
    }
    struct Part {
        std::uint32_t bit, type, usage;
    };
    // The order of this table, not that of the bits, is the order of the fields in a vertex. Bits
    // that are not in it add nothing.
    static constexpr Part parts[] = {{kPosition, 2, 0},      {kNormal, 2, 1},       {kDrawOrderDepth, 0, 5},
                                     {kColorWord, 4, 7},     {kColor, 3, 7},        {kTexCoord1, 1, 2},
                                     {kTexCoord2, 1, 0x102}, {kTexCoord3, 1, 0x202}};
    std::vector<VertexField> fields;
    std::uint32_t offset = 0;
    for (const Part& part : parts) {
        if (!(bits & part.bit))
            continue;
        fields.emplace_back(part.type, part.usage, offset, 0);
        // Each field begins where the one before it ends, so the offset grows by the words of the
        // field just added.
        offset += fields.back().Words();
    }
    return Acquire(fields);
}

// Search and entry happen under one lock, so that two threads asking for the same fields can't
// both add a format.
AutoPtr<AVertexFormat> FormatCache::Acquire(const std::vector<VertexField>& fields) {
    Formats& formats = SharedFormats();
    std::lock_guard lock(formats.mutex);
    for (const auto& format : formats.all)
        if (format->Fields() == fields)
            return format;
    AutoPtr<VertexFormat> format = new VertexFormat;
    for (const VertexField& field : fields)
        format->AddField(field);
    formats.all.push_back(format);
    return format;
}

// Makes a new buffer each time and keeps no reference, so its life is up to the caller. Null
// without a format or when mVertexFailure says so.
AutoPtr<AVertexBuffer> BufferCache::Acquire(AVertexFormat* format, std::uint32_t vertexCount, std::uint32_t words,
                                            const void* data, int usage, std::uint32_t access, int state, bool) {
    if (!format || mVertexFailure.Fails())
        return nullptr;
    return new AVertexBuffer(format, vertexCount, words, data, usage, access, state);
}

AutoPtr<AVertexBuffer> BufferCache::Acquire(AVertexBuffer* const* streams, int count) {
    if (mVertexFailure.Fails())
        return nullptr;
    return new AVertexBuffer(streams, count);
}

AutoPtr<AIndexBuffer> BufferCache::Acquire(std::uint32_t indexCount, int, bool sixteenBit, const void* data, int usage,
                                           std::uint32_t access, int state, bool) {
    if (mIndexFailure.Fails())
        return nullptr;
    return new AIndexBuffer(indexCount, sixteenBit, data, usage, access, state);
}

// The buffer gets a share in the source instead of the data itself.
AutoPtr<AVertexBuffer> BufferCache::Acquire(AVertexFormat* format, std::uint32_t vertexCount,
                                            std::shared_ptr<const APrimitiveSource> source) {
    if (!format || mVertexFailure.Fails())
        return nullptr;
    return new AVertexBuffer(format, vertexCount, std::move(source));
}

AutoPtr<AIndexBuffer> BufferCache::Acquire(std::uint32_t indexCount, bool sixteenBit,
                                           std::shared_ptr<const APrimitiveSource> source) {
    if (mIndexFailure.Fails())
        return nullptr;
    return new AIndexBuffer(indexCount, sixteenBit, std::move(source));
}

// --- Targets ------------------------------------------------------------------------------------------------------

// The target once it has its place on the device, else null.
template <class T>
AutoPtr<T> TargetCache::Ready(T* target) {
    // Takes hold of the new target at once, so that each return of null below also frees it.
    AutoPtr<T> held = target;
    GLDevice* gl = mDevice->GL();
    const GLFormat format = FindFormat(target->Format());
    if (mFailure.Fails() || !gl || target->Width() < 1 || target->Height() < 1 || target->Width() > gl->mMaxSize ||
        target->Height() > gl->mMaxSize || !(format.renderable || IsDepth(target->Format())))
        return nullptr;
    // Asks for no more samples than the last count in the list: 16 becomes 8 and then 4 where that
    // is 4. This has to come before Upload, which gets the target with its final count.
    while (target->mSamples > gl->mSampleCounts.back())
        target->mSamples /= 2;
    if (!gl->Upload(*target))
        return nullptr;
    return held;
}

AutoPtr<ATarget> TargetCache::Make(int width, int height, EFormat format, int samples, int kind) {
    return Ready(new ATarget(width, height, format, samples, kind));
}

/// Nobody else holds it.
static bool IsFree(const AutoPtr<ATarget>& target) { return target->RefCount() == 1; }

/// With a window that was closed goes what it was drawn with.
void TargetCache::DropClosed(HWND except) {
    // A window counts as closed when only mWindows still holds its chain. Entries without a chain,
    // left by a failed attempt, stay.
    const auto isClosed = [&](const auto& entry) {
        return entry.first != except && entry.second && entry.second->RefCount() == 1;
    };
    if (std::erase_if(mWindows, isClosed) == 0)
        return;
    // Reached only when a chain has gone, so ordinary calls don't lose the free targets they could
    // use again.
    if (GLDevice* gl = mDevice->GL())
        gl->DropUnused();
    std::erase_if(mTargets, IsFree);
}

AutoPtr<ASwapChain> TargetCache::AcquirePresentableTarget(HWND window, int width, int height, EFormat format,
                                                          int samples, bool, bool, bool) {
    std::lock_guard lock(mMutex);
    // The window asked for is spared, since its chain may be handed out again just below even if
    // nobody holds it now.
    DropClosed(window);
    AutoPtr<ASwapChain>& chain = mWindows[window];
    // Any change of size, format or samples needs a new chain. Without a window the chain is never
    // reused.
    if (chain && window && chain->Width() == width && chain->Height() == height && chain->Format() == format &&
        chain->MultisampleType() == samples && !mFailure.Fails())
        return chain;
    // The old chain loses its place here even if the new one fails; then null stays in the map and
    // the next call tries again.
    chain = Ready(new ASwapChain(window, width, height, format, samples));
    return chain;
}

AutoPtr<ATarget> TargetCache::AcquireTarget(int width, int height, EFormat format, int samples, int, int, bool,
                                            std::uint32_t, bool, bool, bool, bool) {
    std::lock_guard lock(mMutex);
    DropClosed(nullptr);
    if (!mFailure.Fails()) {
        for (const AutoPtr<ATarget>& target : mTargets) {
            // Both signs are needed: mFree tells that the target was given back, the count that
            // nobody outside still holds it.
            if (!target->mFree || target->RefCount() != 1 || target->Width() != width || target->Height() != height ||
                target->Format() != format || target->MultisampleType() != samples)
                continue;
            target->mFree = false;
            return target;
        }
        // Free ones of other values would only take up memory after a change of size.
        constexpr std::int64_t kMostFreePixels = 1 << 26;
        std::int64_t freePixels = 0;
        // Counted in 64 bits, as 16384 x 16384 pixels with 8 samples are 2^31 and too many for an
        // int.
        for (const AutoPtr<ATarget>& t : mTargets)
            freePixels += IsFree(t) ? std::int64_t(t->Width()) * t->Height() * t->MultisampleType() : 0;
        // The first limit counts targets in use too, the second only free ones. 3840 x 2160 with 4
        // samples are about 33 million, so two such free targets may stay and a third is too much.
        // Dropping them before Make gives their memory back first.
        if (mTargets.size() > 32 || freePixels > kMostFreePixels)
            std::erase_if(mTargets, IsFree);
        if (AutoPtr<ATarget> target = Make(width, height, format, samples)) {
            mTargets.push_back(target);
            return target;
        }
    }
    return nullptr;
}

// Others may still hold chains and targets, so each is shut down explicitly; giving up the cache's
// reference alone would not end it.
void TargetCache::Clear() {
    std::lock_guard lock(mMutex);
    for (auto& [window, chain] : mWindows)
        if (chain)
            chain->ShutDown();
    for (const AutoPtr<ATarget>& target : mTargets)
        target->ShutDown();
    mWindows.clear();
    mTargets.clear();
}

// --- Textures -----------------------------------------------------------------------------------------------------

AutoPtr<ASimpleTexture> TextureCache::Make(int kind, int width, int height, EFormat format, int rowPitch,
                                           const void* data) {
    // Also the test for a format that can't be used: 0 bytes leads to null.
    const int bytes = AFormatConvertor::BytesPerPixel(format);
    if (mFailure.Fails() || bytes == 0 || IsDepth(format) || width < 1 || height < 1 || width > 0x8000 ||
        height > 0x8000 || (kind != kTexture2D && kind != kTexture1D) || (rowPitch != 0 && rowPitch < width * bytes))
        return nullptr;
    AutoPtr<ASimpleTexture> texture = new ASimpleTexture(kind, width, height, format);
    const auto row = static_cast<std::size_t>(width * bytes);
    // A pitch of 0 means rows without gaps. With 3 pixels of 4 bytes and a pitch of 16, row 2 is
    // read from byte 32 and written to byte 24.
    const std::size_t pitch = rowPitch ? static_cast<std::size_t>(rowPitch) : row;
    // New bytes are 0, so a texture made without data starts out zeroed.
    texture->mPixels.resize(row * static_cast<std::size_t>(height));
    if (data)
        for (std::size_t y = 0; y < static_cast<std::size_t>(height); ++y)
            std::memcpy(texture->mPixels.data() + y * row, static_cast<const std::uint8_t*>(data) + y * pitch, row);
    return texture;
}

// Answers 0 for success and 1 for failure. The lock is held while the file is read, so that two
// callers asking for one name don't both read it.
ETextureResult TextureCache::Acquire(AutoPtr<ASimpleTexture>* out, const UString* name, int, int, int, int,
                                     AVirtualDevice*, std::uint32_t) {
    if (!out || !name)
        return 1;
    *out = nullptr;
    if (mFileFailure.Fails())
        return 1;
    std::lock_guard lock(mMutex);
    // A file that has been written anew is read anew: the texture's own name holds the time.
    const std::wstring file = Sys::Files().FindImage(name->Text());
    std::error_code missing;
    // With the error code a file that can't be found doesn't throw; it only sets missing.
    const auto written = std::filesystem::last_write_time(windows::toPath(file), missing).time_since_epoch().count();
    const UString* dated = Intern(name->Text() + L"@" + std::to_wstring(written));
    AutoPtr<ASimpleTexture>& texture = mByName[name];
    // A texture already loaded is kept when its file has gone. It is replaced only when the file
    // is there with another time.
    if (!texture || (!missing && texture->mName != dated)) {
        texture = nullptr;
        auto* services = dynamic_cast<YqIntImgServices2*>(getYqIntImgServices());
        int width = 0, height = 0;
        const auto image = services && !file.empty() ? services->read(file.c_str(), 0, width, height) : nullptr;
        // The pitch of 0 requires rows of 4 bytes per pixel without gaps from the image.
        if (image && image->pixelData())
            texture = Make(kTexture2D, image->width(), image->height(), kBgra8, 0, image->pixelData());
        if (!texture) {
            // Takes out the empty entry made by the lookup above. The reference texture is no
            // longer valid after this.
            mByName.erase(name);
            return 1;
        }
        texture->mName = dated;
        const std::vector<std::uint8_t>& pixels = texture->mPixels;
        // Alpha is byte 3 of each group of four: 3, 7, 11 and so on. The loop ends at the first
        // pixel that isn't opaque.
        for (std::size_t i = 3; i < pixels.size() && !texture->HasTransparentAlpha(); i += 4)
            texture->HasTransparentAlpha(pixels[i] < 255);
    }
    *out = texture;
    return 0;
}

// The texture is made from the caller's data and not kept, so asking twice gives two textures.
ETextureResult TextureCache::Acquire(const TextureAttribute& a, const void* data, int, AutoPtr<ASimpleTexture>* out,
                                     LODTexture*, AVirtualDevice*) {
    if (!out)
        return 1;
    *out = Make(a.Kind, a.Width, a.Height, a.Format, a.RowPitch, data);
    return *out ? 0 : 1;
}

// A key that is known answers with its texture without looking at the description or the data, so
// a key must stand for one picture. Without data this is only a lookup.
AutoPtr<ASimpleTexture> TextureCache::Acquire(const KString* key, const ImageDescription& d, const void* data) {
    const UString* name = key ? Intern(*key) : nullptr;
    std::lock_guard lock(mMutex);
    const auto found =
        std::ranges::find_if(mByKey, [&](const AutoPtr<ASimpleTexture>& texture) { return texture->mName == name; });
    if (found != mByKey.end()) {
        // Keeps the list in order of use, the latest last: asking for b in a, b, c, d leaves a, c,
        // d, b.
        std::rotate(found, found + 1, mByKey.end());
        return mByKey.back();
    }
    if (!data)
        return nullptr;
    AutoPtr<ASimpleTexture> texture = Make(d.Kind, d.Width, d.Height, d.Format, d.RowPitch, data);
    if (!texture)
        return nullptr;
    texture->mName = name;
    texture->HasTransparentAlpha(d.HasTransparency);
    // Without a key the texture could not be found again, so it isn't kept.
    if (name) {
        constexpr std::size_t kMostIdle = 40;
        const auto isIdle = [](const AutoPtr<ASimpleTexture>& t) { return t->RefCount() == 1; };
        // Only textures that nobody else holds count. From 40 of them on, the one unused for
        // longest goes for each one that is added; those in use stay, however many they are.
        if (static_cast<std::size_t>(std::ranges::count_if(mByKey, isIdle)) >= kMostIdle)
            mByKey.erase(std::ranges::find_if(mByKey, isIdle));
        mByKey.push_back(texture);
    }
    return texture;
}

void TextureCache::Clear() {
    std::lock_guard lock(mMutex);
    mByName.clear();
    mByKey.clear();
}

// --- States, queries ----------------------------------------------------------------------------------------------

int RenderStateCache::IndexOf(const UString* name) const {
    std::lock_guard lock(mMutex);
    for (std::size_t i = 0; name && i < mStates.size(); ++i)
        if (mStates[i]->Name() == name)
            return static_cast<int>(i);
    return -1;
}
// The pointer is only lent: it holds as long as the cache keeps the state. Outside the range the
// answer is null.
IDeviceState* RenderStateCache::At(int index) const {
    std::lock_guard lock(mMutex);
    return index >= 0 && index < static_cast<int>(mStates.size()) ? mStates[static_cast<std::size_t>(index)].Get()
                                                                  : nullptr;
}
void RenderStateCache::Add(IDeviceState* state) {
    if (!state)
        return;
    std::lock_guard lock(mMutex);
    // IndexOf locks mMutex again while it is held here, so the mutex must allow that to the same
    // thread. A state without a name is not found and is appended.
    const int index = IndexOf(state->Name());
    // Replacing in place keeps the index that others may have noted for this name.
    if (index >= 0)
        mStates[static_cast<std::size_t>(index)] = state;
    else
        mStates.emplace_back(state);
}
void RenderStateCache::Clear() {
    std::lock_guard lock(mMutex);
    mStates.clear();
}

SamplerStateCache::SamplerStateCache() {
    // Order matters: all addresses with point filtering first, then all with linear, as Acquire
    // computes the place from it.
    for (int filter = 0; filter < 2; ++filter)
        for (int address = kWrap; address <= kBorder; ++address) {
            AutoPtr<ASamplerState> state = new ASamplerState;
            state->Linear = filter == 1;
            state->AddressU = state->AddressV = address;
            if (address == kClamp)
                state->Name(Intern(filter ? L"LinearClamp" : L"PointClamp"));
            mStates.push_back(state);
        }
}
AutoPtr<ASamplerState> SamplerStateCache::Acquire(const UString* name) {
    if (name == Intern(L"LinearClamp"))
        return Acquire(1, kClamp);
    if (name == Intern(L"PointClamp") || name == Intern(L"pointClamp"))
        return Acquire(0, kClamp);
    return nullptr;
}
// Any filter but 0 is linear, and an address out of range becomes the nearest one. The 4 is the
// number of addresses from kWrap to kBorder: linear with kWrap is at place 4.
AutoPtr<ASamplerState> SamplerStateCache::Acquire(int filter, int address) {
    const int place = std::clamp(address, int(kWrap), int(kBorder)) - kWrap + (filter ? 4 : 0);
    return mStates[static_cast<std::size_t>(place)];
}

// Reuses a query that was given back and that nobody holds, else makes one. No lock is taken here,
// so calls must not overlap.
AutoPtr<ADeviceQuery> QueryCache::Acquire() {
    GLDevice* gl = mDevice->GL();
    if (!gl || mFailure.Fails())
        return nullptr;
    for (const AutoPtr<ADeviceQuery>& query : mQueries)
        if (query->mFree && query->RefCount() == 1) {
            // A reused query must not show the state of its former use.
            query->mFree = query->mEnded = query->mOpen = false;
            return query;
        }
    const GLuint name = gl->NewQuery();
    // 0 is never the name of a query in OpenGL, so it means failure.
    if (!name)
        return nullptr;
    mQueries.emplace_back(new ADeviceQuery(gl->Link(), name));
    return mQueries.back();
}

// --- Effects ------------------------------------------------------------------------------------------------------

AutoPtr<IRenderEffect> EffectCache::Acquire(const UString* effect, const wchar_t* file, const UString* technique,
                                            const std::vector<ShaderMacro>* macros) {
    std::wstring key = file ? file : L"";
    std::lock_guard lock(mMutex);
    std::wstring options;
    // Macros become part of the key as "A=1;B=2;". The same ones in another order make another
    // entry.
    if (macros)
        for (const ShaderMacro& macro : *macros)
            options += (macro.Name ? macro.Name->Text() : L"") + L'=' + macro.Value + L';';
    // A failed attempt leaves null here, which counts as not found, so the next call tries again.
    AutoPtr<IRenderEffect>& place = mFromFiles[{effect, Intern(key), technique, options}];
    if (!place) {
        if (AutoPtr<StockEffect> made = StockEffect::Make(mDevice, effect, key, technique, macros))
            place = made;
        else
            place = key.empty() ? Find(effect) : nullptr;
    }
    return place;
}

// Makes a stock effect when a name is first asked for, unless Add has entered one. The pointer is
// lent, until Clear or an Add of the same name.
IRenderEffect* EffectCache::Find(const UString* name) {
    if (!name)
        return nullptr;
    std::lock_guard lock(mMutex);
    auto found = mEffects.find(name);
    if (found == mEffects.end()) {
        AutoPtr<StockEffect> stock = StockEffect::Make(mDevice, name);
        if (!stock)
            return nullptr;
        found = mEffects.emplace(name, stock).first;
    }
    return found->second.Get();
}

void EffectCache::Add(const EffectKey& key, IRenderEffect* effect) {
    if (!key.Name)
        return;
    std::lock_guard lock(mMutex);
    // Takes the place of an effect with that name, also of a stock one. Of the key only the name
    // matters.
    mEffects[key.Name] = effect;
}

void EffectCache::Clear() {
    std::lock_guard lock(mMutex);
    mEffects.clear();
    mFromFiles.clear();
}

// The instance is lent, not shared: a caller who needs it beyond Remove, Clear or another Add of
// the key must hold it.
EffectInstance* EffectInstanceCache::Find(const UString* key) {
    std::lock_guard lock(mMutex);
    auto found = mInstances.find(key);
    return found == mInstances.end() ? nullptr : found->second.Get();
}
void EffectInstanceCache::Add(const UString* key, EffectInstance* instance) {
    std::lock_guard lock(mMutex);
    mInstances[key] = instance;
}
void EffectInstanceCache::Remove(const UString* key) {
    std::lock_guard lock(mMutex);
    mInstances.erase(key);
}
void EffectInstanceCache::Clear() {
    std::lock_guard lock(mMutex);
    mInstances.clear();
}

// --- The sets -----------------------------------------------------------------------------------------------------

Graphics::LineStyleCache* SysCacheManager::LineStyles() {
    static Graphics::LineStyleCache cache;
    return &cache;
}

// Shared by the managers of all devices, so no two get the same number. It starts at 1, which
// leaves 0 free, and is atomic because managers may be made on different threads.
static std::atomic<std::uint64_t> theNextSerial{1};

DevCacheManager::DevCacheManager(AVirtualDevice* device)
    : mDevice(device), mSerial(theNextSerial++), mTextures(device), mTargets(device), mEffects(device),
      mQueries(device) {
    AddDefaults();
}

// Enters the states that are looked up by name. Names already there are left alone, so it can run
// again without undoing what was put in their place.
void DevCacheManager::AddDefaults() {
    const auto blend = [&](const wchar_t* name, auto set) {
        if (mRenderStates.Find(Intern(name)))
            return;
        AutoPtr<ABlendState> state = new ABlendState(mDevice);
        // The name has to be set before Add, which files the state under it.
        state->Name(Intern(name));
        set(*state);
        mRenderStates.Add(state);
    };
    blend(L"BlendMultOver", [](ABlendState& state) {
        state.Enable = true;
        state.Source = kSourceAlpha;
        state.Destination = kInvSourceAlpha;
        // Alpha is not multiplied by itself: 0.25 over 0.5 gives 0.25 + 0.75 * 0.5 = 0.625, while
        // kSourceAlpha here would give 0.4375.
        state.AlphaSource = kOne;
        state.AlphaDestination = kInvSourceAlpha;
    });
    blend(L"ColorOff", [](ABlendState& state) { state.WriteColor = false; });
    // ZOff stands for all three: when it is missing, the other two are entered with it.
    if (!mRenderStates.Find(Intern(L"ZOff"))) {
        AutoPtr<ADepthStencilState> off = new ADepthStencilState(mDevice);
        off->Name(Intern(L"ZOff"));
        off->DepthTest = off->DepthWrite = false;
        mRenderStates.Add(off);
        AutoPtr<ADepthStencilState> test = new ADepthStencilState(mDevice);
        test->Name(Intern(L"ZLessEqualNoW"));
        test->DepthWrite = false;
        mRenderStates.Add(test);
        AutoPtr<ARasterizerState> cull = new ARasterizerState(mDevice);
        cull->Name(Intern(L"FillCullFront"));
        cull->Desc.Cull = kCullFront;
        mRenderStates.Add(cull);
    }
}

void DevCacheManager::NotifyDeviceRestored() { mDevice->Events().Fire(); }

void DevCacheManager::Clear() {
    // Whoever noted the old number can tell that what came from these caches is out of date.
    mSerial = theNextSerial++;
    mEffectInstances.Clear();
    mEffects.Clear();
    mTextures.Clear();
    mTargets.Clear();
    mQueries.Clear();
    // The default states go too; they can be found again only after AddDefaults.
    mRenderStates.Clear();
}

AutoPtr<ASimpleTexture> AcquireTexture(AVirtualDevice* device, const wchar_t* file) {
    AutoPtr<ASimpleTexture> texture;
    // The result isn't needed, since texture stays null on failure. The numbers and the device are
    // not used by this Acquire.
    if (device && file)
        device->Caches()->Textures()->Acquire(&texture, Intern(file), 1, -1, 0, 1, device);
    return texture;
}
ASamplerState* AcquireSamplerState(AVirtualDevice* device, const UString* name) {
    // The cache holds it too.
    return device ? AutoPtr<ASamplerState>(device->Caches()->SamplerStates()->Acquire(name)).Get() : nullptr;
}
// Lent by the cache as in Find, null without a device or for an unknown name.
IRenderEffect* AcquireEffect(AVirtualDevice* device, const UString* name) {
    return device ? device->Caches()->Effects()->Find(name) : nullptr;
}

} // namespace VYR::Devices
