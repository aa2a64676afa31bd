/*
 * Exercises callouts in a real browser page: keys at their edges, the hover menu, the active mark
 * on phones, and the phone and desktop menus. Each test opens a small note through open, acts by
 * keyboard, pointer, menu entry or dispatched transaction, and looks at the page or at the text
 * form that shape gives, where | is the caret. Config and platform are shared between tests, so
 * beforeEach sets them up again.
 */
import { baseKeymap } from 'prosemirror-commands';
import { keymap } from 'prosemirror-keymap';
import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { beforeEach, expect, it, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { editorConfig } from '../base/config/editorConfig';
import { platform } from '../base/config/platform';
import { followChange } from '../base/document/keptRanges';
import { editorStore } from '../base/store/editorStore';
import { block, openNote, p, shape } from '../base/testing/noteView';
import { standingNote } from '../base/testing/standingNote';
import { calloutFeature } from './calloutFeature';
import { openCalloutMobileMenu } from './calloutMobileMenu';

beforeEach(() => {
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  // Some tests switch to ios or android; the next one must start on web.
  platform.init('web');
  standingNote();
});

const color = 'colorFDF291';
const callout = (...lines: string[]) => block('callout', { bgColorId: color }, ...lines.map(line => p(line)));
const open = (...blocks: Node[]) => openNote([calloutFeature], blocks, [keymap(baseKeymap)]);

test.each<[string, string, Node[], string]>([
  [
    'leave by the first line',
    'Backspace',
    [callout('|a', 'b', 'c')],
    `p(|a) callout bgColorId=${color}(p(b) p(c))`,
  ],
  ['join from below', 'Backspace', [callout('a'), p('|b')], `callout bgColorId=${color}(p(a|b))`],
  [
    'pull the first line up',
    'Delete',
    [p('a|'), callout('b', 'c')],
    `p(a|b) callout bgColorId=${color}(p(c))`,
  ],
  ['end with an empty line', 'Enter', [callout('a', '|')], `callout bgColorId=${color}(p(a)) p(|)`],
  ['vanish when empty', 'Enter', [callout('|')], 'p(|)'],
])('%s', async (_, key, blocks, expected) => {
  const view = open(...blocks);
  await userEvent.keyboard(`{${key}}`);
  // check throws if the key has left a document that breaks the schema.
  view.state.doc.check();
  expect(shape(view, 'bgColorId')).toBe(expected);
});

it('changes its colour by the menu that comes with the pointer', async () => {
  // The first hover fetches these, which on a busy machine can outlast the wait for the button.
  await Promise.all([import('react-dom/client'), import('./CalloutHoverMenu')]);
  const view = open(p('a'), callout('b'));
  const box = view.dom.querySelector('.calloutBox')!;
  expect(box.classList).toContain(color);
  // The menu does not exist until the pointer comes.
  expect(view.dom.querySelector('.hoverMenu')).toBeNull();
  await userEvent.hover(box);
  const button = (name: string) => view.dom.querySelector<HTMLElement>(`button[aria-label="${name}"]`);
  // The label is localized, so either language will do.
  await expect.poll(() => button('颜色') ?? button('Color')).toBeTruthy();
  await userEvent.hover((button('颜色') ?? button('Color'))!);
  await expect.poll(() => button('#C5F4EE')).toBeTruthy();
  button('#C5F4EE')!.click();
  expect(shape(view, 'bgColorId')).toContain('colorC5F4EE');
  expect(view.dom.querySelector('.calloutBox')!.classList).toContain('colorC5F4EE');
});

it('marks the callout with the caret on phones only', () => {
  // On web no element carries the class, even with the caret in the callout.
  const active = () => open(p('a'), callout('b|')).dom.querySelector('.active');
  expect(active()).toBeNull();
  platform.init('ios');
  const view = open(p('a'), callout('b|'));
  view.dispatch(view.state.tr.insertText('c'));
  expect(view.dom.querySelector('vq-callout.active')).not.toBeNull();
});

it('is written on in once its sheet on a phone is closed', () => {
  platform.init('ios');
  const view = open(p('|a'), callout('b', 'c'), p('d'));
  // p(a) takes positions 0 to 3, so the callout starts at 3.
  openCalloutMobileMenu({ view, getPos: () => 3 }, false);
  editorStore.getState().mobileContainer.menus.rightButtonConfig!.handler();
  // The caret began in the first paragraph; x landing after c shows that opening and closing the
  // sheet moved it to the callout's end.
  view.dispatch(view.state.tr.insertText('x'));
  expect(shape(view)).toBe('p(a) callout(p(b) p(cx|)) p(d)');
});

type Menu = { label?: string; name?: string; action?(): void }[];

it.each<[string, string, (view: EditorView) => Menu, name: string]>([
  [
    'sheet on a phone',
    'android',
    view => {
      openCalloutMobileMenu({ view, getPos: () => 0 }, false);
      const { mapStateToProps } = editorStore.getState().mobileContainer.menus;
      return (mapStateToProps!(editorStore.getState()) as { menu: Menu }).menu;
    },
    'convert menu del',
  ],
  [
    'menu on a desktop',
    'web',
    view => {
      const press = new MouseEvent('contextmenu', { bubbles: true, cancelable: true });
      view.dom.querySelector('.calloutContent')!.dispatchEvent(press);
      return editorStore.getState().contextMenu.menus as Menu;
    },
    'del',
  ],
])('is the only one that its %s deletes, also when others have deleted it', (_, client, openMenu, name) => {
  platform.init(client);
  const view = open(callout('a'), callout('b'), p('c'));
  const menu = openMenu(view);
  // callout(p(a)) has size 5: one letter, two tokens of p and two of the callout. Once it is gone,
  // the second callout starts at 0 and its b ends at 3, where B goes in.
  const deletion = view.state.tr.delete(0, view.state.doc.child(0).nodeSize);
  // Its view goes on with the next one.
  deletion.insertText('B', 3);
  view.dispatch(deletion);
  // Tells the kept ranges of the deletion, so the menu's place knows that its own callout is gone.
  followChange(view, deletion);
  // An entry may carry a label or a name; the label counts first.
  menu.find(entry => name === (entry.label ?? entry.name))!.action!();
  // The second callout must survive; where the caret ends is left open.
  expect(shape(view).replace('|', '')).toBe('callout(p(bB)) p(c)');
});
