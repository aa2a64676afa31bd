import { useEffect } from 'react';
import { getEditorInstance } from '../editor/editorInstance';

/** When the component goes, writing goes on where it was, unless the user has turned to something else. */
export function useReturnFocus(): void {
  useEffect(
    () => () => {
      setTimeout(() => {
        const { activeElement } = document;
        if (!activeElement || activeElement === document.body) getEditorInstance()?.view.focus();
      });
    },
    [],
  );
}
