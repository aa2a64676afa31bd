import { useCallback, useEffectEvent, useLayoutEffect, useSyncExternalStore } from 'react';
import type { NoteLives } from './NoteLives';
import type { OpenEdit } from './OpenEdits';

/** Whether the open note shows what a person writes with. */
export function useCanWrite(lives: NoteLives): boolean {
  // Another function would be another subscription, at each drawing.
  const subscribe = useCallback((hear: () => void) => lives.onAccess(hear), [lives]);
  return useSyncExternalStore(subscribe, () => lives.current.access.showsFields);
}

/** What is written in this component belongs to the open note, as long as it is on the page. */
export function useOpenEdit(lives: NoteLives | undefined, edit: OpenEdit): void {
  const write = useEffectEvent(() => edit.write?.());
  const close = useEffectEvent(() => edit.close());
  // Before anybody can type in it.
  useLayoutEffect(() => lives?.current.edits.open({ write: () => write(), close: () => close() }), [lives]);
}
