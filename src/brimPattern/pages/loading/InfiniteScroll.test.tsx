/*
 * Renders a list 300 pixels tall in a window of 100 and then 800 pixels, and counts how often more
 * is asked for.
 */
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { InfiniteScroll } from './InfiniteScroll';

test('a window that grows beyond the list asks for more', async () => {
  await page.viewport(400, 100);
  const callback = vi.fn();
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(
    <InfiniteScroll callback={callback}>
      <p style={{ height: 300 }}>The end is out of sight</p>
    </InfiniteScroll>,
  );
  await expect.poll(() => document.body.textContent).toContain('out of sight');
  expect(callback).not.toHaveBeenCalled();
  await page.viewport(400, 800);
  // The mock never reports that it is done, so the component goes on counting as loading and can't
  // ask a second time.
  await expect.poll(() => callback.mock.calls.length).toBe(1);
  root.unmount();
});
