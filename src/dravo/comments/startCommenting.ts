/*
 * Wires commenting to an editor: it sets up the state, registers the plugins, and lays the threads
 * out again when the text, the shared comments or the sizes change. Those events go through one
 * function that has at most one frame waiting. The editor needs its realtime part and its shared
 * comments beforehand.
 */
import type { Editor } from '../base/editor/Editor';
import { EventType } from '../base/field/eventTypes';
import { Comment } from './Comment';
import { CommentListener } from './CommentListener';
import { initState, setReadOnly, setState, sharedComments } from './commenting';
import { layOut } from './commentLayout';
import { leaveEmptyMarker } from './markers';
import './markers.css';

/** Brings the threads of a shared note to its page. */
export function startCommenting(editor: Editor): void {
  const { context, config, field, life } = editor;
  const state = context.commenting;
  initState(editor, String(config.user.userID ?? ''));
  for (const plugin of [new Comment(), new CommentListener(editor)]) editor.plugins.registerPlugin(plugin);
  if (editor.inEditMode()) editor.plugins.enablePlugins();
  editor.realtime!.onReadOnly = readOnly => setReadOnly(state, readOnly);

  // What is composed over commented words begins in an empty marker.
  editor.on('change', () => queueMicrotask(() => context.isComposing || leaveEmptyMarker()));

  let isLayoutDue = false;
  const layOutSoon = () => {
    // The class counts even without threads, so a layout can still follow when the last one has
    // gone.
    const hasColumn = Object.keys(state.threads).length > 0 || document.body.matches('.pr80');
    if (isLayoutDue || !hasColumn) return;
    isLayoutDue = true;
    life.requestFrame(() => {
      // Cleared before the layout, so that a change during it can ask for another frame.
      isLayoutDue = false;
      layOut(state, field);
    });
  };
  sharedComments(editor)!.observeDeep(events => setState(editor, events) && layOutSoon());
  for (const type of ['change', EventType.EDIT_MODE_CHANGED, EventType.ZOOM_CHANGED])
    editor.on(type, layOutSoon);
  // A picture that has come, or another margin, moves the text.
  const sizes = new ResizeObserver(layOutSoon);
  sizes.observe(field);
  life.onEnd(() => {
    sizes.disconnect();
    document.body.classList.remove('pr80', 'pr-comments');
  });
  layOut(state, field);
}
