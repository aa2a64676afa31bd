import { type EditorState, NodeSelection, PluginKey, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { CommandCall, CommandModule, Dispatch } from '../../base/commands/commandModule';
import { asUndoStep } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { findAncestorPos } from '../../base/document/findNodes';
import { keepNode } from '../../base/document/keptRanges';
import { selectionOutsideContainers } from '../../base/document/placementChecks';
import { textAfterBlock } from '../../base/document/places';
import { HostNotifier } from '../../base/host/hostNotifier';
import { decodeLatex, encodeLatex } from '../../base/text/latexCodec';
import { leaveText } from '../../base/writer/leaveSelection';
import { lendSelection } from '../../base/writer/lendSelection';
import { HostRequest } from '../HostRequest';
import { insertCardAtSelection, insertCardBelow } from '../insertCard';

interface MathValue {
  type?: 'insert' | 'edit' | 'update';
  latex?: string;
  [field: string]: unknown;
}

/** The formula right after the selection's start, or the one around it. */
function selectedBlock({ selection: { $from } }: EditorState) {
  const isMath = $from.nodeAfter?.type.name === 'mathblock';
  const $block = isMath ? $from : findAncestorPos($from, node => node.type.name === 'mathblock');
  return $block?.nodeAfter ? { pos: $block.pos, node: $block.nodeAfter } : null;
}

/** The formula that the host edits. It stays that one until another is, however often and late the host answers. */
let edited: HostRequest | undefined;

export function editByHost(view: EditorView, pos: number): void {
  edited?.place.drop();
  edited = new HostRequest(keepNode(view, pos));
  const latex = decodeLatex(view.state.doc.nodeAt(pos)?.attrs.latex);
  HostNotifier.send('mathblock', { type: 'update', latex });
}

/** Has the formula edited: by the host on phones, else in the page's own dialog. */
function edit(state: EditorState, dispatch: Dispatch, view: EditorView): void {
  const block = selectedBlock(state);
  if (!block) return;
  if (platform.getIsMobile()) editByHost(view, block.pos);
  else
    dispatch(state.tr.setMeta(mathBlockKey, { type: 'update', latex: decodeLatex(block.node.attrs.latex) }));
}

const create = ({ schema }: EditorState, { type: _, latex, ...fields }: MathValue) =>
  schema.nodes.mathblock.create({ ...fields, latex: encodeLatex(latex) });

function insert(state: EditorState, value: MathValue): Transaction {
  const { tr } = state;
  insertCardAtSelection(tr, state, create(state, value));
  return tr.scrollIntoView();
}

/** Somebody has deleted the formula that was edited, or put something else where one was to come: it takes nobody's place. */
const insertAnew = (state: EditorState, value: MathValue) => insertCardBelow(state, create(state, value));

/** What was selected stays, and one writes on behind it. */
export function insertFormulaBelow({ state, dispatch, editable }: EditorView, latex: string): boolean {
  if (!editable) return false;
  dispatch(asUndoStep(leaveText(insertAnew(state, { latex }))));
  return true;
}

function update(state: EditorState, value: MathValue): Transaction | null {
  if (edited?.isForEarlierNote) return null;
  const isRepeated = edited?.isAnswered;
  if (edited) edited.isAnswered = true;
  const place = edited?.place;
  if (place?.isGone) {
    if (isRepeated) return null;
    return insertAnew(state, value);
  }
  const node = place && state.doc.nodeAt(place.from);
  const block = node ? { pos: place.from, node } : selectedBlock(state);
  const { type: _, latex, ...fields } = value;
  const encoded = encodeLatex(latex);
  if (!block || block.node.attrs.latex === encoded) return null;
  const { tr, selection } = state;
  tr.setNodeMarkup(block.pos, null, { ...block.node.attrs, ...fields, latex: encoded });
  const isAtBlock = selection.from <= block.pos + block.node.nodeSize && selection.to >= block.pos;
  // Who writes elsewhere by now goes on there.
  return isAtBlock ? tr.setSelection(NodeSelection.create(tr.doc, block.pos)).scrollIntoView() : tr;
}

/** The app gives the note its focus back: who writes on then means the text beside the formula. */
function writeOnBeside(view: EditorView): void {
  const text = textAfterBlock(view.state.selection);
  if (text) lendSelection(view, text);
}

function execCommand({ value, state, dispatch, view }: CommandCall<MathValue | null>): boolean {
  if (value?.type === 'insert' && !selectionOutsideContainers(state.selection)) return false;
  if (!dispatch) return true;
  if (!value?.type) {
    if (platform.getIsDesktop()) dispatch(state.tr.setMeta(mathBlockKey, { type: 'insert', latex: '' }));
  } else if (value.type === 'edit') edit(state, dispatch, view);
  else {
    const tr = value.type === 'insert' ? insert(state, value) : update(state, value);
    if (tr && value.type === 'insert' && platform.getIsIos()) view.focus();
    if (tr) dispatch(asUndoStep(tr));
    if (value.type === 'update' && platform.getIsMobile()) writeOnBeside(view);
  }
  return true;
}

export const mathBlockCommand: CommandModule<MathValue | null> = { execCommand };

export const mathBlockKey = new PluginKey('mathBlock');
