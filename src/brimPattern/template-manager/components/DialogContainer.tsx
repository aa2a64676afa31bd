/*
 * Draws the dialog and menus held in the manager's store and redraws when the store changes. The
 * dialog is keyed by its request's id, so a new request starts with fresh state instead of the
 * title typed before.
 */
import { useSyncExternalStore } from 'react';
import { MenuContainer } from '../../../common/ui/menu/MenuContainer';
import { managerL10n } from '../app/managerL10n';
import { cleanupMenu, createMenu, dismissMenu, managerStore } from '../app/managerStore';
import { TemplateDialog } from './TemplateDialog';

/**
 * Outside the component, so it stays the same function between renders.
 */
const translate = (key: string) => managerL10n.t(key);

/** The manager's own dialog and menus, for hosts that have none. */
export function DialogContainer() {
  const { templateDialog, menu } = useSyncExternalStore(managerStore.subscribe, managerStore.getState);
  return (
    <>
      {templateDialog && <TemplateDialog key={templateDialog.id} {...templateDialog} />}
      <MenuContainer
        menus={menu.menus}
        create={createMenu}
        dismiss={dismissMenu}
        cleanup={cleanupMenu}
        translate={translate}
      />
    </>
  );
}
