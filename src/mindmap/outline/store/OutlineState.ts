import type { CommandTable } from '../../base/EditorDelegator';
import type { EventManager } from '../../base/events/EventManager';
import type { AIConfig } from '../../base/MindMapConfigs';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import type { BaseUrl, MindMapRoot } from '../../base/tree/treeRecord';

export interface OutlineState {
  /** Without an id until a tree is shown. */
  data: MindMapRoot;
  eventManager?: EventManager;
  commands?: CommandTable;
  platform: string;
  readonly: boolean;
  theme: string;
  margin: { top: number };
  /** The tree is a block of a note. */
  module: boolean;
  locale: string;
  noteGuid: string;
  isMindmapInBrimLeaf: boolean;
  user?: Record<string, unknown>;
  auth?: string;
  hostName?: string;
  aiConfig?: AIConfig;
  scale?: number;
  isFullscreen: boolean;
  /** The root isn't counted, folded nodes are. */
  nodeAmount: number;
  /** The editor of the node that is being written. */
  editor?: RichTextEditor;
  /** The text being written differs from the tree's: it can be taken back. */
  hasWrittenText: boolean;
  editNodeId: string;
  isAllNodesSelected: boolean;
  /** In the order of selection. */
  selectedGroup: ReadonlySet<string>;
  selectedNodeIcon: string;
  past: readonly MindMapRoot[];
  future: readonly MindMapRoot[];
  toolbar: Readonly<Record<string, boolean>>;
  isOpenNodeIconSelector: boolean;
  /** `searches` counts those that have ended: their marks go when the texts are drawn anew. */
  highlightBar: { visible: boolean; positions: readonly number[]; searches: number };
  resourcesBaseUrlList: readonly BaseUrl[];
  /** The outline's picture, for the note that it is a block of. */
  imgBase64: string;
}

export const initialState = (): OutlineState => ({
  data: {} as MindMapRoot,
  platform: '',
  readonly: false,
  theme: 'light',
  margin: { top: 0 },
  module: false,
  locale: '',
  noteGuid: '',
  isMindmapInBrimLeaf: false,
  isFullscreen: false,
  nodeAmount: 0,
  hasWrittenText: false,
  editNodeId: '',
  isAllNodesSelected: false,
  selectedGroup: new Set(),
  selectedNodeIcon: '',
  past: [],
  future: [],
  toolbar: {},
  isOpenNodeIconSelector: false,
  highlightBar: { visible: false, positions: [], searches: 0 },
  resourcesBaseUrlList: [],
  imgBase64: '',
});
