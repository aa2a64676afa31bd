import type { Editor } from '../editor/Editor';
import type { SelectionRecord } from '../editor/EditorSelection';

export const dragtypes = {
  /** The selection, which the browser carries. */
  NATIVE: 'native',
  IMAGE: 'image',
  ATTACHMENT: 'attachment',
  TODO: 'todo',
  LIST: 'list',
  TABLE: 'table',
} as const;

export type DragType = (typeof dragtypes)[keyof typeof dragtypes];

/** After a list's item: on its level, or one deeper. */
export const droparea = { LEFT: 'left', RIGHT: 'right' } as const;

export interface Pointer {
  clientX: number;
  clientY: number;
}

/** A drag, from the hint under the pointer to the drop. */
export interface DragState {
  dragging: boolean;
  /** A press would start to drag the target. */
  isAboutToDrag: boolean;
  dragType: DragType | '';
  target: HTMLElement | null;
  dragStartedInNote: boolean;
  /** The browser carries it, and tells of it by its drag events. */
  nativeDrag: boolean;
  editor: Editor | null;
  /** As it was when the drag began. */
  selection: SelectionRecord | null;
  dataTransfer: DataTransfer | null;
  dataTransferContent: Record<string, string>;
  handleOutsideDrop: ((event: DragEvent, state: DragState) => boolean) | null;
  dragContentTypes: string[];
  draggedNodes: Node[];
  ghost: HTMLElement | null;
  position: Partial<Pointer>;
  scrolling: boolean;
  scrollId: number;
  /** The block after which blocks land. */
  dropTarget: HTMLElement | null;
  dropArea: (typeof droparea)[keyof typeof droparea] | null;
  /** Where the pointer came over the drop's target. */
  dropClientX: number;
  dropline: HTMLElement | null;
  /** Where text, a picture or a file lands. */
  dropRange: Range | null;
  mousedown: boolean;
  mousedownTarget: Node | null;
  initialCoordinates: Partial<Pointer>;
  /** The press selects text. */
  preventDrag: boolean;
}

export const createDragState = (): DragState => ({
  dragging: false,
  isAboutToDrag: false,
  dragType: '',
  target: null,
  dragStartedInNote: false,
  nativeDrag: false,
  editor: null,
  selection: null,
  dataTransfer: null,
  dataTransferContent: {},
  handleOutsideDrop: null,
  dragContentTypes: [],
  draggedNodes: [],
  ghost: null,
  position: {},
  scrolling: false,
  scrollId: 0,
  dropTarget: null,
  dropArea: null,
  dropClientX: 0,
  dropline: null,
  dropRange: null,
  mousedown: false,
  mousedownTarget: null,
  initialCoordinates: {},
  preventDrag: false,
});
