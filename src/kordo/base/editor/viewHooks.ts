import type { ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorState, Selection, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { HeadInfo } from '../tables/headInfos';

/** The drag that is under way, kept on the view. */
export interface DragRecord {
  /** The content goes from its old place; else it is copied. */
  move: boolean;
  /** Null for a drag that came from outside the note. */
  slice: Slice | null;
  /** The content as the place under the pointer would take it. */
  processedSlice?: Slice | null;
  preventingDrop?: boolean;
  tableType?: 'smarttable' | 'table';
  tableDrag?: 'table' | 'column' | 'row';
  /** Copies of the head records of the dragged columns of a smart table. */
  tableHeadInfos?: HeadInfo[];
  /** How many columns or rows. */
  tableDragCount?: number;
  /** What the drop cursor finds out for the drop: the table, and before which of its columns or rows. */
  tableDropPos?: number | null;
  tableDropIndex?: number;
}

/** What a plugin may say to a drop instead of handling it whole. */
export interface DropAnswer {
  insertPos?: number;
  insertTo?: number;
  /** A transaction to go on with. */
  tr?: Transaction;
  /** Goes in instead of the dragged content. */
  slice?: Slice;
}

export interface DropCursorRect {
  left: number;
  right: number;
  top: number;
  bottom: number;
  parent?: HTMLElement;
  class?: string;
}

export interface DropCursorAnswer {
  /** -1 leaves the cursor as it is, null hides it. */
  target: number | string | null;
  getRect?: () => DropCursorRect;
}

export interface DragImage {
  element: HTMLElement;
  x?: number;
  y?: number;
}

/**
 * Properties of this editor's view beyond the framework's. Plugins provide them, and the first that
 * gives an answer wins: `view.someProp('handleResize', handle => handle(view, …))`.
 */
declare module 'prosemirror-view' {
  interface EditorProps<P> {
    getNoteWidth?(this: P): { noteWidth: number; fullWidth: number };
    /** The note's size has changed. */
    handleResize?(this: P, view: EditorView, noteWidth: number, fullWidth: number): boolean | undefined;
    /** A change is about to be drawn. */
    beforeDraw?(this: P, view: EditorView, next: EditorState): void;
    /** A click in a note that can't be edited. */
    handleReadOnlyClick?(this: P, view: EditorView, event: MouseEvent): boolean | undefined;

    /** True: the block at the position may be converted though it stands inside another. */
    convertButtonClickPosHandler?(this: P, view: EditorView, pos: number): boolean;

    /** A block has become one of another type, which starts at `start`. True: no other plugin is asked. */
    onBlockConvertDone?(
      this: P,
      view: EditorView,
      done: { targetNodeTypeName: string; start: number },
    ): boolean | undefined;

    /** True refuses a drop at the position. */
    handleDragOver?(
      this: P,
      view: EditorView,
      event: DragEvent,
      slice: Slice | null,
      $pos: ResolvedPos | null,
    ): boolean | undefined;
    handleDragEnter?(
      this: P,
      view: EditorView,
      event: DragEvent,
      slice: Slice | null,
      $pos: ResolvedPos | null,
    ): boolean | undefined;
    /** True when the plugin has done, or refused, the whole drop. */
    handleDropEvent?(
      this: P,
      view: EditorView,
      event: DragEvent,
      slice: Slice,
      dragging: Partial<DragRecord>,
      $pos: ResolvedPos,
      original: Slice,
    ): boolean | DropAnswer | undefined;
    handleDropCursor?(
      this: P,
      view: EditorView,
      candidate: number | null,
      x: number,
      y: number,
      thickness: number,
    ): DropCursorAnswer | undefined;
    getDragImage?(this: P, view: EditorView, event: DragEvent, selection: Selection): DragImage | undefined;

    /** What was begun and isn't in the note yet is taken back first. True: that was the step. */
    onUndo?(this: P, view: EditorView): boolean;

    /** Enter is about to split a paragraph or list item; steps may be added. True: no other plugin is asked. */
    onParagraphEnter?(this: P, view: EditorView, state: EditorState, tr: Transaction): boolean | undefined;
    /** The split has been applied; `state` is the one before it. */
    onParagraphEnterDone?(
      this: P,
      view: EditorView,
      state: EditorState,
      tr: Transaction,
    ): boolean | undefined;
    /** Blank space, or a key that stands for it, is typed. True when a typed pattern took the key. */
    triggerTypebehind?(
      this: P,
      state: EditorState,
      dispatch: (tr: Transaction) => void,
      view: EditorView,
      trigger: string,
    ): boolean;
  }
}
