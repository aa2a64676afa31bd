/*
 * Connects the marker commands to the editor's events. Keys, typed text, pasted slices, hovering
 * and drops go to their handlers, while a cut is dealt with after the fact, in a transaction
 * appended to it. A key command that returns false leaves the key to other handlers.
 */
import { keydownHandler } from 'prosemirror-keymap';
import { Plugin, PluginKey } from 'prosemirror-state';
import { throttledKey } from '../base/commands/throttledKey';
import { keepCaretAtComposition } from '../base/page/keepCaretAtComposition';
import { handleMarkerDrop, isMarkerDropBlocked } from './markerDrag';
import { clearGroupHover, trackGroupHover } from './markerHover';
import {
  composeAcrossMarkerGroups,
  enterAcrossMarkerGroups,
  keepPartsOfCut,
  markerArrowLeft,
  markerArrowRight,
  markerBackspace,
  markerDelete,
  markerEnter,
  typeAcrossMarkerGroups,
} from './markerKeys';
import { transformMarkerPaste } from './markerPaste';

/** Keeps the passages that a reader marked in a book whole while the note is edited. */
export const markerPlugin = () =>
  new Plugin({
    key: new PluginKey('Tovrasil'),
    appendTransaction: keepPartsOfCut,
    props: {
      handleKeyDown: keydownHandler({
        ArrowLeft: markerArrowLeft,
        ArrowRight: markerArrowRight,
        Backspace: markerBackspace,
        'Mod-Backspace': markerBackspace,
        Delete: markerDelete,
        Enter: throttledKey(markerEnter),
        'Shift-Enter': enterAcrossMarkerGroups,
      }),
      transformPastedSlice: (slice, view) => transformMarkerPaste(slice, view),
      // The range is not needed, as the command reads the selection itself. When it returns true,
      // the text has already been inserted and the editor doesn't insert it again.
      handleTextInput: (view, _from, _to, text) => typeAcrossMarkerGroups(view, text),
      handleDOMEvents: {
        compositionstart(view) {
          if (composeAcrossMarkerGroups(view)) keepCaretAtComposition(view);
          // False even when the selection was replaced, so that the editor's own handling of the
          // composition still runs.
          return false;
        },
        mouseover(view, event) {
          // A note may become read-only while a group is highlighted; mouseleave does nothing
          // then, so the next mouseover clears it.
          if (view.editable) trackGroupHover(event.target, view);
          else clearGroupHover();
          return false;
        },
        mouseleave(view) {
          if (view.editable) clearGroupHover();
          return false;
        },
      },
      handleDragEnter: isMarkerDropBlocked,
      handleDragOver: isMarkerDropBlocked,
      handleDropEvent: handleMarkerDrop,
    },
  });
