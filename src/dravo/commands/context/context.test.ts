/*
 * Browser tests for the two panels below the note. They run the commands on fresh instances with a
 * stubbed page object, then read the panels from the document and the recorded calls of
 * notifyAsync. Since the panels belong to their modules and outlive each editor, the clean-up
 * between tests has to deal with what stays behind in the page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Editor } from '../../base/editor/Editor';
import { startEditor } from '../../shell/testing/startEditor';
import { Context } from './Context';
import { Info } from './Info';

const notifyAsync = vi.fn();
let editor: Editor;
beforeEach(async () => {
  vi.stubGlobal('VQ', { notifyAsync });
  editor = await startEditor('<vq-note><div>a</div></vq-note>');
  // A short field leaves room for the panel in the window; the notice of visibility depends on a
  // card being on screen.
  editor.field.style.minHeight = '0';
});
afterEach(() => {
  editor.cleanup();
  // Only the content is removed: without the element itself, the module would go on filling a
  // panel that is no longer in the document.
  document.querySelector<HTMLElement>('#vq-context')?.replaceChildren();
  vi.clearAllMocks();
  vi.unstubAllGlobals();
});

const panel = () => document.getElementById('vq-context')!;
const one = (name: string) => document.querySelector<HTMLElement>(`.${name}`)!;
/**
 * Gives the data of the calls with that name, in the order in which they were sent.
 */
const sent = (name: string) =>
  notifyAsync.mock.calls.filter(([sentName]) => sentName === name).map(([, info]) => info);

/**
 * The first title mixes a character reference with a tag, to show that one is decoded and the
 * other stays text. The second card's text is there to be left out.
 */
const value = {
  visible: true,
  expanded: true,
  hideIndicatorLabelWhenExpanded: 'Hide',
  hideIndicatorLabelWhenCollapsed: 'Show',
  items: [
    { link: 'note:1', kind: 'note', title: 'Tom &amp; <b>Ann</b>', text: 'text', date: '1 May' },
    {
      link: 'news:1',
      kind: 'news',
      title: 'News',
      text: 'hidden',
      date: '2 May',
      author: 'Bo',
      canShare: true,
      sourceId: 'dowjones.wsj',
    },
  ],
};

test('cards show what the host hands in as text, and tell of taps', () => {
  expect(new Context(editor.life).execCommand('context', {})).toBe(false);
  new Context(editor.life).execCommand('context', value);
  const [note, news] = panel().querySelectorAll<HTMLElement>('.vq-context-item');
  expect(note.querySelector('.vq-context-item-title')?.textContent).toBe('Tom & <b>Ann</b>');
  expect(note.querySelector('.vq-context-source')).toBeNull();
  // A news card shows date and author with a separator, and not its text.
  expect(news.querySelector('.vq-context-item-body')?.textContent).toBe('2 May|Bo');
  expect(news.querySelector('.vq-context-source-img')?.classList).toContain('wsj');
  expect(sent('contextVisible')).toEqual([{ module: 'context' }]);
  note.click();
  news.querySelector<HTMLElement>('.vq-context-share-text')!.click();
  // Exactly two calls: the share text lies inside the card, yet a tap on it must not open the
  // card's own link as well.
  expect(sent('openLink')).toEqual([
    { href: 'note:1', module: 'context', kind: 'note', sharing: false },
    { href: 'news:1', module: 'context', kind: 'news', sharing: true },
  ]);
  one('vq-context-hide-label').click();
  expect(sent('contextExpanded')).toEqual([{ module: 'context', expanded: false }]);
  expect(one('vq-context-card-holder').getClientRects()).toHaveLength(0);
  new Context(editor.life).execCommand('context', { visible: false });
  expect(panel().getClientRects()).toHaveLength(0);
  // Hiding without items leaves both cards in the panel.
  expect(panel().querySelectorAll('.vq-context-item')).toHaveLength(2);
});

test('the info panel has three sections or none', () => {
  const section = { type: 'note', title: 'T', text: '<i>x</i>' };
  expect(new Info().execCommand('context-info', {})).toBe(false);
  // Two sections are dropped, but the command still counts as done.
  expect(new Info().execCommand('context-info', { headline: 'H', infoSections: [section, section] })).toBe(
    true,
  );
  expect(document.querySelectorAll('.vq-context-info-section')).toHaveLength(0);
  new Info().execCommand('context-info', {
    infoSections: [section, section, section],
    hideOnButtonClick: true,
  });
  // The tags must show as characters, which proves that the text is not parsed as HTML.
  expect(one('vq-context-info-section-text').textContent).toBe('<i>x</i>');
  one('vq-context-info-button').click();
  expect(sent('openLink')[0]).toMatchObject({ module: 'context-info', kind: 'info', sharing: true });
  // The button first tells the page and then, as hideOnButtonClick is set, takes the panel out of
  // the layout.
  expect(one('vq-context-info').getClientRects()).toHaveLength(0);
});
