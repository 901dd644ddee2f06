/** Type trees describe the layout of a bundle's objects and are stored with them. */

import { bundleFault, UnityByteReader } from './unityByteReader';

export interface TypeTreeNode {
  readonly version: number;
  readonly level: number;
  readonly typeFlags: number;
  readonly type: string;
  readonly name: string;
  /** -1 if it varies. */
  readonly byteSize: number;
  readonly index: number;
  readonly metaFlag: number;
  readonly children: TypeTreeNode[];
}

/** Names that every file knows. A reference to one is its offset in this text, with a zero after each name. */
const COMMON_NAMES =
  `AABB AnimationClip AnimationCurve AnimationState Array Base BitField bitset bool char ColorRGBA
Component data deque double dynamic_array FastPropertyName first float Font GameObject Generic~Mono GradientNEW GUID
GUIStyle int list long~long map Matrix4x4f MdFour MonoBehaviour MonoScript m_ByteSize m_Curve m_EditorClassIdentifier
m_EditorHideFlags m_Enabled m_ExtensionPtr m_GameObject m_Index m_IsArray m_IsStatic m_MetaFlag m_Name
m_ObjectHideFlags m_PrefabInternal m_PrefabParentObject m_Script m_StaticEditorFlags m_Type m_Version Object pair
PPtr<Component> PPtr<GameObject> PPtr<Material> PPtr<MonoBehaviour> PPtr<MonoScript> PPtr<Object> PPtr<Prefab>
PPtr<Sprite> PPtr<TextAsset> PPtr<Texture> PPtr<Texture2D> PPtr<Transform> Prefab Quaternionf Rectf RectInt RectOffset
second set short size SInt16 SInt32 SInt64 SInt8 staticvector string TextAsset TextMesh Texture Texture2D Transform
TypelessData UInt16 UInt32 UInt64 UInt8 unsigned~int unsigned~long~long unsigned~short vector Vector2f Vector3f Vector4f
m_ScriptingClassIdentifier Gradient Type* int2_storage int3_storage BoundsInt m_CorrespondingSourceObject
m_PrefabInstance m_PrefabAsset FileSize Hash128`
    .split(/\s+/)
    .map((name) => name.replaceAll('~', ' '));

const commonNames = new Map<number, string>();
let length = 0;
for (const name of COMMON_NAMES) {
  commonNames.set(length, name);
  length += name.length + 1;
}

const IS_COMMON = 0x80000000;
/** Newer nodes end with 8 more bytes that do not matter for the layout. */
const NODE_BYTES = 24;
const NEWER_NODE_BYTES = 32;

export function parseTypeTree(reader: UnityByteReader, version: number): TypeTreeNode {
  const [count, textBytes] = [reader.i32(), reader.i32()];
  const size = version < 19 ? NODE_BYTES : NEWER_NODE_BYTES;
  const nodes = new UnityByteReader(reader.bytesOf(count * size), reader.littleEndian);
  const texts = reader.bytesOf(textBytes);
  const textAt = (reference: number) => {
    const offset = reference % IS_COMMON;
    if (reference >= IS_COMMON) return commonNames.get(offset) ?? String(offset);
    if (offset >= texts.length) throw bundleFault('a type tree names what it does not hold');
    return new UnityByteReader(texts.subarray(offset)).cstr();
  };
  /** The last node of each level: the parent of the next deeper node. */
  const above: TypeTreeNode[] = [];
  for (let at = 0; at < count; at++) {
    nodes.position = at * size;
    const node: TypeTreeNode = {
      version: nodes.u16(),
      level: nodes.u8(),
      typeFlags: nodes.u8(),
      type: textAt(nodes.u32()),
      name: textAt(nodes.u32()),
      byteSize: nodes.i32(),
      index: nodes.i32(),
      metaFlag: nodes.i32(),
      children: [],
    };
    while (above.length > 1 && above.at(-1)!.level >= node.level) above.pop();
    above.at(-1)?.children.push(node);
    above.push(node);
  }
  const [root] = above;
  if (!root) throw bundleFault('an empty type tree');
  return root;
}
