import type { NoteLife } from '../../../common/note/NoteLife';
import type { CommandTable } from '../../base/EditorDelegator';
import type { EventManager } from '../../base/events/EventManager';
import type { AIConfig } from '../../base/MindMapConfigs';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import type { SelectedLetters } from '../../base/richText/textOffsets';
import type { WritingPlace } from '../../base/richText/writingPlace';
import type { BaseUrl, MindMapRoot } from '../../base/tree/treeRecord';
import type { Step } from './history';

/** Where in a node its editing begins; inside its text, by the letters that follow the selection's ends. */
export type EditFocus = 'end' | 'start' | 'image' | { lettersBehind: SelectedLetters } | WritingPlace;

/** The text of the node that is being written. */
export interface OpenText {
  editor: RichTextEditor;
  /** The markup that the tree holds for it, as the editor writes it. */
  stored: string;
  /** It differs from the tree's: it can be taken back. */
  isWritten: boolean;
  /** Counts its changes. */
  writings: number;
}

export interface OutlineState {
  /** As it is shown. Without an id until there is a tree. */
  data: MindMapRoot;
  /** The tree as the note holds it, while a reader has folded the one that is shown. */
  unchangedData?: MindMapRoot;
  /** The outline's stay in the page: timers, listeners and late answers end with it. */
  life?: NoteLife;
  eventManager?: EventManager;
  commands?: CommandTable;
  isStandalone: boolean;
  platform: string;
  /** No key, tap or control edits the outline: the host wants it so, or a search or a snapshot shows. */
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
  /** Folded nodes are counted; the root only where the outline stands alone. */
  nodeAmount: number;
  editNodeId: string;
  editFocus: EditFocus;
  /** Where somebody was writing when the note was locked: they go on there, unless they have turned elsewhere. */
  interrupted?: Pick<OutlineState, 'editNodeId' | 'editFocus'>;
  text?: OpenText;
  /** Counts the texts that were closed: an editor never outlasts the text that it was opened with. */
  closedTexts: number;
  isAllNodesSelected: boolean;
  /** In the order of selection. */
  selectedGroup: ReadonlySet<string>;
  past: readonly Step[];
  future: readonly Step[];
  toolbar: Readonly<Record<string, boolean>>;
  isOpenNodeIconSelector: boolean;
  /** `searches` counts those that have ended: their marks go when the texts are drawn anew. */
  highlightBar: { visible: boolean; searches: number };
  resourcesBaseUrlList: readonly BaseUrl[];
  /** The outline's last picture. */
  imgBase64: string;
}

export const initialState = (): OutlineState => ({
  data: {} as MindMapRoot,
  isStandalone: false,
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
  editNodeId: '',
  editFocus: 'end',
  closedTexts: 0,
  isAllNodesSelected: false,
  selectedGroup: new Set(),
  past: [],
  future: [],
  toolbar: {},
  isOpenNodeIconSelector: false,
  highlightBar: { visible: false, searches: 0 },
  resourcesBaseUrlList: [],
  imgBase64: '',
});

export const hasSelection = (state: OutlineState): boolean =>
  state.selectedGroup.size > 0 || state.isAllNodesSelected;

/** The tree of the note, without the text that is being written. */
export const treeOfNote = (state: OutlineState): MindMapRoot => state.unchangedData ?? state.data;
