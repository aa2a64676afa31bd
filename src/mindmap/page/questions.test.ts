/*
 * Opens one note, which holds folded nodes, a picture, links and remarks, first in the map and
 * then in the outline, and asks it every question that the page and its editor know by name. The
 * tree is compared with a snapshot after each question, so a failure names the question that
 * changed it. Last, the answer to "content" is read back and must still hold the nodes the note
 * began with.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../common/ui/tokens.css';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { generateVqmlWithData, readTreeOfNote } from '../base/tree/treeStorage';
import { cores } from './cores';
import { MindMapPage } from './MindMapPage';
import { pageQueries } from './pageQueries';
import { standingHost } from './testing/standingHost';

const told = standingHost();

const picture = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';
const resource = { hash: 'h', url: picture, baseUrl: picture, width: 20, height: 20 };

/** All that a node can hold, shown and folded away. */
const node = (id: string, more: Partial<MindMapNode> = {}): MindMapNode => ({
  id,
  name: id,
  html: `<p><strong>${id}</strong></p>`,
  icons: ['star1'],
  remark: { htmlContent: `<p>${id}</p>` },
  relatedUrl: { type: 'link', url: `https://${id}.test/`, title: id },
  relatedImage: { hash: 'h', width: 20, height: 20 },
  ...more,
});

const tree = node('1', {
  children: [
    node('a', { children: [node('b')] }),
    node('c', { isFolded: true, _children: [node('d')] }),
    node('l', { direction: 'left' }),
  ],
}) as MindMapRoot;

test.each([false, true])('no question of the host changes the note, in the outline: %s', async isOutline => {
  document.body.innerHTML = '<div id="tree__container"></div>';
  const page = new MindMapPage(cores);
  // Emptied in place, as the listening host pushes into this same array.
  told.length = 0;
  const rte = { vqml: generateVqmlWithData(tree), resources: [resource], locale: 'en', platform: 'mac' };
  page.setup({ outlineModeEnabled: isOutline, rte } as never);
  await expect.poll(() => told).toContain('contentLoaded');
  if (isOutline) await userEvent.click(document.querySelector('[id="a"] .outline__node-content')!);
  else page.execCommand('navigateto', 'a');
  // Going through JSON gives a copy, so a question that changes the live tree can't change
  // `before` along with it.
  const now = () => JSON.parse(JSON.stringify(page.getTree()));
  const before = now();
  // The tree gives just a hash and a size; the address comes from the resource with hash "h".
  expect(before.children[0].relatedImage.url).toBe(picture);
  const questions = new Set([
    ...Object.keys(pageQueries),
    ...Object.keys(page.editorDelegator!.commands.queryValue),
  ]);
  for (const name of questions) {
    page.queryCommandValue(name);
    expect(now(), name).toEqual(before);
  }
  const { value } = JSON.parse(page.queryCommandValue('content')!);
  expect(readTreeOfNote(value).children).toMatchObject(tree.children!);
  page.cleanup();
});
