import type { EditorView } from 'prosemirror-view';
import { LazyRoot } from '../../base/views/LazyRoot';
import { viewContext } from '../../base/views/viewContext';
import { PortalRoot } from './PortalRoot';

let root: LazyRoot | undefined;

/** Gives all block views' components one tree, and with it the editing view. */
export function mountPortalRoot(view: EditorView): void {
  root ??= new LazyRoot(document.body.appendChild(document.createElement('vq-portalhost')));
  root.render(
    <viewContext.Provider value={{ view }}>
      <PortalRoot />
    </viewContext.Provider>,
  );
}
