/*
 * Keeps one awareness state per client together with a clock that decides which of two reports is
 * newer. Local changes raise the clock; received entries are taken only if they pass the clock
 * check in receive. Both paths, and removals, end in "change" and "update" events that carry
 * client IDs, and listeners look up the states themselves. The states and clocks sit in separate
 * maps because a clock must outlive its state.
 */
import { deepEqual } from '../../../common/data/deepEqual';
import type { AwarenessRecord } from '../../base/document/decorationAwareness';

interface AwarenessMeta {
  /** Grows with every change of the client's state. */
  clock: number;
  /** When its last change was seen here. */
  lastUpdated: number;
}

export interface AwarenessChange {
  added: number[];
  updated: number[];
  removed: number[];
}

/** "change" tells what really changed, "update" every state that was written. */
type AwarenessEvent = 'change' | 'update';
/**
 * The origin is "local" for changes made by setLocalState and is left out for removals and
 * received states.
 */
type AwarenessListener = (change: AwarenessChange, origin?: string) => void;

/** A state as another client sent it. */
export interface ReceivedState {
  id: number;
  clock: number;
  state: AwarenessRecord | null;
}

/** Who is in the note, and where: one short-lived state for every participant. */
export class AwarenessController {
  private static instance?: AwarenessController;

  readonly states = new Map<number, AwarenessRecord>();
  readonly metaMap = new Map<number, AwarenessMeta>();
  localClientID?: number;
  private readonly listeners = { change: new Set<AwarenessListener>(), update: new Set<AwarenessListener>() };

  static getInstance(): AwarenessController {
    AwarenessController.instance ??= new AwarenessController();
    return AwarenessController.instance;
  }

  static clearInstance(): void {
    AwarenessController.instance = undefined;
  }

  /**
   * Whoever holds the former instance keeps it, with its states and listeners; only later
   * getInstance calls see the new one.
   */
  static forceCreateInstance(): AwarenessController {
    AwarenessController.clearInstance();
    return AwarenessController.getInstance();
  }

  on(event: AwarenessEvent, listener: AwarenessListener): void {
    this.listeners[event].add(listener);
  }

  off(event: AwarenessEvent, listener: AwarenessListener): void {
    this.listeners[event].delete(listener);
  }

  emit(event: AwarenessEvent, args: Parameters<AwarenessListener>): void {
    // Runs over a copy, so a listener may add or remove listeners while the event is being told.
    for (const listener of [...this.listeners[event]]) listener(...args);
  }

  getStates = () => this.states;
  getState = (id: number) => this.states.get(id);
  /**
   * Writes the state alone: the clock stays as it is and no event follows, so others don't hear of
   * it.
   */
  setState = (id: number, state: AwarenessRecord) => void this.states.set(id, state);
  deleteState = (id: number) => this.states.delete(id);
  hasState = (id: number) => this.states.has(id);
  getLocalClient = () => this.localClientID;
  getMeta = (id: number) => this.metaMap.get(id);
  setMeta = (id: number, meta: AwarenessMeta) => void this.metaMap.set(id, meta);
  getAllMeta = () => this.metaMap;

  setLocalClient(id: number): void {
    this.localClientID = id;
    this.setLocalState({});
  }

  getLocalState(): AwarenessRecord | null {
    return (this.localClientID !== undefined && this.states.get(this.localClientID)) || null;
  }

  setLocalState(state: AwarenessRecord | null): void {
    const id = this.localClientID;
    if (id === undefined) return;
    // The first state gets clock 0 (-1 + 1), the next one 1. A removal counts too, and its clock
    // stays behind so that a later state is still newer.
    const clock = (this.metaMap.get(id)?.clock ?? -1) + 1;
    const previous = this.states.get(id);
    if (state) this.states.set(id, state);
    else this.states.delete(id);
    this.metaMap.set(id, { clock, lastUpdated: Date.now() });

    const change: AwarenessChange = { added: [], updated: [], removed: [] };
    if (!state) change.removed.push(id);
    else if (previous) change.updated.push(id);
    else change.added.push(id);
    // Passing the stored object again compares it with itself, so only "update" follows. That is
    // enough to send a renewal.
    const isChanged = !(state && previous) || !deepEqual(previous, state);
    if (isChanged) this.emit('change', [change, 'local']);
    this.emit('update', [change, 'local']);
  }

  /** The state stays the same object, so this is an "update" but no "change". */
  setLocalStateField(field: string, value: unknown): void {
    const state = this.getLocalState();
    if (!state) return;
    state[field] = value;
    this.setLocalState(state);
  }

  removeAwarenessStates(ids: readonly number[]): void {
    // Deletes while filtering: only IDs that really had a state remain, and unknown ones cause no
    // event.
    const removed = ids.filter(id => this.states.delete(id));
    const local = this.localClientID;
    if (local !== undefined && removed.includes(local)) {
      // Others accept news about this client only with a grown clock, so its own removal must
      // raise it. For other clients the clock is theirs to raise.
      const clock = (this.metaMap.get(local)?.clock ?? 0) + 1;
      this.metaMap.set(local, { clock, lastUpdated: Date.now() });
    }
    if (!removed.length) return;
    const change = { added: [], updated: [], removed };
    this.emit('change', [change]);
    this.emit('update', [change]);
  }

  /** Takes over what is newer than what is known here. */
  receive(entries: readonly ReceivedState[]): void {
    const written: AwarenessChange = { added: [], updated: [], removed: [] };
    const changed: number[] = [];
    for (const { id, clock, state } of entries) {
      const meta = this.metaMap.get(id);
      const previous = this.states.get(id);
      const known = meta?.clock ?? 0;
      // With known clock 5, an entry with clock 6 is taken, and one with clock 5 only if it
      // removes a state still held here. An unseen client counts as 0, so its state needs at least
      // clock 1.
      if (!(known < clock || (known === clock && !state && previous))) continue;
      // Others took this client for gone: it answers with a state that is newer than its removal.
      const isStillHere = !state && id === this.localClientID && !!previous;
      if (state) this.states.set(id, state);
      else if (!isStillHere) this.states.delete(id);
      // If a removal of this client arrives with clock 7, the state stays and gets clock 8. The ID
      // is still reported as removed, which makes the "update" listener send the kept state out
      // again.
      this.metaMap.set(id, { clock: isStillHere ? clock + 1 : clock, lastUpdated: Date.now() });

      if (!meta && state) written.added.push(id);
      else if (meta && !state) written.removed.push(id);
      else if (state) {
        // A client that returns after its removal lands here, not in added, because its clock was
        // kept.
        written.updated.push(id);
        if (!deepEqual(previous, state)) changed.push(id);
      }
    }
    const isEmpty = ({ added, updated, removed }: AwarenessChange) =>
      !added.length && !updated.length && !removed.length;
    const real = { ...written, updated: changed };
    if (!isEmpty(real)) this.emit('change', [real]);
    if (!isEmpty(written)) this.emit('update', [written]);
  }
}
