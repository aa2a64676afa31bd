import type { ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import type { NoteLife } from '../../../common/note/NoteLife';
import { NoteLives } from '../../../common/note/NoteLives';

const lives = new NoteLives();

/** Questions, streams and dialogs of the AI belong to the view in which they began. */
export const aiWork = (): NoteLife => lives.current;

/** The view leaves the page: its dialog closes, and no answer comes any more. */
export function endAIWork(): void {
  lives.begin();
}

let shown: { element: Element; root: Root } | undefined;

/** Where the one dialog of the page stands. */
export const modalRoot = {
  render(dialog: ReactNode): void {
    if (!shown?.element.isConnected) {
      modalRoot.unmount();
      const element = document.getElementById('modalRoot') ?? document.createElement('div');
      element.id = 'modalRoot';
      document.body.append(element);
      shown = { element, root: createRoot(element) };
    }
    shown.root.render(dialog);
  },
  unmount(): void {
    shown?.root.unmount();
    shown = undefined;
  },
};

export type ModalRoot = typeof modalRoot;

lives.onEveryEnd(modalRoot.unmount);
