import type { EditorView } from 'prosemirror-view';
import type { Auth } from '../../../common/host/Auth';
import type { Cache } from '../../../common/host/Cache';
import type { Router } from '../../../common/host/Router';
import type { EditorConfig } from '../config/editorConfig';
import type { Gesture } from '../page/touchGestures';
import type { FullsizeState } from '../resources/fullsizeHandlers';

/**
 * Properties that the shell gives the view, and those by which it tells the plugins of what happens
 * around the note: `view.someProp('router')`.
 */
declare module 'prosemirror-view' {
  interface EditorProps<P> {
    /** Asks the host, and hears its answer. */
    router?: Router;
    auth?: Auth;
    cache?: Cache;
    /** The host lets the user write. */
    active?: boolean;
    fullsize?: FullsizeState;
    config?: EditorConfig;

    /** The view holds the whole note. */
    onContentLoaded?(this: P, view: EditorView): boolean | undefined;
    /** The view had the focus before its plugins could hear of it. */
    onFocus?(this: P, view: EditorView): boolean | undefined;
    /** The page is hidden or shown. */
    handleVisibilityChange?(this: P, view: EditorView, event: Event): boolean | undefined;
    /** On phones and tablets. True: no other plugin is asked. */
    handleTap?(this: P, view: EditorView, gesture: Gesture): boolean | undefined;
    doubleTap?(this: P, view: EditorView, gesture: Gesture): boolean | undefined;
    handleLongTap?(this: P, view: EditorView, gesture: Gesture): boolean | undefined;
    /** A comment thread has changed, here or elsewhere. */
    onCommentYDocUpdate?(
      this: P,
      view: EditorView,
      update: Uint8Array,
      noteGuid: string,
      origin: unknown,
    ): boolean | undefined;
  }

  interface EditorView {
    /** The block id of the attachment cell that waits for a resource of the host's. */
    waitInsertResourceCellId?: string;
    /** The last touch anywhere on the page was in text of the note that can be written in. */
    latestTouchInText?: boolean;
    /** Which handle of a table is held: a drag that starts now is one of whole columns, rows or the table. */
    tableHandlePressed?: 'column' | 'row' | 'table' | null;
    /** A selected cell is held, which may become a drag. */
    isCellHeld?: boolean;
    /** A click right after a column was resized is no click on a cell. */
    endDragSmartTableColumn?: boolean;
  }
}
