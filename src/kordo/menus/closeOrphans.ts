import { Plugin } from 'prosemirror-state';
import * as actions from '../base/store/actions';
import { dispatchToStore, editorStore } from '../base/store/editorStore';

type Entries = Record<string, { id: string; isGone?: () => boolean }>;

/** Closes the sheet, the pickers and the menus whose place in the note is gone: what is picked would go nowhere. */
function closeOrphans(): void {
  const { mobileContainer, timepicker, tableSelect, contact, tablepopup, menu } = editorStore.getState();
  const { state, isGone } = mobileContainer.menus;
  if (state === 'on' && isGone?.()) dispatchToStore(actions.hideMobileContainer());
  const open: [Entries, (id: string) => Parameters<typeof dispatchToStore>[0]][] = [
    [timepicker.popups, actions.cleanupPopup],
    [tableSelect.popups, actions.closeSelect],
    [contact.popups, actions.closeContact],
    [tablepopup.popups, actions.cleanupTablePopup],
    [menu.menus, actions.dismissMenu],
  ];
  for (const [entries, close] of open)
    for (const { id, isGone } of Object.values(entries)) if (isGone?.()) dispatchToStore(close(id));
}

/** Another, the host or an undo may delete that for which something is open. */
export const closeOrphansPlugin = () =>
  new Plugin({
    view: () => ({
      update({ state }, { doc }) {
        if (state.doc !== doc) closeOrphans();
      },
    }),
  });
