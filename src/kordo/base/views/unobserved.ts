import type { EditorView } from 'prosemirror-view';

/** Changes the page without the framework's observer, which takes changes for typing. */
export function unobserved(view: EditorView, change: () => void): void {
  const { domObserver } = view as unknown as { domObserver: { stop(): void; start(): void } };
  domObserver.stop();
  change();
  domObserver.start();
}
