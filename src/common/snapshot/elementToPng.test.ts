/*
 * Draws small pieces of markup into PNGs and compares the data URLs, which shows whether a
 * difference in the markup reaches the picture. The last test goes to toDataUrl directly, with a
 * faked answer to its request.
 */
import { expect, test, vi } from 'vitest';
import { toDataUrl } from './dataUrls';
import { elementToPng } from './elementToPng';

async function picture(markup: string): Promise<string> {
  const element = document.createElement('div');
  element.innerHTML = markup;
  document.body.append(element);
  try {
    return await elementToPng(element, { width: 200, height: 60, background: '#fff' });
  } finally {
    element.remove();
  }
}

const list = (attributes: string) => `<ol ${attributes}><li>x</li></ol>`;

test('a list has its own numbers, and only the look that it has on the page', async () => {
  expect(await picture(list('start="5"'))).not.toBe(await picture(list('')));
  // The list keeps its own tags in the drawing, while a div becomes a span. The pictures are equal
  // only if the browser's own look for lists is taken away.
  const bare = 'style="margin: 0; padding: 0; list-style: none"';
  expect(await picture(list(bare))).toBe(await picture('<div><div>x</div></div>'));
});

test('a slider is drawn as one', async () => {
  const slider = (colour: string) => `<input type="range" value="70" style="accent-color: ${colour}"/>`;
  expect(await picture(slider('red'))).not.toBe(await picture(slider('blue')));
});

test('a picture that shows is drawn, though its address leads to a login page by now', async () => {
  const shown = new Image(9, 9);
  shown.src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';
  // Once decoded, the image is complete and has a natural width, which toDataUrl asks for before
  // it draws the shown image instead.
  await shown.decode();
  const answer = new Response('<p>Sign in</p>', { headers: { 'Content-Type': 'text/html; charset=utf-8' } });
  const fetching = vi.spyOn(globalThis, 'fetch').mockResolvedValue(answer);
  expect(await toDataUrl('/picture', shown)).toMatch(/^data:image/);
  fetching.mockRestore();
});
