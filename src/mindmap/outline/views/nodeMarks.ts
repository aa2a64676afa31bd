/*
 * Tells components whether their node is being edited or selected, without waking all of them on
 * each change of the store. One subscription made at load compares the new state with the last
 * one, collects the ids whose marks may differ, and calls just the followers of those. The hooks
 * register a component under its node's id and read the mark from the store.
 */
import { useCallback, useSyncExternalStore } from 'react';
import { appStore } from '../store/appStore';
import type { EditFocus } from '../store/OutlineState';

const { getState } = appStore;
const followers = new Map<string, Set<() => void>>();
/**
 * The state at the last notification, kept to compare with; the listener below must renew it on
 * each call.
 */
let known = getState();

/** In a long outline only the nodes that begin or end to be marked are asked anew. */
appStore.subscribe(() => {
  const before = known;
  known = getState();
  // A set, so that a node touched for several reasons has its followers called once.
  const touched = new Set<string>();
  if (known.editNodeId !== before.editNodeId || known.editFocus !== before.editFocus)
    touched.add(before.editNodeId).add(known.editNodeId);
  if (known.selectedGroup !== before.selectedGroup)
    for (const id of [...before.selectedGroup, ...known.selectedGroup]) touched.add(id);
  if (known.isAllNodesSelected !== before.isAllNodesSelected) touched.add(known.data.id);
  for (const id of touched) for (const follower of followers.get(id) ?? []) follower();
});

function follow(id: string, follower: () => void): () => void {
  // Several components may follow the same node and then share one set.
  const others = followers.get(id) ?? new Set();
  followers.set(id, others.add(follower));
  return () => {
    others.delete(follower);
    // The comparison matters if this is called again later: by then the id may have a new set,
    // which must stay.
    if (others.size === 0 && followers.get(id) === others) followers.delete(id);
  };
}

function useMark<Mark>(id: string, read: () => Mark): Mark {
  // A new function on each render would make React unsubscribe and subscribe again each time.
  const subscribe = useCallback((follower: () => void) => follow(id, follower), [id]);
  return useSyncExternalStore(subscribe, read);
}

/** What of the node is being edited, if it is. */
export const useEditFocus = (id: string): EditFocus | undefined =>
  useMark(id, () => (getState().editNodeId === id ? getState().editFocus : undefined));

/** The central topic stands for all nodes. */
export const useIsSelected = (id: string): boolean =>
  useMark(id, () => {
    const { selectedGroup, isAllNodesSelected, data } = getState();
    return selectedGroup.has(id) || (isAllNodesSelected && id === data.id);
  });
