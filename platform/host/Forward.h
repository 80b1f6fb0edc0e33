/// Declares every class of the host library, so that headers can include little.
#pragma once
#include <cstdint>
#include <string>

namespace Quor {
enum class ErrorStatus : int;
}
namespace GS {
enum HighlightStyle : uint32_t;
enum ImageOrientation : int32_t;
} // namespace GS
namespace windows {
class Window;
class DeviceContext;
} // namespace windows
using HWND = windows::Window*;
using HDC = windows::DeviceContext*;
namespace Imvo {
class Image;
}
namespace VYR::Devices {
class AVirtualDevice;
}
/// Types that the host only hands on.
namespace QOR {
class ZxGiRenderBuffer;
}
class GsMaterial;

using ZxString = std::wstring;
template <class T>
class ZxArray;
struct ZxGeTol;
struct ZxGePoint2d;
struct ZxGeVector2d;
struct ZxGeMatrix2d;
struct ZxGePoint3d;
struct ZxGeVector3d;
struct ZxGeMatrix3d;
class ZxGeCurve2d;
class ZxGeLineSeg3d;
class ZxGeCircArc3d;
class ZxDbExtents;
class ZxCmEntityColor;
class ZxCmColor;
class ZxCmTransparency;

class KV_Font_Engine;
class KV_Renderer_Data;
class KV_Rendition;
class KV_Camera;
class KV_Matrix;
class KV_Int_Rectangle;
class KV_Shared_Image;
template <class T>
class KV_Handle;
using KV_Renderer = KV_Handle<KV_Renderer_Data>;

class ZxRxClass;
class ZxRxObject;

class ZxDbObjectId;
enum class ZxDbOpenMode : uint8_t;
class ZxDbObject;
class ZxDbDatabase;
class ZxDbGlobals;
class ZxDbHostApplicationServices;
class ZxDbDocument;
class ZxDbDocumentAccess;
class ZxDbDictionary;
class ZxDbSymbolTable;
class ZxDbLinetypeTable;
class ZxDbTextStyleTable;
class ZxDbSymbolTableRecord;
class ZxDbLinetypeTableRecord;
class ZxDbTextStyleTableRecord;
class ZxDbLayerTableRecord;
class ZxDbBlockTableRecord;
class ZxDbMaterial;
class ZxDbEntity;
template <class Base>
class ZxDbDrawn;
class ZxDbPolyline;
class ZxDbRasterImage;

enum ZxGiDrawableType : uint32_t;
enum ZxGiAttributeFlags : uint32_t;
enum ZxGiArcType : uint32_t;
enum ZxGiFillType : uint32_t;
class ZxGiVariant;
class ZxGiVisualStyle;
class ZxGiMapper;
class ZxGiMaterialTexture;
class ZxGiMaterialColor;
class ZxGiMaterialMap;
class ZxGiLightAttenuation;
struct ZxGiShadowParameters;
struct ZxGiSkyParameters;
class ZxGiToneOperatorParameters;
class ZxGiEdgeData;
class ZxGiFaceData;
class ZxGiVertexData;
class ZxGiLineAttributes;
class ZxGiStyleAttributes;
class ZxGiFill;
class ZxGiSubEntityTraits;
class ZxGiDrawableTraits;
class ZxGiPolyline;
struct ZxGiImageBGRA32;
struct ZxGiClipBoundary;
struct ZxGiRenderBufferDescription;
class ZxGiGdiDrawable;
class ZxGiSymbol;
class ZxGiHostOwnerDraw;
class ZxGiPointCloud;
class ZxGiTextStyle;
class ZxGiGeometry;
class ZxGiWorldGeometry;
class ZxGiViewportGeometry;
class ZxGiCommonDraw;
class ZxGiWorldDraw;
class ZxGiViewportDraw;
class ZxGiContext;
class ZxGiViewport;
class ZxGiDrawable;
class ZxGiDrawableReactor;
class ZxGiGraphicsKernel;

struct ZxGsDCPoint;
struct ZxGsDCRect;
struct ZxGsDrawableLink;
class ZxGsHostViewport;
struct ZxGsClientViewInfo;
class ZxGsNode;
class ZxGsModel;
class ZxGsModelReactor;
class ZxGsView;
class ZxGsDevice;
class ZxGsKernelReactor;
class ZxGsGraphicsKernel;
class ZxGsRenderProgressMonitor;
class ZxGsHostCallbacks;
class ZxQorIntView;
class ZxQorSelectionData;
struct ZxQorSelectionRequest;
struct GsSelectionHit;
class QorInternalServices;

class OwnerDraw;
class OwnerDrawSelector;
class OwnerDrawContext;
class OwnerDrawZx3DContext;
struct WmfPaintParameters;
class GsWmfPainterBuilder;
class ZxWmfPainter;
