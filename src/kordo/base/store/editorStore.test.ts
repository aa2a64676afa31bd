/*
 * Drives the page's real store through dispatchToStore and checks the state that comes out, by
 * value or, where an action must change nothing, by identity. The store is shared by all the tests
 * here, so a reset after each one closes what belongs to a note. What that reset leaves alone,
 * such as the zoom, the line height or a toast, carries over to the next test, which therefore has
 * to set its own starting values or tidy up at its end.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { getLogger } from '../../../common/log/loggers';
import * as actions from './actions';
import { dispatchToStore, editorStore } from './editorStore';
import { storeSelectors } from './storeSelectors';

/**
 * Asks the store anew at each call, since a state object taken earlier doesn't show later changes.
 */
const state = () => editorStore.getState();

// Storage is emptied before the reset, because the reset picks up a stored font colour and would
// carry it into the next test.
afterEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
  dispatchToStore(actions.resetContext());
});

test('the state stays the same through actions that no slice handles', () => {
  const before = state();
  // 'constructor' stands for the names that every plain object inherits: a handler looked up
  // without care for that would find a function there and run it.
  for (const type of ['RESET_STORE', 'SET_COLOR', 'SET_DROP_RANGE', 'SHOW_BIDINAVBAR', 'constructor'])
    dispatchToStore({ type } as never);
  expect(state()).toBe(before);
});

test('who follows a slice hears nothing of an action that leaves its values as they are', () => {
  const write = () => {
    dispatchToStore(actions.setEditorInfo({ width: 700, paddingLeft: 3 }));
    dispatchToStore(actions.updateTopMenu({ focused: true, isInList: true }));
    dispatchToStore(actions.updateEditable(true));
  };
  write();
  // The first round may change values; only the second, which writes the same ones again, has to
  // give back the very same object.
  const before = state();
  write();
  expect(state()).toBe(before);
});

test('a failing reducer changes nothing, calls no listener and is logged', async () => {
  const logged = vi.spyOn(getLogger(), 'error').mockImplementation(() => {});
  const listener = vi.fn();
  const unsubscribe = editorStore.subscribe(listener);
  const before = state();
  // The action comes without its payload, which makes a reducer throw.
  const result = dispatchToStore({ type: actions.UPDATE_MENU } as never);
  expect(state()).toBe(before);
  expect(listener).not.toHaveBeenCalled();
  expect(logged).toHaveBeenCalledWith(expect.any(Error));
  // The failure doesn't reach the caller as an exception: the result resolves to undefined,
  // whereas a dispatch that succeeds gives back its action, as the next check shows.
  expect(await result).toBeUndefined();
  unsubscribe();

  expect(await dispatchToStore(actions.setNavbarState(true))).toEqual(actions.setNavbarState(true));
  // An error thrown by a dispatched function is the caller's own and passes straight through,
  // unlike one thrown in a reducer.
  expect(() =>
    dispatchToStore(() => {
      throw new Error('mine');
    }),
  ).toThrow('mine');
});

test('a new context closes what belongs to the note and keeps the rest', () => {
  dispatchToStore(actions.createMenu({ items: [], xPosition: 0, yPosition: 0 }));
  dispatchToStore(actions.showLinkInfoPopover({ text: 'a' }));
  dispatchToStore(actions.unfoldCommentNavBar());
  dispatchToStore(actions.setNoteTitle('Kept'));
  // Dispatching this gives back the new toast's id, which is its key in the state checked below.
  const toast = dispatchToStore(actions.createToast({ messageText: 'Kept' }));
  dispatchToStore(actions.showAIPopover());
  // Written before the reset, since the top menu reads the stored colour when it returns to its
  // initial state.
  localStorage.setItem('BrimLeaf_LastUseForeColor', '#00C3FF');
  dispatchToStore(actions.resetContext());
  expect(state()).toMatchObject({
    menu: { menus: {} },
    linkPopover: { displayMode: 'hidden', text: '' },
    commentNavBar: { folded: true },
    topMenu: { fontColor: '#00C3FF', highlightColor: '#FFF199' },
    noteInformation: { title: 'Kept' },
    toast: { toasts: { [toast]: { messageText: 'Kept' } } },
    aiPopover: { show: true },
  });
  // The toast and the AI popover outlive a reset, so the one after this test wouldn't remove them.
  dispatchToStore(actions.cleanupToast());
  dispatchToStore(actions.hideAIPopover());
});

// Each row holds the start, the zoom after one step up and the zoom after one step down. 1.05 lies
// between two rungs and counts as 1.1, hence 1.25 and 1; 4 lies past the ladder and comes back to
// 2 both ways.
test.each([
  [1, 1.1, 0.9],
  [0.75, 0.9, 0.75],
  [2, 2, 1.75],
  [1.05, 1.25, 1],
  [4, 2, 2],
])('the zoom steps from %d up to %d and down to %d', (from, up, down) => {
  const zoom = () => state().noteInformation.zoomValue;
  dispatchToStore(actions.updateZoomValue(from));
  dispatchToStore(actions.zoomIn());
  expect(zoom()).toBe(up);
  // The start is set again, so that the step down doesn't begin where the step up ended.
  dispatchToStore(actions.updateZoomValue(from));
  dispatchToStore(actions.zoomOut());
  expect(zoom()).toBe(down);
});

test('the line height has presets and stays when a note brings none', () => {
  const lineHeight = () => state().noteInformation.lineHeight;
  dispatchToStore(actions.setNoteInformation({ lineHeight: 'loose' }));
  expect(lineHeight()).toBe('1.9');
  // A member that is present but undefined must count as missing, or the spread of the payload
  // would wipe the old height. Null, tried next, is a value and is stored.
  dispatchToStore(actions.setNoteInformation({ guid: 'g', lineHeight: undefined }));
  expect(lineHeight()).toBe('1.9');
  dispatchToStore(actions.setNoteInformation({ lineHeight: null }));
  expect(lineHeight()).toBeNull();
});

test('a part of the margins replaces the old part whole', () => {
  dispatchToStore(actions.setMarginStyles({ scroll: { top: 5 }, note: { left: 3 } }));
  // Only `note` is given, so `scroll` stays from the first call, while the old `left: 3` goes
  // because the new `note` isn't merged into the old one.
  dispatchToStore(actions.setMarginStyles({ note: { top: 12 } }));
  expect(storeSelectors.getMargin()).toEqual({
    scroll: { top: 5, left: 0, bottom: 0, right: 0 },
    offset: { height: 0, width: 0 },
    note: { top: 12 },
    keyboardOffset: {},
  });
});

test('menus stay side by side, popover menus and selects give way to the new one', () => {
  const record = { items: [{ type: 'item' }], xPosition: 0, yPosition: 0 };
  const first = dispatchToStore(actions.createMenu(record));
  const second = dispatchToStore(actions.createMenu(record));
  expect(Object.keys(state().menu.menus)).toEqual([first, second]);
  dispatchToStore(actions.dismissMenu(first));
  // A dismissed menu keeps its record and is only switched off.
  expect(state().menu.menus[first]).toEqual({ ...record, id: first, enabled: false });
  const before = state().menu;
  dispatchToStore(actions.dismissMenu('unknown'));
  // An unknown id must not even make a new object.
  expect(state().menu).toBe(before);

  const old = dispatchToStore(actions.createPopoverMenu({ targetElement: null }));
  const next = dispatchToStore(actions.createPopoverMenu({ items: [] }));
  dispatchToStore(actions.updatePopoverMenu({ id: next, enabled: true, targetElement: document.body }));
  // Creating the second popover menu switched the first one off but left it in the state; the
  // update was merged into the second, which keeps its `items`.
  expect(state().popoverMenu.popoverMenus).toEqual({
    [old]: { targetElement: null, id: old, enabled: false },
    [next]: { items: [], targetElement: document.body, id: next, enabled: true },
  });

  dispatchToStore(actions.createSelect({ options: [] }));
  const select = dispatchToStore(actions.createSelect({ options: [1] }));
  dispatchToStore(actions.addOption(select, 'new'));
  // Here the earlier select is gone altogether, and the added text stands as `inputText`.
  expect(state().tableSelect.popups).toEqual({ [select]: { inputText: 'new', enabled: true, id: select } });
});

test('who opens a popover may override its flag where the flag comes first', () => {
  dispatchToStore(actions.showContextMenu({ show: false }));
  dispatchToStore(actions.showVideoPopover({ visible: false }));
  // The context menu lets the payload's `show` win over its own flag; the video popover sets
  // `visible` last, so the payload's false has no effect.
  expect([state().contextMenu.show, state().video.visible]).toEqual([false, true]);
});

test('the zoom indicator shows only once the zoom has left 1', () => {
  // The three calls build on one another: the first 1 shows nothing, 1.1 shows the indicator, and
  // the return to 1 leaves it shown.
  const shown = [1, 1.1, 1].map(zoom => {
    dispatchToStore(actions.showZoomPopover({ zoom }));
    return state().zoomPopover.show;
  });
  expect(shown).toEqual([false, true, true]);
});

test('a mobile sheet opens after the one before it has closed', async () => {
  const sheet = () => state().mobileContainer.menus;
  dispatchToStore(
    actions.showMobileContainerWithData({ name: 'colours', title: 'Colours', fromModule: 'a' }),
  );
  dispatchToStore(actions.changeContainerTo({ name: 'fonts' }));
  expect(sheet()).toMatchObject({ state: 'off', name: 'colours' });
  // Stands in for the end of the closing animation; until it is called, the old sheet's name stays
  // in the state. The next sheet opens a little later, hence the wait.
  sheet().onCloseEnd?.();
  await vi.waitFor(() => expect(sheet()).toMatchObject({ state: 'on', name: 'fonts', fromModule: '' }));
  dispatchToStore(actions.expandMobileContainer());
  expect(sheet().type).toBe('full');
  sheet().onCloseEnd?.();
  expect(sheet().state).toBe('off');
});

test('selectors answer for the state they are given, else for the current one', () => {
  const now = state();
  // A changed copy that is never dispatched, so the store itself still says that the bar is
  // folded.
  const open = { ...now, tableContentNavBar: { ...now.tableContentNavBar, folded: false } };
  expect(storeSelectors.getAffectLayoutNavBarFolded(open)).toBe(false);
  expect(storeSelectors.getAffectLayoutNavBarFolded()).toBe(true);
  // The flag may be a boolean or its text, and the text 'false' must count as off although it is a
  // truthy string.
  const dark = ['true', 'false', true].map(darkmode =>
    storeSelectors.isDarkmodeEnabled({ ...now, client: { ...now.client, darkmode } }),
  );
  expect(dark).toEqual([true, false, true]);
});
