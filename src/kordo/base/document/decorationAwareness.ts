import type { Rect } from 'prosemirror-tables';
import type { Decoration } from 'prosemirror-view';

/** What a collaborator has selected. */
export const AwarenessInfoType = { TEXT: 0, NODE: 1, MENU: 2 } as const;

/** What is selected inside a block. */
export interface AwarenessDetail {
  /** In a table. */
  rect?: Rect;
  /** In a code block. */
  cmSelectionAnchor?: number;
  cmSelectionHead?: number;
}

/** What a collaborator publishes of himself. */
export interface AwarenessRecord {
  user?: { id?: string; name?: string; color?: string; userDeviceID?: string; [field: string]: unknown };
  cursor?: unknown;
  localAwarenessInfo?: { type: number; detail?: AwarenessDetail | null };
  [field: string]: unknown;
}

/** The collaborators that the decorations of a node view stand for. */
export function collectDecorationAwareness(
  decorations: readonly Decoration[] = [],
  predicate: (awareness: AwarenessRecord) => unknown,
): AwarenessRecord[] {
  return decorations
    .map(({ spec }) => spec?.awareness)
    .filter(awareness => awareness && predicate(awareness));
}
