/*
 * Renders both related-content panels into one element, in a column that follows the note's side
 * paddings and zoom. Each panel has its own error boundary, so a failure in one leaves the other
 * standing.
 */
import type { ReactNode } from 'react';
import { useStoreValue } from '../../base/store/useStoreValue';
import { LazyRoot } from '../../base/views/LazyRoot';
import { sidePaddings } from '../editor/notePadding';
import { ComponentErrorBoundary } from '../portal/ComponentErrorBoundary';
import { ContextInfoPanel } from './ContextInfoPanel';
import { ContextRecommendPanel } from './ContextRecommendPanel';

let root: LazyRoot | undefined;

function NoteColumn({ children }: { children: ReactNode }) {
  const zoom = useStoreValue(state => state.noteInformation.zoomValue);
  const paddings = sidePaddings(useStoreValue(state => state.editorInfo));
  return <div style={{ ...paddings, zoom }}>{children}</div>;
}

/** Draws the related content below the note. */
export function mountContextPanels(element: HTMLElement): void {
  // Created once and kept for the page's life: later calls draw into the first element, whatever
  // they pass.
  root ??= new LazyRoot(element);
  root.render(
    <NoteColumn>
      <ComponentErrorBoundary name="context">
        <ContextRecommendPanel />
      </ComponentErrorBoundary>
      <ComponentErrorBoundary name="contextInfo">
        <ContextInfoPanel />
      </ComponentErrorBoundary>
    </NoteColumn>,
  );
}
