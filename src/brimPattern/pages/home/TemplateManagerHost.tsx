/*
 * Starts the template manager when `active` is first true and a config is there, then keeps it and
 * merely hides its element when the user looks elsewhere. What the manager says goes through
 * `relay`, which handles, drops, renames or forwards it. Once started, the manager sits in state,
 * and two effects use it: one passes on the search text, the other refreshes the lists when the
 * page becomes visible again.
 */
import { useEffect, useRef, useState } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { useGallery } from '../../shell/galleryContext';
import { updateSearchText } from '../../shell/galleryState';
import { notifyHost } from '../../shell/hostBridge';
import { startTemplateManager, type TemplateManager } from './startTemplateManager';

interface TemplateManagerHostProps {
  /** The user looks at their own templates; the manager is loaded when they first do. */
  active: boolean;
  searchText: string;
}

/** How the host knows what the manager says, where its name differs. */
const hostNames: Record<string, string> = {
  applyTemplate: 'applyPersonalTemplate',
  deleteTemplate: 'deleteTemplateConfirmAlert',
  updateTemplate: 'updateTemplateFormDialog',
};
const ownAffairs = ['templatemanager.ready', 'setupDone'];

/** The user's own templates, which the template manager draws into the gallery's page. */
export function TemplateManagerHost({ active, searchText }: TemplateManagerHostProps) {
  const { config } = useGallery();
  const [manager, setManager] = useState<TemplateManager>();
  const isStarted = useRef(false);
  const client = config?.env?.client;

  useEffect(() => {
    if (!active || !config || isStarted.current) return;
    // Set before the start has finished: the effect runs again if the user leaves and comes back
    // meanwhile, and would load the script twice.
    isStarted.current = true;
    // The order of the cases matters: 'applyTemplate' reaches the host as 'applyPersonalTemplate'
    // on every client, while names without an entry, save 'openLink', are held back on 'win'.
    const relay = (name: string, info: object) => {
      if (name === 'clearSearchField') updateSearchText('');
      else if (ownAffairs.includes(name)) return;
      else if (Object.hasOwn(hostNames, name)) notifyHost(hostNames[name], info);
      else if (name === 'openLink' || client !== 'win') notifyHost(name, info);
    };
    startTemplateManager(config, relay).then(setManager, error => {
      // Permits another try, which comes when a dependency changes, such as `active` on the user's
      // return.
      isStarted.current = false;
      getLogger('template.manager').error('manager not started', errorText(error));
    });
  }, [active, config, client]);
  // Depends on the manager too, so that text typed while it was loading still reaches it.
  useEffect(() => manager?.updateTemplateFilter?.(searchText), [manager, searchText]);
  useEffect(() => {
    if (!manager) return;
    const refresh = () => {
      if (document.visibilityState === 'visible')
        manager.query('template-list', { forceRefresh: true, forcePublicRefresh: true });
    };
    document.addEventListener('visibilitychange', refresh);
    return () => document.removeEventListener('visibilitychange', refresh);
  }, [manager]);

  return (
    <div hidden={!active}>
      <div id="vq-templatemanager" />
    </div>
  );
}
