import { useLayoutEffect } from 'react';
import { getEditorInstance } from '../editor/editorInstance';

/**
 * When the component goes, writing goes on where it was, unless the user has turned to something else. The next letter
 * may wait already: it comes before any timer.
 */
export function useReturnFocus(): void {
  useLayoutEffect(
    () => () =>
      queueMicrotask(() => {
        const { activeElement } = document;
        if (!activeElement || activeElement === document.body) getEditorInstance()?.view.focus();
      }),
    [],
  );
}
