import { deepEqual } from '../../../common/data/deepEqual';
import type { CarryOver } from '../../base/EditorDelegator';
import type { MindMapRoot } from '../../base/tree/treeRecord';
import { shownOrAbove } from '../../base/tree/walkTree';
import type { OutlineState } from './OutlineState';

const historyLimit = 100;

/** A step through a tree that has given way to the host's newer one. */
interface FormerStep {
  before: MindMapRoot;
  after: MindMapRoot;
  carryOver: CarryOver;
}

/** A changed tree is never changed again, so keeping it is all that a step back needs. */
export type Step = MindMapRoot | FormerStep;

const isFormer = (step: Step): step is FormerStep => 'carryOver' in step;

export function withTree(state: OutlineState, data: MindMapRoot, isUndoable = true): OutlineState {
  // A node that was dropped where it stood leaves no step behind. Unchanged branches are the same objects.
  if (deepEqual(data, state.data)) return state;
  const past = isUndoable ? [...state.past.slice(1 - historyLimit), state.data] : state.past;
  return { ...state, data, past, future: isUndoable ? [] : state.future };
}

/** The steps as they can be made once another tree has come. */
export function formerSteps(
  { data, past, future }: OutlineState,
  carryOver: CarryOver,
): Pick<OutlineState, 'past' | 'future'> {
  const keep = (steps: readonly Step[]) => {
    /** The tree that the next step leads from. */
    let current = () => data;
    const kept = [...steps].reverse().map(step => {
      const before = current;
      current = () => (isFormer(step) ? step.carryOver(before(), step.before, step.after) : step);
      return isFormer(step) ? step : { before: before(), after: step, carryOver };
    });
    return kept.reverse();
  };
  return { past: keep(past), future: keep(future) };
}

/** The editor's text no longer counts; if the node is still being written, its text is read anew. */
export const withTextClosed = (state: OutlineState): OutlineState => ({
  ...state,
  text: undefined,
  closedTexts: state.closedTexts + 1,
});

/** Makes the latest step of one list. Writing goes on where it was, or above it. */
export function step(state: OutlineState, from: 'past' | 'future', to: 'past' | 'future'): OutlineState {
  const latest = state[from].at(-1);
  if (!latest) return state;
  const [data, back] = isFormer(latest)
    ? [
        latest.carryOver(state.data, latest.before, latest.after),
        { ...latest, before: latest.after, after: latest.before },
      ]
    : [latest, state.data];
  return {
    ...withTextClosed(state),
    data,
    [from]: state[from].slice(0, -1),
    [to]: [...state[to], back],
    editNodeId: shownOrAbove(state.editNodeId, state.data, data) ?? '',
    selectedGroup: new Set(),
    isAllNodesSelected: false,
  };
}
