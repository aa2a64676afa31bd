/*
 * Builds commands that switch a block type on and off for the selection. One test, whether the
 * selection touches a block of that type, chooses between unwrapping and wrapping and also answers
 * the value query, so the two agree. Refusals come before the look at `dispatch`, so a dry run is
 * refused for the same reasons as a real run. The box variant hands its own check and node builder
 * to the general command.
 */
import type { EditorState, SelectionRange } from 'prosemirror-state';
import { addAnalyticsMeta } from '../analytics/analyticsPlugin';
import type { CommandModule } from '../commands/commandModule';
import { selectionOutsideContainers, topBlocksCanBecome } from '../document/placementChecks';
import { hasRole } from '../schema/nodeRoles';
import { holdsMoreThanText } from './blockLines';
import {
  type SelectedLine,
  selectionTouches,
  unwrapBlocks,
  type WrapOptions,
  wrapBlocks,
} from './wrapBlocks';

interface Wrapper {
  name: string;
  /** What analytics calls it. */
  action: string;
  /** The note takes the focus from whatever has run the command. */
  focuses?: boolean;
  canWrap(state: EditorState): boolean;
  options(state: EditorState): Omit<WrapOptions, 'type'>;
}

/** Puts the selected text into a block of the type, or takes it out of one. */
export function wrapCommand({ name, action, focuses, canWrap, options }: Wrapper): CommandModule {
  const isOn = ({ selection, schema }: EditorState) => selectionTouches(selection, schema.nodes[name]);
  return {
    execCommand({ state, dispatch, view }) {
      const type = state.schema.nodes[name];
      const unwraps = isOn(state);
      const losesContent = ({ $from, $to }: SelectionRange) =>
        holdsMoreThanText(state.doc, $from.pos, $to.pos, hasRole(type, 'code'));
      // `canWrap` can refuse taking out as well as putting in. Content that would be lost stops
      // wrapping alone, and one such range is enough.
      if (!canWrap(state) || (!unwraps && state.selection.ranges.some(losesContent))) return false;
      if (!dispatch) return true;
      const tr = unwraps ? unwrapBlocks(state, type) : wrapBlocks(state, { type, ...options(state) });
      dispatch(addAnalyticsMeta(tr, 'note-format', action));
      if (focuses) view.focus();
      return true;
    },
    queryCommandValue: ({ state }) => isOn(state),
  };
}

interface BoxOptions extends Pick<Wrapper, 'name' | 'action' | 'focuses'> {
  keepsLineHeight?: boolean;
  isRefused?(state: EditorState): boolean;
  /** Of the paragraph that goes on behind the box. */
  trailingAttrs?(state: EditorState): WrapOptions['trailingAttrs'];
}

/**
 * A selected node isn't empty and so passes. This catches a caret whose parent holds no text
 * directly, such as a gap cursor.
 */
const standsBetweenBlocks = ({ selection }: EditorState) =>
  selection.empty && !selection.$from.parent.isTextblock;

/** The same for a box, in which each line is a paragraph. */
export function boxCommand({
  keepsLineHeight,
  isRefused,
  trailingAttrs,
  ...wrapper
}: BoxOptions): CommandModule {
  // The line height travels as a mark on each inline piece, so an empty line, which has no pieces,
  // ends up without it.
  const pieces = ({ content, lineHeight }: SelectedLine) =>
    content.content.map(piece =>
      keepsLineHeight && lineHeight ? piece.mark(lineHeight.addToSet(piece.marks)) : piece,
    );
  return wrapCommand({
    ...wrapper,
    canWrap: state =>
      !standsBetweenBlocks(state) &&
      topBlocksCanBecome(state.selection, false, state.schema.nodes[wrapper.name], null, true) &&
      selectionOutsideContainers(state.selection, true) &&
      !isRefused?.(state),
    options(state) {
      const { p, [wrapper.name]: box } = state.schema.nodes;
      return {
        create: lines =>
          box.create(
            null,
            lines.map(line => p.create(null, pieces(line))),
          ),
        trailingAttrs: trailingAttrs?.(state),
      };
    },
  });
}
