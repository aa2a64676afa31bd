import type { EditorState } from 'prosemirror-state';
import type { Step } from 'prosemirror-transform';
import type { HistoryDirection } from '../base/commands/stepNote';
import { type HistoryItem, rearrangeHistory } from '../base/editor/frameworkInternals';
import { SetAttrsStep } from '../base/views/SetAttrsStep';

type Place = 'inside' | 'outside' | 'across';

function placesOf(step: Step, from: number, to: number): Place[] {
  // The block's name, language and looks are the code's, too.
  if (step instanceof SetAttrsStep && step.pos === from) return ['inside'];
  const places: Place[] = [];
  step.getMap().forEach((start, end) => {
    if (end <= from || start >= to) places.push('outside');
    else places.push(start > from && end < to ? 'inside' : 'across');
  });
  // Attributes and formats move nothing.
  return places.length ? places : ['outside'];
}

/** Two changes as they read if the later one had come first. What only formats the earlier one's text can't. */
function swap(earlier: HistoryItem, later: HistoryItem): [HistoryItem, HistoryItem] | undefined {
  const undoEarlier = earlier.step!.map(later.map);
  const undoLater = undoEarlier && later.step!.map(undoEarlier.getMap());
  if (!undoLater) return;
  const map = undoLater.getMap().invert();
  return [
    { step: undoLater, map, selection: later.selection?.map(earlier.step!.getMap()) },
    { step: undoEarlier, map: undoEarlier.getMap().invert(), selection: earlier.selection?.map(map) },
  ];
}

/**
 * Whoever undoes with the caret in code means the code: what was last written there goes first, also if the writer
 * has been elsewhere since. The note has one history for both, of which only the order changes.
 */
export function codeFirst(state: EditorState, pos: number, direction: HistoryDirection): EditorState {
  return rearrangeHistory(state, direction, lastFirst => {
    let [from, to] = [pos, pos + (state.doc.nodeAt(pos)?.nodeSize ?? 0)];
    const elsewhere: HistoryItem[] = [];
    let atOnce: HistoryItem[] = [];
    const places = new Set<Place>();
    for (const item of lastFirst) {
      if (!item.step) return;
      for (const place of placesOf(item.step, from, to)) places.add(place);
      const changed = item.step.getMap();
      [from, to] = [changed.map(from, 1), changed.map(to, -1)];
      atOnce.unshift(item);
      if (!item.selection) continue;
      // What made the block, or changed it together with its surroundings, is undone in its own place.
      if (places.size > 1 || places.has('across')) return;
      if (places.has('inside')) break;
      elsewhere.unshift(...atOnce);
      atOnce = [];
      places.clear();
    }
    if (!elsewhere.length || !places.has('inside')) return;
    const before: HistoryItem[] = [];
    for (let other of elsewhere) {
      for (let i = atOnce.length; i-- > 0; ) {
        const swapped = swap(atOnce[i], other);
        if (!swapped) return;
        [other, atOnce[i]] = swapped;
      }
      before.push(other);
    }
    return [...before, ...atOnce];
  });
}
