/*
 * Draws a failing component inside `ErrorBoundary`, then a working one, to see when the fallback
 * gives way.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { ErrorBoundary } from './ErrorBoundary';

function Panel({ text }: { text: string }) {
  if (!text) throw new Error('nothing to draw');
  return text;
}

it('draws at the next attempt what has failed', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const place = document.createElement('div');
  const root = createRoot(place);
  const draw = (text: string, attempt: number) => {
    flushSync(() =>
      root.render(
        <ErrorBoundary attempt={attempt} fallback="failed" onError={() => {}}>
          <Panel text={text} />
        </ErrorBoundary>,
      ),
    );
    return place.textContent;
  };
  // The second drawing has its text but keeps attempt 1, so the fallback stays. Changing the
  // attempt to 2 clears the error.
  expect([draw('', 1), draw('there', 1), draw('there', 2)]).toEqual(['failed', 'failed', 'there']);
  root.unmount();
});
