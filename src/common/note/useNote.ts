import { useEffectEvent, useLayoutEffect, useSyncExternalStore } from 'react';
import type { NoteLives } from './NoteLives';
import type { OpenEdit } from './OpenEdits';

/** Whether a person may write in the open note. */
export const useCanWrite = (lives: NoteLives): boolean =>
  useSyncExternalStore(
    hear => lives.onAccess(hear),
    () => lives.current.access.canWrite,
  );

/** What is written in this component belongs to the open note, as long as it is on the page. */
export function useOpenEdit(lives: NoteLives | undefined, edit: OpenEdit): void {
  const write = useEffectEvent(() => edit.write?.());
  const close = useEffectEvent(() => edit.close());
  // Before anybody can type in it.
  useLayoutEffect(() => lives?.current.edits.open({ write: () => write(), close: () => close() }), [lives]);
}
