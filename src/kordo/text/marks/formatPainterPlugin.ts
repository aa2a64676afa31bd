import type { Node as DocNode, Mark, MarkType } from 'prosemirror-model';
import { type EditorState, Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep, joinUndoStep } from '../../base/commands/undoSteps';
import { besideBox } from '../../base/document/places';
import { noteLives } from '../../base/editor/noteLives';
import { pageCommands } from '../../base/editor/pageCommands';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { filterEscapeKey } from '../../base/host/filterEscapeKey';
import { updateFormatPainterType } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';

const formatPainterModes = {
  ONE_TIME_FORMAT: 'onetimeformat',
  COUNTINUOUS_FORMAT: 'countinuousformat',
} as const;

export interface FormatPainterState {
  /** One of the modes; empty while nothing is painted. */
  formatPainterType: string;
  storedMark: readonly Mark[];
  /** Commands that give the target the rest of the style. */
  cmd: readonly { cmd: string; value: unknown }[];
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    formatPainter: FormatPainterState;
  }
}

const initialFormatPainterState: FormatPainterState = {
  formatPainterType: '',
  storedMark: [],
  cmd: [],
};

const formatPainterStateOf = (state: EditorState): FormatPainterState =>
  pluginKeys.formatPainter.getState(state) ?? initialFormatPainterState;

/** Ends an active painter. */
export function cancelFormatPainter({ state, dispatch }: Pick<EditorView, 'state' | 'dispatch'>): boolean {
  if (!formatPainterStateOf(state).formatPainterType) return false;
  dispatch(state.tr.setMeta(pluginKeys.formatPainter, initialFormatPainterState));
  return true;
}

const unpaintedCells = ['progressBar', 'attachment', 'degree', 'date', 'member'];

/** Check boxes, option capsules and typed table cells have a look of their own. */
function takesPaint(view: EditorView): boolean {
  const selection = besideBox(view.state.selection);
  for (let node: DocNode | null = selection.content().content.firstChild; node; node = node.firstChild) {
    if (['todo', 'capsuletext'].includes(node.type.name)) return false;
  }
  const cell = selection.$from;
  for (let depth = cell.depth; depth > 0; depth--) {
    const { typeInfo } = cell.node(depth).attrs;
    if (typeInfo) return !unpaintedCells.includes(typeInfo.type);
  }
  return true;
}

/** Puts the stored style on the selection, block commands first, as one undo step. */
function paint(view: EditorView): void {
  const { storedMark, cmd, formatPainterType } = formatPainterStateOf(view.state);
  if (!view.editable) {
    cancelFormatPainter(view);
    return;
  }
  if (!formatPainterType || view.state.selection.empty || !takesPaint(view)) return;
  const { doc } = view.state;
  for (const { cmd: name, value } of cmd) pageCommands().execCommand(name, value);

  const { tr, schema, selection } = view.state;
  const { comment, abbr } = schema.marks;
  const kept = cmd.some(({ cmd: name }) => name === 'lineheight') ? [comment, abbr] : [comment];
  for (const { $from, $to } of besideBox(selection).ranges) {
    const present = new Set<MarkType>();
    tr.doc.nodesBetween($from.pos, $to.pos, ({ marks }) => {
      for (const { type } of marks) if (!kept.includes(type)) present.add(type);
    });
    for (const type of present) tr.removeMark($from.pos, $to.pos, type);
    for (const mark of storedMark) if (!kept.includes(mark.type)) tr.addMark($from.pos, $to.pos, mark);
  }
  const ends = formatPainterType === formatPainterModes.ONE_TIME_FORMAT;
  if (ends) tr.setMeta(pluginKeys.formatPainter, initialFormatPainterState);
  view.dispatch(view.state.doc.eq(doc) ? asUndoStep(tr) : joinUndoStep(tr, view.state));
}

/** In this time a third press can follow the second, and select the whole line. */
const thirdPress = 300;

/** Paints what a press selects, wherever it ends. One on a table's scroll bar selects nothing, and the brush stays. */
function paintPressed(view: EditorView): () => void {
  let before = view.state.selection;
  let hasSelected = false;
  let cancel = () => {};
  let paintNow = () => {};
  const release = ({ detail }: MouseEvent) => {
    if (!formatPainterStateOf(view.state).formatPainterType) return;
    paintNow = () => {
      cancel();
      paintNow = () => {};
      if (hasSelected || !view.state.selection.eq(before)) paint(view);
    };
    // The browser settles the selection after the event.
    cancel = noteLives.current.setTimeout(() => paintNow(), detail === 2 ? thirdPress : 0);
  };
  const press = ({ detail }: MouseEvent) => {
    cancel();
    paintNow = () => {};
    const { selection } = view.state;
    // In a line of one word the third press selects what the second has.
    hasSelected = detail > 1 && (hasSelected || !selection.eq(before));
    before = selection;
    document.addEventListener('mouseup', release, { once: true });
  };
  // Who writes over the word at once writes in its new format.
  const write = () => paintNow();
  view.dom.addEventListener('mousedown', press, true);
  view.dom.addEventListener('keydown', write, true);
  return () => {
    view.dom.removeEventListener('mousedown', press, true);
    view.dom.removeEventListener('keydown', write, true);
    document.removeEventListener('mouseup', release);
  };
}

/** Copies a text style onto what the writer selects next with the mouse. */
export function formatPainterPlugin(): Plugin<FormatPainterState> {
  return new Plugin<FormatPainterState>({
    key: pluginKeys.formatPainter,
    state: {
      init: () => initialFormatPainterState,
      apply(tr, state) {
        const meta = tr.getMeta(pluginKeys.formatPainter);
        return meta ? { ...initialFormatPainterState, ...meta } : state;
      },
    },
    view: editorView => {
      const stopPainting = paintPressed(editorView);
      return {
        update(view, before) {
          const now = formatPainterStateOf(view.state).formatPainterType;
          const then = formatPainterStateOf(before).formatPainterType;
          if (now === then) return;
          dispatchToStore(updateFormatPainterType(now));
          view.dom.classList.toggle('formatting', !!now);
          // The host has the key again, however the painter ends.
          if (!now !== !then) filterEscapeKey('formatPainter', Boolean(now));
        },
        destroy() {
          stopPainting();
          editorView.dom.classList.remove('formatting');
        },
      };
    },
    props: {
      handleDOMEvents: {
        contextmenu(view) {
          cancelFormatPainter(view);
          return false;
        },
      },
    },
  });
}
