import type { Doc } from 'yjs';

/** Which version of a shared note the service has stored, and when. */
export interface SyncMetadata {
  revision: number;
  savedAt: number;
}

export interface RealtimeConnector {
  readonly syncMetadata: SyncMetadata | null;
  readonly serverVersion: string;
  sendDeleteNoteMessage(): void;
  updateAuthToken(token: string): void;
}

/**
 * By the name in an element's `data-hook`: what the element stands for. The binding never looks into it, and
 * leaves it in the page for as long as that stays the same.
 */
export type RealtimeHooks = Record<string, (element: HTMLElement) => string>;

/** A "lasting" change of the page is no step of the history; of its "own looks" the others never hear. */
export type ChangeKind = 'step' | 'lasting' | 'own looks';

/** What the editor needs of the layer that shares its note with others. */
export interface RealtimeLayer {
  /** From the moment when the page shows the shared note. */
  readonly doc?: Doc;
  readonly connector?: RealtimeConnector;
  readonly syncMetadata: SyncMetadata | null;
  readonly undoManager?: { undo(): boolean; redo(): boolean; can(direction: 'undo' | 'redo'): boolean };
  /** What is written here would reach nobody. */
  readonly isLocked: boolean;
  /** What follows from such a change is left to the page that made it: else each page would add its own. */
  readonly changedByOthers: boolean;
  onReadOnly?: (readOnly: boolean) => void;
  /** The field holds what the host has of the note. */
  init(): void;
  waitFor(state: 'connectorReady', run: (connector: RealtimeConnector) => void): void;
  setReadOnly(readOnly: boolean): void;
  /** Before an element takes another's place: to the others it is the same one. */
  switchAssociation(old: Element, fresh: Element): void;
  /** Before the host saves: its copy is to be the same as everybody else's. */
  settle(): void;
  change<Result>(kind: ChangeKind, run: () => Result): Result;
  /** Answers what selects the same text again, wherever others have moved it by then. */
  holdSelection(): (() => void) | undefined;
}
