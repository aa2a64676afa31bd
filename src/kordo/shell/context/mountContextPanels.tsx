import { createRoot, type Root } from 'react-dom/client';
import { ComponentErrorBoundary } from '../portal/ComponentErrorBoundary';
import { ContextInfoPanel } from './ContextInfoPanel';
import { ContextRecommendPanel } from './ContextRecommendPanel';

let root: Root | undefined;

/** Draws the related content below the note. */
export function mountContextPanels(element: HTMLElement): void {
  root ??= createRoot(element);
  root.render(
    <>
      <ComponentErrorBoundary name="context">
        <ContextRecommendPanel />
      </ComponentErrorBoundary>
      <ComponentErrorBoundary name="contextInfo">
        <ContextInfoPanel />
      </ComponentErrorBoundary>
    </>,
  );
}
