/*
 * Renders the React component layer into its element and hands the current editor view, or null,
 * down through context.
 */
import { createRoot, type Root } from 'react-dom/client';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { viewContext } from '../../base/views/viewContext';
import { ComponentErrorBoundary } from '../portal/ComponentErrorBoundary';
import { ComponentsRoot } from './ComponentsRoot';

let root: Root | undefined;

/** Draws the component layer, where the page has a place for it. */
export function mountComponents(): void {
  const element = document.getElementById('vq-components');
  if (!element) return;
  // The root is made once and kept; a later call renders into it again, which passes on the view
  // of that moment.
  root ??= createRoot(element);
  root.render(
    <ComponentErrorBoundary name="components">
      <viewContext.Provider value={{ view: getEditorInstance()?.view ?? null }}>
        <ComponentsRoot />
      </viewContext.Provider>
    </ComponentErrorBoundary>,
  );
}
