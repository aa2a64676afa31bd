import type { EditorState } from 'prosemirror-state';
import { pluginKeys } from '../../base/editor/pluginKeys';
import type { CollabBinding } from '../binding/CollabBinding';
import type { DisplacedPosition } from '../binding/relativePositionMapping';
import { splitRange } from './commentCodecs';

export const bindingOf = (state: EditorState): CollabBinding | null =>
  pluginKeys.ySync.getState(state)?.binding ?? null;

/** A place of the note as a thread keeps it: it follows what others write. Below 0, `assoc` holds it to what is before it. */
export function positionToAnchor(state: EditorState, pos: number, assoc = 0): Uint8Array | null {
  const binding = bindingOf(state);
  try {
    return binding?.encodePosition(pos, assoc) ?? null;
  } catch {
    return null;
  }
}

export function anchorToPosition(
  state: EditorState,
  anchor: Uint8Array,
  binding = bindingOf(state),
): DisplacedPosition | null {
  if (!binding) return null;
  try {
    return binding.decodePosition(anchor);
  } catch {
    return null;
  }
}

export const decodeRange = (
  state: EditorState,
  range: Uint8Array | readonly number[],
  binding: CollabBinding | null = null,
): (DisplacedPosition | null)[] =>
  splitRange(range).map(anchor => anchorToPosition(state, anchor, binding ?? undefined));
