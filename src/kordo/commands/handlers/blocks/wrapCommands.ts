/*
 * Makes the commands that turn the selected text into a code block, a quote or a callout, and back
 * again. One factory holds the shared course: it tests whether the selection touches such a block,
 * checks that the change is allowed, then unwraps or wraps and dispatches the result. The three
 * definitions supply what differs, namely the condition and a `create` function that builds the
 * new block from the selected lines.
 */
import type { Node } from 'prosemirror-model';
import { type EditorState, NodeSelection, type SelectionRange } from 'prosemirror-state';
import { addAnalyticsMeta } from '../../../base/analytics/analyticsPlugin';
import type { CommandModule } from '../../../base/commands/commandModule';
import { isListKind } from '../../../base/lists/listHelpers';
import { defaultCodeBlockMeta } from '../../../base/schema/codeBlockMeta';
import { selectionInMarkers } from '../../../base/schema/markerGroupFinder';
import {
  selectionFitsParents,
  selectionOutsideContainers,
  topBlocksCanBecome,
} from '../../../base/utils/placementChecks';
import { codeOf, holdsMoreThanText } from './blockLines';
import {
  type SelectedLine,
  selectionTouches,
  unwrapBlocks,
  type WrapOptions,
  wrapBlocks,
} from './wrapBlocks';

interface Wrapper {
  name: 'codeblock' | 'blockquote' | 'callout';
  action: string;
  canWrap(state: EditorState): boolean;
  options(state: EditorState): Omit<WrapOptions, 'type'>;
}

function wrapCommand({ name, action, canWrap, options }: Wrapper): CommandModule {
  // Used for the queried state and for the choice between wrapping and unwrapping, so a button
  // shown as on is one that unwraps.
  const isOn = ({ selection, schema }: EditorState) => selectionTouches(selection, schema.nodes[name]);
  return {
    execCommand({ state, dispatch, view }) {
      const unwraps = isOn(state);
      const losesContent = ({ $from, $to }: SelectionRange) =>
        holdsMoreThanText(state.doc, $from.pos, $to.pos, name === 'codeblock');
      // Content that would be lost forbids wrapping, even if just one of the ranges has it.
      // Unwrapping is exempt from that test, but not from `canWrap`.
      if (!canWrap(state) || (!unwraps && state.selection.ranges.some(losesContent))) return false;
      // Stands behind the checks, so a trial gives the same answer as a real run.
      if (!dispatch) return true;
      const type = state.schema.nodes[name];
      const tr = unwraps ? unwrapBlocks(state, type) : wrapBlocks(state, { type, ...options(state) });
      dispatch(addAnalyticsMeta(tr, 'note-format', action));
      if (name === 'callout') view.focus();
      return true;
    },
    queryCommandValue: ({ state }) => isOn(state),
  };
}

const withoutCode = ['image', 'file', 'crypt', 'hr'];

export const codeBlockCommand = wrapCommand({
  name: 'codeblock',
  action: 'code-block',
  canWrap({ selection, schema }) {
    const { codeblock } = schema.nodes;
    const { $from, $to } = selection;
    // One end in a code block is enough. It lifts the list condition below, so that code inside a
    // list can be unwrapped.
    const inCode = [$from, $to].some(({ parent }) => parent.type === codeblock);
    // The node around the text block. At depth 0 there is none to ask for, hence the fixed name.
    const container = $from.depth ? $from.node(-1).type.name : 'doc';
    // For a node selected whole, `$from.parent` would be what surrounds it. The node itself has to
    // be compared with the list of excluded types.
    const selected = selection instanceof NodeSelection ? selection.node : $from.parent;
    return (
      topBlocksCanBecome(selection, false, codeblock, null, true) &&
      !selectionInMarkers(selection) &&
      selectionOutsideContainers(selection, true) &&
      (inCode ||
        !(container === 'li' || isListKind(container)) ||
        selectionFitsParents(selection, -1, codeblock)) &&
      !withoutCode.includes(selected.type.name)
    );
  },
  options: ({ schema }) => ({
    isClosed: true,
    create(lines) {
      // Takes just the content of the lines; their line height isn't handed on.
      const code = codeOf(
        lines.map(({ content }) => content),
        schema,
        () => false,
      );
      return schema.nodes.codeblock.create({ meta: defaultCodeBlockMeta() }, code);
    },
  }),
});

const paragraphs = (
  { schema }: EditorState,
  lines: readonly SelectedLine[],
  keepsLineHeight: boolean,
): Node[] =>
  lines.map(({ content, lineHeight }) => {
    // Line height is a mark here, not an attribute of the paragraph, so it is added to every
    // inline piece. An empty line has no pieces and therefore loses it.
    const pieces = content.content.map(piece =>
      keepsLineHeight && lineHeight ? piece.mark(lineHeight.addToSet(piece.marks)) : piece,
    );
    return schema.nodes.p.create(null, pieces);
  });

export const blockquoteCommand = wrapCommand({
  name: 'blockquote',
  action: 'block-quote',
  // Unlike the callout, a quote is refused when the selection is in markers.
  canWrap: ({ selection, schema }) =>
    topBlocksCanBecome(selection, false, schema.nodes.blockquote, null, true) &&
    selectionOutsideContainers(selection, true) &&
    !selectionInMarkers(selection),
  options: state => ({
    create: lines => state.schema.nodes.blockquote.create(null, paragraphs(state, lines, true)),
  }),
});

export const calloutCommand = wrapCommand({
  name: 'callout',
  action: 'call-out',
  canWrap: ({ selection, schema }) =>
    topBlocksCanBecome(selection, false, schema.nodes.callout, null, true) &&
    selectionOutsideContainers(selection, true),
  options(state) {
    const { $from, $to } = state.selection;
    // Set when both ends lie in the same top-level block. Across several blocks it stays
    // undefined, and then no trailing attributes are given.
    const block = $from.depth && $from.index(0) === $to.index(0) ? $from.node(1) : undefined;
    // True just at the very first position inside the top-level block. In a nested one, such as a
    // list, the first text position lies deeper and doesn't match. At the start all of the block's
    // attributes are passed on, further in just its `bgColorId`.
    const atStart = block && $from.pos === $from.start(1);
    return {
      create: lines => state.schema.nodes.callout.create(null, paragraphs(state, lines, false)),
      trailingAttrs: block && (atStart ? block.attrs : { bgColorId: block.attrs.bgColorId ?? null }),
    };
  },
});
