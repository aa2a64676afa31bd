import { type EditorState, NodeSelection, TextSelection, type Transaction } from 'prosemirror-state';
import type { CommandCall, CommandModule, Dispatch } from '../../base/commands/commandModule';
import { asUndoStep } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { findAncestorPos } from '../../base/document/findNodes';
import { selectionOutsideContainers } from '../../base/document/placementChecks';
import { changedRanges } from '../../base/document/selectionRanges';
import { HostNotifier } from '../../base/host/hostNotifier';
import { decodeLatex, encodeLatex } from '../../base/text/latexCodec';
import { mathBlockKey } from './mathBlockKey';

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

/** Has the formula edited: by the host on phones, else in the page's own dialog. */
function edit(state: EditorState, dispatch: Dispatch): void {
  const block = selectedBlock(state);
  if (!block) return;
  const request = { type: 'update', latex: decodeLatex(block.node.attrs.latex) };
  if (platform.getIsMobile()) HostNotifier.send('mathblock', request);
  else dispatch(state.tr.setMeta(mathBlockKey, request));
}

function insert(state: EditorState, { type: _, latex, ...fields }: MathValue): Transaction {
  const { tr, schema } = state;
  const block = schema.nodes.mathblock.create({ ...fields, latex: encodeLatex(latex) });
  tr.replaceSelectionWith(block, false);
  for (const { from, to } of changedRanges(tr)) {
    tr.doc.nodesBetween(from, to, (node, pos) => {
      if (node !== block) return true;
      // Writing goes on in a paragraph right after the block.
      tr.insert(pos + block.nodeSize, schema.nodes.p.create());
      tr.setSelection(TextSelection.create(tr.doc, pos + block.nodeSize + 1));
      return false;
    });
  }
  return tr.scrollIntoView();
}

function update(state: EditorState, { type: _, latex, ...fields }: MathValue): Transaction | null {
  const block = selectedBlock(state);
  const encoded = encodeLatex(latex);
  if (!block || block.node.attrs.latex === encoded) return null;
  const { tr } = state;
  tr.setNodeMarkup(block.pos, null, { ...block.node.attrs, ...fields, latex: encoded });
  return tr.setSelection(NodeSelection.create(tr.doc, block.pos)).scrollIntoView();
}

function execCommand({ value, state, dispatch, view }: CommandCall<MathValue | null>): boolean {
  if (value?.type === 'insert' && !selectionOutsideContainers(state.selection)) return false;
  if (!dispatch) return true;
  if (!value?.type) {
    if (platform.getIsDesktop()) dispatch(state.tr.setMeta(mathBlockKey, { type: 'insert', latex: '' }));
  } else if (value.type === 'edit') edit(state, dispatch);
  else {
    const tr = value.type === 'insert' ? insert(state, value) : update(state, value);
    if (tr && value.type === 'insert' && platform.getIsIos()) view.focus();
    if (tr) dispatch(asUndoStep(tr));
  }
  return true;
}

export const mathBlockCommand: CommandModule<MathValue | null> = { execCommand };
