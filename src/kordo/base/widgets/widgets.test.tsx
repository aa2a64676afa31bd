/*
 * Browser tests for the hover menu, the toolbar's menu item and the toasts, which run against the
 * real editor store. Each test draws through one helper, which also leaves behind the function
 * that takes the drawing away again. After each test that function runs, the store is reset and
 * real timers return, so no popover, toast or fake clock reaches the next one. Fake timers stand
 * in wherever a delay decides the outcome.
 */
import { Schema } from 'prosemirror-model';
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import ToastContainer from '../../shell/panels/ToastContainer';
import { MenuItem } from '../../shell/toolbar/MenuItem';
import { createToast, resetContext } from '../store/actions';
import { dispatchToStore, editorStore } from '../store/editorStore';
import { HoverMenu } from './chrome/HoverMenu';

/**
 * Does nothing until a test has drawn something, so that the cleanup can call it in any case.
 */
let unmount = () => {};
afterEach(() => {
  unmount();
  dispatchToStore(resetContext());
  vi.useRealTimers();
});

/**
 * The returned render draws into the same root, so a component keeps its state when only its
 * properties change.
 */
function show(content: ReactNode) {
  const element = document.body.appendChild(document.createElement('div'));
  const root = createRoot(element);
  root.render(content);
  unmount = () => {
    root.unmount();
    element.remove();
  };
  return { element, render: (next: ReactNode) => root.render(next) };
}

describe('HoverMenu', () => {
  const action = vi.fn();
  const menus = [
    { id: 'copy', tip: 'Copy', action },
    { type: 'divider' as const },
    { id: 'del', tip: 'Delete', action, disabled: true },
  ];
  // The menus share one mock across the tests, so its calls are counted from zero each time.
  beforeEach(() => action.mockClear());
  const popovers = () => Object.values(editorStore.getState().popoverMenu.popoverMenus);

  it('runs an item by mouse and by keyboard, and never a disabled one', async () => {
    show(<HoverMenu menus={menus} />);
    await page.getByRole('button', { name: 'Copy' }).click();
    await vi.waitFor(() => expect(action).toHaveBeenCalledTimes(1));
    // Focus is set directly, as another click would run the action by itself.
    (page.getByRole('button', { name: 'Copy' }).element() as HTMLElement).focus();
    await userEvent.keyboard('{Enter}');
    await vi.waitFor(() => expect(action).toHaveBeenCalledTimes(2));
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    // Without force, the click would wait for the button to become enabled.
    await page.getByRole('button', { name: 'Delete' }).click({ force: true });
    // An action that was merely put off would run here and raise the count to three.
    vi.runOnlyPendingTimers();
    expect(action).toHaveBeenCalledTimes(2);
  });

  it('moves into a popover menu where there is no room, while its block is selected', async () => {
    const el = document.body.appendChild(document.createElement('p'));
    el.textContent = 'block';
    el.style.margin = '100px';
    // A parent 50 wide can't hold a menu that needs at least 200, which sends the items to the
    // popover.
    const menu = (selected: boolean) => (
      <HoverMenu menus={menus} el={el} selected={selected} parentWidth={50} minWidth={200} />
    );
    const { element, render } = show(menu(true));
    await vi.waitFor(() => expect(popovers()).toHaveLength(1));
    expect(element.childElementCount).toBe(0);
    expect(popovers()[0].items?.map(({ label, enabled }) => [label, enabled])).toEqual([
      ['Copy', true],
      ['Delete', false],
    ]);
    render(menu(false));
    await vi.waitFor(() => expect(popovers()).toHaveLength(0));
    render(menu(true));
    await vi.waitFor(() => expect(popovers()).toHaveLength(1));
    // The menu is still selected here, so it is the scrolling alone that closes the popover.
    document.dispatchEvent(new Event('tablescroll'));
    await vi.waitFor(() => expect(popovers()).toHaveLength(0));
    el.remove();
  });

  it('has no bar inside a table', async () => {
    const schema = new Schema({
      nodes: { doc: { content: 'table' }, table: { content: 'text*' }, text: {} },
    });
    // Position 0 is before the table and 1 is inside it, at the start of its text.
    const doc = schema.node('doc', null, [schema.node('table', null, [schema.text('x')])]);
    const { element } = show(
      <>
        <HoverMenu menus={menus} pos={doc.resolve(1)} />
        drawn
      </>,
    );
    // Before the first drawing the element is empty anyway, so the check for no bar has to wait
    // for the text. That text is no element and doesn't count as a child below.
    await expect.poll(() => element.textContent).toContain('drawn');
    expect(element.childElementCount).toBe(0);
  });
});

describe('MenuItem', () => {
  it('shows its tooltip once the pointer rests, and not while it is the active one', async () => {
    const { render } = show(<MenuItem label="Copy link">icon</MenuItem>);
    const tip = page.getByRole('tooltip');
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    await userEvent.hover(page.getByText('icon'));
    // The tooltip's timer is held by the fake clock, so it can't have appeared yet.
    expect(tip.elements()).toHaveLength(0);
    vi.runOnlyPendingTimers();
    vi.useRealTimers();
    await expect.element(tip).toBeVisible();
    render(
      <MenuItem label="Copy link" selected>
        icon
      </MenuItem>,
    );
    await expect.element(tip).not.toBeInTheDocument();
  });
});

describe('ToastContainer', () => {
  const toasts = () => Object.keys(editorStore.getState().toast.toasts);

  it('gives a toast more time while the pointer rests on it', async () => {
    show(<ToastContainer />);
    // With performance faked too, its clock moves along with the timers when time is advanced.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
    dispatchToStore(createToast({ messageText: 'plain', timeout: 1, actionText: 'Undo' }));
    // It is still coming in.
    await userEvent.hover(page.getByText('plain'), { force: true });
    // Five seconds is far beyond the toast's time, yet it stays under the pointer.
    vi.advanceTimersByTime(5000);
    expect(toasts()).toHaveLength(1);
    await userEvent.unhover(page.getByText('plain'));
    // No fake time had passed before the pointer came, so a timeout of 1 still has its whole
    // second left: the toast is there after 900 ms and gone after 1000.
    vi.advanceTimersByTime(900);
    expect(toasts()).toHaveLength(1);
    vi.advanceTimersByTime(100);
    expect(toasts()).toHaveLength(0);
  });

  it('runs the action of a plain toast, and shows none on an error', async () => {
    show(<ToastContainer />);
    const actionCallback = vi.fn();
    dispatchToStore(createToast({ messageText: 'plain', actionText: 'Undo', actionCallback }));
    await page.getByText('Undo').click();
    expect(actionCallback).toHaveBeenCalledTimes(1);
    // Running the action also takes the toast away.
    expect(toasts()).toHaveLength(0);
    dispatchToStore(createToast({ type: 'error', messageText: 'broken', actionText: 'Again' }));
    await page.getByText('broken').click();
    // A click on the text of an error leaves it standing; the close button removes it below.
    expect(toasts()).toHaveLength(1);
    await expect.element(page.getByText('Again')).not.toBeInTheDocument();
    await page.getByRole('button', { name: '关闭' }).click();
    expect(toasts()).toHaveLength(0);
  });
});
