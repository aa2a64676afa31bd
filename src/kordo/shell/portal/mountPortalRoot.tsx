import type { EditorView } from 'prosemirror-view';
import { createRoot, type Root } from 'react-dom/client';
import { viewContext } from '../../base/views/viewContext';
import { PortalRoot } from './PortalRoot';

let root: Root | undefined;

/** Gives all block views' components one tree, and with it the editing view. */
export function mountPortalRoot(view: EditorView): void {
  root ??= createRoot(document.body.appendChild(document.createElement('vq-portalhost')));
  root.render(
    <viewContext.Provider value={{ view }}>
      <PortalRoot />
    </viewContext.Provider>,
  );
}
