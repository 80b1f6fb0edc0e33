// Names of the render library: its namespaces, forward declarations of its classes and the short value aliases.
// Every header of the library starts from this one, so that headers need each other only for bases and members.
#pragma once

#include <cstdint>
#include <string>

namespace VYR::Objects {

// Only a declaration, so code that sees no more than this header can hold pointers and references
// to the class but can't call into it, delete it or take its size.
class UString;
using KString = std::wstring;
template <class T>
class AutoPtr;

// The aliases below name specialisations of these templates without instantiating them. A header
// may take a float3 by reference with this file alone; a member or a local of that type needs the
// header with the definition.
template <class T>
struct Vec2;
template <class T>
struct Vec3;
template <class T>
struct Vec4;
using float2 = Vec2<float>;
using float3 = Vec3<float>;
using float4 = Vec4<float>;
using double2 = Vec2<double>;
using double3 = Vec3<double>;
using double4 = Vec4<double>;
using int2 = Vec2<int>;
// Keep struct or class here the same as at the definition. Compilers accept a mix, but the
// Microsoft ABI puts the keyword into mangled names, so a mix can end in unresolved symbols.
struct SBox2;
struct SBox3;
template <class T>
struct Matrix4;
using ADevMatrix = Matrix4<float>;

class IBaseInterface;
class IDelete;
class IClone;
class ARefCounted;
class AFlags;
class AAttachable;
class ClassFactory;
class ObjModel;
class UniqueStringTable;
class AOutOfMemoryHandler;
class AMemoryQueryHandler;
class AMemoryMonitor;
class AFixedBlockAllocator;
class SharedMatrix;
class ALocale;
class ALocaleStrategy;
class GridLocaleStrategy;
// The template parameters must match those of the definition in number and kind. A default
// argument may be given only once in a translation unit, either here or there.
template <class T>
struct XPlane;
class APlaneSetBase;
template <class T>
class XPlaneSet;
template <class T>
class ClipPolyline;
template <class T>
class AModel;
template <class T>
class Point;
template <class T>
class PointArray;
template <class T>
class Ray;
template <class T>
class XLine;
template <class T>
class Curve;
template <class T>
class Polyline;
template <class T>
class ListOfCurves;
template <class T>
class Circle;
template <class T>
class CircleArc;
template <class T>
class Ellipse;
template <class T>
class EllipseArc;
template <class T>
class NurbsCurve;
template <class T>
class ASolid;
template <class T>
class Torus;
template <class T>
class Cylinder;
template <class T>
class Cone;
template <class T>
class Box;
template <class T>
class Sphere;
template <class T>
class BoundedPlane;
class ImageAttribute;
template <class T>
class Image;
struct PrimitiveContext;
class MeshSupplement;

class IWorld;
class IWorldIterator;
class EmptyIterator;

} // namespace VYR::Objects

namespace VYR::Devices {

using namespace Objects;
// An enum can be declared ahead only with a fixed underlying type, and the definition must repeat
// int or it won't compile. In return the type is complete here: an EFormat can be passed and
// stored by value, though its enumerators are not known yet.
enum EFormat : int;
using ETextureResult = int;

// The directive above lets lookup find the names of Objects but doesn't make them members of
// Devices. Declaring a class of Objects again in this block would create a second, unrelated type
// that hides the first one here.
class ACategory;
class AParameter;
class InParameter;
class OutParameter;
class AParameterSet;

class Sys;
class AVirtualDevice;
class VirtualDeviceList;
class ADeviceCaps;
class DeviceEvents;
class SystemShaderParameters;
class DrawManager;
class FileHandler;
class IDeviceState;
class ADepthStencilState;
class ARasterizerState;
class ABlendState;
class ASamplerState;
class StateSetter;
class AVertexFormat;
class VertexFormat;
class AVertexBuffer;
class AIndexBuffer;
class VertexBufferBuilder;
class IndexBufferBuilder;
class IImage;
class ASimpleTexture;
class ARenderTexture;
class ATarget;
class ASwapChain;
class TextureInstance;
class TextureInstanceArray;
class ADeviceQuery;
class ACacheManager;
class SysCacheManager;
class DevCacheManager;
class FormatCache;
class BufferCache;
class TargetCache;
class TextureCache;
class RenderStateCache;
class SamplerStateCache;
class QueryCache;
class EffectCache;
class EffectInstanceCache;
class AFragmentInstanceBase;
class IRenderEffect;
class ARenderEffect;
class EffectInstance;
class SolidEffectInstance;
class TextEffectInstance;
class BasicMaterialEffectInstance;
class AdvancedMaterial;
class IRenderGeom;
class IConsolidateableGeom;
class SimpleMesh;
class CoherentSplitMesh;
class LODMesh;
class AMeshTexturer;
class IRenderCamera;
class ARenderCamera;
class ADrawContext;
class LightInstance;
class BasicLightProperties;
class ALightingMode;
class ALightShape;
class PhotometricLight;
class GraphicScheme;
class ShadowMapShadower;
class ARegion;
class IRegionBuilder;
class PointRegion;
class RectangleRegion;
class PolygonRegion;
class SelectionContext;
class SelectionCBData;
class IIntersection;
class IIntersectionList;
class ASymbol;
class SymbolSetEffect;
class SymbolSetEffectInstance;

class IRenderItem;
class RenderItem;

class AliasParameter;
class AFragment;
class AProcFragment;
class FragmentGraph;
// Utilities has a ShadeFragment of its own that hides this one, so code in that namespace has to
// write Devices::ShadeFragment.
class ShadeFragment;
class SourceImplementation;
class AFragmentEffect;
class AFragmentEffectInstance;
class IScriptDebugHook;

} // namespace VYR::Devices

namespace VYR::Graphics {

using namespace Devices;

class AScriptCallback;
class ScriptFragment;
// This class and ScriptPipeRenderer belong to Graphics. The using declarations after this block
// bring the same types into Devices, so they have to stay behind these lines; a forward
// declaration in Devices would clash with them.
class ScriptInterpreter;
class ScriptPipeRenderer;
class FragmentManager;

class ARenderNode;
class GeometryNode;
class GeometryNodeDouble;
class BaseGroupNode;
class GroupNode;
class APrimitiveNode;
template <class T>
class ALineNode;
class Billboard;
class ListOfNodes;
class UnorderedListOfNodes;
class ASpatialCell;
class BSPCell;
class LocaleCell;
class AWorld;
class ARenderList;
class BaseBucketKey;
class NotifierList;
class DependencyNotifier;
class DataPackage;
class ViewManager;

class CacheContainer;
class AttributeLODList;
class ClientTraversalState;
class TraversalState;
class TraversalStateList;
class DrawContextPool;

class IChangePacket;
class ChangePacket;
class ItemChangePacket;
class GroupChangePacket;
template <class T>
class CurveChangePacket;
class IObjectManager;
class StandardObjectManager;
class PersistentObjectManager;

class AAgent;
class ListOfAgents;
class Pipeline;
class PixelBasedLODStrategy;
class IStage;
class BaseStage;
class SelectionStage;
class GFXItemIntersection;

class LineBuffer;
class LineStroke;
class LineStyle;
class LineStyleCache;
class LineBufferWrapper;
class StyleEngine;
class StyleGraph;
class StyleGraphContext;
class StyleFragment;

} // namespace VYR::Graphics

namespace VYR::Devices {
using Graphics::ScriptInterpreter;
using Graphics::ScriptPipeRenderer;
} // namespace VYR::Devices

namespace VYR::Text {
using namespace Graphics;
// Utilities pulls in Graphics but not Text, so code there has to qualify these names.
struct TextStyle;
class TextString;
class TextLayout;
class ATextNode;
class SingleTextNode;
class TextChangePacket;
} // namespace VYR::Text

namespace VYR::Utilities {
using namespace Graphics;
}
