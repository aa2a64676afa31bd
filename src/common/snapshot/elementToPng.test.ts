import { expect, test } from 'vitest';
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
  const bare = 'style="margin: 0; padding: 0; list-style: none"';
  expect(await picture(list(bare))).toBe(await picture('<div><div>x</div></div>'));
});
