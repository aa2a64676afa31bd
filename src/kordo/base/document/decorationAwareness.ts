import type { Decoration } from 'prosemirror-view';

/** What a collaborator has selected. */
export const AwarenessInfoType = { TEXT: 0, NODE: 1, MENU: 2 } as const;

/** What a collaborator publishes of himself. */
export interface AwarenessRecord {
  user?: { id?: string; name?: string; color?: string; [field: string]: any };
  cursor?: unknown;
  localAwarenessInfo?: { type: number; detail?: any };
  [field: string]: any;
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
