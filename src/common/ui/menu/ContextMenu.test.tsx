/*
 * Opens menus in a real browser and drives them with keys, clicks, focus changes and window sizes.
 * `open` mounts a Program, whose state plays the host that MenuContainer needs, and leaves the
 * unmounting in `cleanUp` for the hook after each test. The cases wait until an entry has the
 * focus before they act, because focus comes from an effect and the listeners on the body are
 * attached by then. The last cases draw nothing and call `shownEntries` and `placeMenu` directly.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../tokens.css';
import { MenuContainer } from './MenuContainer';
import { type MenuEntry, type MenuRecord, shownEntries } from './menuTypes';
import { placeMenu } from './placeMenu';

/**
 * The last cases open nothing, so an earlier function can run again after them; unmounting an
 * unmounted root and removing a detached element do nothing.
 */
let cleanUp = () => {};
afterEach(() => cleanUp());
beforeEach(async () => {
  await page.viewport(800, 600);
  // The phone test leaves the window at 500 by 500, and the page may learn of the new size only
  // after the call above has returned.
  await expect.poll(() => [innerWidth, innerHeight]).toEqual([800, 600]);
  // The window tells of its new size with the next frame, and that closes a menu.
  await new Promise(requestAnimationFrame);
  // The menus open under a pointer that rests. That chooses nothing, and opens no submenu.
  const place = document.body.appendChild(document.createElement('div'));
  place.style.cssText = 'position: fixed; left: 60px; top: 70px; width: 9px; height: 9px';
  await userEvent.hover(place);
  place.remove();
});

/**
 * It runs on through all tests, so submenus get m1, m2 and so on, and never clash with the first
 * menu's `m`.
 */
let count = 0;

/** A program that keeps its menus in a component's state. */
function Program({ first }: { first: MenuRecord }) {
  // Only the first render reads `first`. Dismissing keeps the record with `enabled` false, and
  // cleaning up takes it out, which gives the menu time to fade.
  const [menus, setMenus] = useState<Record<string, MenuRecord>>({ [first.id]: first });
  return (
    <MenuContainer
      menus={menus}
      translate={label => `«${label}»`}
      create={menu => {
        // The id is made outside the state updater, because `create` has to return it at once
        // while React may run the updater later.
        const id = `m${++count}`;
        setMenus(before => ({ ...before, [id]: { ...menu, id, enabled: true } }));
        return id;
      }}
      dismiss={id => setMenus(before => ({ ...before, [id]: { ...before[id], enabled: false } }))}
      cleanup={id => setMenus(({ [id]: _, ...rest }) => rest)}
    />
  );
}

/**
 * `record` is spread last, so a case can replace any default field.
 */
function open(items: MenuEntry[], record: Partial<MenuRecord> = {}) {
  const onClose = vi.fn();
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  root.render(
    <Program first={{ id: 'm', enabled: true, xPosition: 20, yPosition: 20, items, onClose, ...record }} />,
  );
  cleanUp = () => {
    root.unmount();
    element.remove();
  };
  return { onClose };
}

/**
 * A dismissed menu is aria-hidden while it fades, and a query by role passes over it: this counts
 * the menus that are enabled.
 */
const menus = () => page.getByRole('menu').elements();
/**
 * Program's `translate` puts guillemets around a label, so finding them proves that the text went
 * through it.
 */
const focusedText = () => document.activeElement?.textContent;

it('is driven by the keyboard, submenus included, and gives the focus back', async () => {
  const input = document.body.appendChild(document.createElement('input'));
  input.focus();
  const chosen = vi.fn();
  const { onClose } = open([
    { type: 'item', label: 'hidden', enabled: false },
    { type: 'item', label: 'first', value: true },
    { type: 'divider' },
    { type: 'submenu', label: 'more', items: [{ type: 'item', label: 'inner', action: chosen }] },
  ]);
  await vi.waitFor(() => expect(focusedText()).toBe('«first»'));
  // The focus started at index 1, since entry 0 is hidden. From there the divider at 2 is skipped
  // and index 3 takes it.
  await userEvent.keyboard('{ArrowDown}');
  expect(focusedText()).toBe('«more»');
  await userEvent.keyboard('{ArrowRight}');
  await vi.waitFor(() => expect(focusedText()).toBe('«inner»'));
  // Both menus hear the key on the body, but the parent ignores it while its submenu is open, so
  // one level closes.
  await userEvent.keyboard('{Escape}');
  await vi.waitFor(() => expect(menus()).toHaveLength(1));
  expect(focusedText()).toBe('«more»');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(focusedText()).toBe('«inner»'));
  await userEvent.keyboard(' ');
  expect(chosen).toHaveBeenCalledTimes(1);
  await vi.waitFor(() => expect(menus()).toHaveLength(0));
  // Choosing in a submenu dismisses the parent through the host, not through the parent's own
  // `close`, so this callback hears nothing.
  expect(onClose).toHaveBeenCalledTimes(0);
  expect(document.activeElement).toBe(input);
  input.remove();
});

it('leaves shortcuts to what had the focus', async () => {
  const input = document.body.appendChild(document.createElement('input'));
  input.value = 'abc';
  input.select();
  const heard = vi.fn();
  input.addEventListener('keydown', event => heard(event.key, event.ctrlKey));
  open([{ type: 'item', label: 'one' }]);
  await vi.waitFor(() => expect(focusedText()).toBe('«one»'));
  await userEvent.keyboard('{Control>}x{/Control}');
  // Control alone also reaches the menu, which holds it back; only the full shortcut is sent on as
  // a copy.
  expect(heard.mock.calls).toEqual([['x', true]]);
  // The selected text was cut by the browser itself: the focus had moved to the input before the
  // key's default action ran.
  expect(input.value).toBe('');
  await vi.waitFor(() => expect(menus()).toHaveLength(0));
  expect(document.activeElement).toBe(input);
  input.remove();
});

it('goes when the app opens a form beside it, which has the keys from then on', async () => {
  const [text, form] = [0, 1].map(() => document.body.appendChild(document.createElement('input')));
  text.focus();
  open([{ type: 'item', label: 'one' }], { yieldsToWriting: true });
  await vi.waitFor(() => expect(focusedText()).toBe('«one»'));
  form.focus();
  await userEvent.keyboard('abc');
  // `text` had the focus when the menu opened, so a menu that still yielded to writing would have
  // sent the letters there.
  expect([text.value, form.value]).toEqual(['', 'abc']);
  await vi.waitFor(() => expect(menus()).toHaveLength(0));
  for (const input of [text, form]) input.remove();
});

it('closes on a press elsewhere, and runs an item that is clicked', async () => {
  const action = vi.fn();
  const first = open([{ type: 'item', label: 'one', action }]);
  await page.getByRole('menuitem').click();
  expect(action).toHaveBeenCalledTimes(1);
  expect(first.onClose).toHaveBeenCalledWith(true);
  cleanUp();
  const second = open([{ type: 'item', label: 'one', action }]);
  await vi.waitFor(() => expect(focusedText()).toBe('«one»'));
  document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  expect(second.onClose).toHaveBeenCalledTimes(1);
  expect(action).toHaveBeenCalledTimes(1);
});

it('stays when a phone’s keyboard goes, and closes when the phone is turned', async () => {
  const resize = async (width: number, height: number) => {
    // The listener is added before the size changes; otherwise the event could pass unheard and
    // the promise would never end.
    const told = new Promise(done => window.addEventListener('resize', done, { once: true }));
    await page.viewport(width, height);
    await told;
  };
  await resize(800, 300);
  const { onClose } = open([{ type: 'item', label: 'one' }]);
  await vi.waitFor(() => expect(focusedText()).toBe('«one»'));
  // The width is still 800 and the height grew from 300 to 500, so the menu stays. The next step
  // changes the width and closes it.
  await resize(800, 500);
  expect(onClose).not.toHaveBeenCalled();
  await resize(500, 500);
  expect(onClose).toHaveBeenCalledTimes(1);
});

it('chooses a colour by row and column', async () => {
  const action = vi.fn();
  open([{ type: 'colorpicker', label: 'colour', value: '#FFFFFF', action }], {
    darkmodeEnabled: true,
  });
  // The fieldset holds the page's focus for all its swatches; the keys only move an index inside
  // it.
  await vi.waitFor(() => expect(document.activeElement?.tagName).toBe('FIELDSET'));
  await userEvent.keyboard('{ArrowDown}{ArrowRight}{Enter}');
  expect(action).toHaveBeenCalledWith('#967334');
});

it('draws no divider at the top or after another', () => {
  const types = ['divider', 'item', 'divider', 'item', 'divider', 'submenu'];
  // Divider 0 is at the top, item 3 is hidden, and divider 4 then follows divider 2 directly,
  // which leaves 1, 2 and 5.
  const items = types.map((type, i) => ({ type, enabled: i !== 3 }));
  expect(shownEntries(items).map(({ index }) => index)).toEqual([1, 2, 5]);
});

it.each([
  ['at its point', { x: 10, y: 10 }, 100, { left: 10, top: 10 }],
  ['to the left near the right edge', { x: 390, y: 10 }, 100, { left: 290, top: 10 }],
  ['above the bottom', { x: 10, y: 290 }, 100, { left: 10, top: 196 }],
  ['as high as the window', { x: 10, y: 50 }, 900, { left: 10, top: 4, height: 292 }],
])('opens %s', (_, point, height, place) => {
  // At the right edge 390 + 100 + 4 exceeds 400, so left is 390 - 100 = 290. At the bottom, top is
  // 300 - 4 - 100 = 196. The tall menu is cut to 300 - 8 = 292. `toEqual` ignores the undefined
  // height of the others.
  expect(placeMenu(point, { width: 100, height }, { width: 400, height: 300 })).toEqual(place);
});
