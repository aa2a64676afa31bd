/*
 * Embeds the separately loaded template manager in the gallery and stands between it and the host
 * app. The first time `active` is true, the manager is loaded; once it is there and a config
 * exists, it is set up with a text form of that config. After that, tokens, search text and page
 * visibility are each passed on by an effect of their own, without a new setup. What the manager
 * says comes back through window objects or window messages, and both end in `relay`.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { parseJson } from '../../../common/text/parseJson';
import { receiveMessages } from '../../../common/trust/windowMessages';
import { updateSearchText } from '../../gallery/galleryActions';
import { useGallery } from '../../gallery/galleryContext';
import { galleryL10n } from '../../gallery/galleryL10n';
import { selectSearchText, useGalleryState } from '../../gallery/galleryState';
import { TemplateGalleryBridge } from '../../gallery/hostBridge';
import { isFromApp } from '../../gallery/localPages';
import type { SetupConfig } from '../../store/SetupConfig';
import { LoadingView } from '../loading/LoadingView';
import {
  filterOwnTemplates,
  loadManager,
  managerElementId,
  refreshOwnTemplates,
  renewTokens,
  setUpManager,
} from './embeddedManager';
import classes from './manager.module.css';

interface TemplateManagerHostProps {
  /** The user looks at their own templates; the manager is loaded when they first do. */
  active: boolean;
  className?: string;
  onSetupDone?: (isDone: true) => void;
}

const log = getLogger('template.editorPreview');

/** What every host hears of the manager, and under which name. */
const hostNames: Record<string, string> = {
  applyTemplate: 'applyPersonalTemplate',
  deleteTemplate: 'deleteTemplateConfirmAlert',
  updateTemplate: 'updateTemplateFormDialog',
  openLink: 'openLink',
};

/**
 * Empty text counts as `{}`, and a parsed `null` or a missing `info` also gives an empty object.
 * Text that can't be parsed is logged and gives the same, so the notification still goes out, just
 * without details.
 */
function infoOf(text: string): object {
  try {
    return parseJson<{ info?: object } | null>(text || '{}')?.info ?? {};
  } catch (error) {
    log.error('notification not read', errorText(error));
    return {};
  }
}

/** What the manager reads, as text: another theme, screen or token is no reason to set it up again. */
const settingsOf = ({ debug, lockDefaultApp, env, user, note, templates, platform }: SetupConfig) =>
  JSON.stringify({
    debug,
    lockDefaultApp,
    env,
    user: user && { ...user, authToken: undefined, businessAuthToken: undefined },
    note,
    templates,
    platform,
    rte: { locale: galleryL10n.locale },
  });

/** The user's own templates, which the template manager draws into the gallery's page. */
export function TemplateManagerHost({ active, className, onSetupDone }: TemplateManagerHostProps) {
  const { config } = useGallery();
  const searchText = useGalleryState(selectSearchText);
  const [state, setState] = useState<'unloaded' | 'loaded' | 'failed'>('unloaded');
  // Being a string, it is compared by value in the effects below: a new config object with the
  // same content starts nothing. It stays undefined until the manager is loaded.
  const settings = state === 'loaded' && config ? settingsOf(config) : undefined;

  // The order of the branches matters. Two names are dealt with in this page, those in `hostNames`
  // go out renamed (`deleteTemplate` becomes `deleteTemplateConfirmAlert`) on every client, and
  // the rest keep their name but are not passed on when the client is `win`. `Object.hasOwn` keeps
  // a name such as `toString` from matching something inherited.
  const relay = useEffectEvent((name: string, text: string) => {
    if (name === 'clearSearchField') updateSearchText('');
    else if (name === 'setupDone') onSetupDone?.(true);
    else if (Object.hasOwn(hostNames, name)) TemplateGalleryBridge.notify(hostNames[name], infoOf(text));
    else if (name !== 'templatemanager.ready' && config?.env?.client !== 'win')
      TemplateGalleryBridge.notify(name, infoOf(text));
  });
  // Going back to `unloaded` after a failure runs this again, which is how the retry works. If
  // `active` changes during loading, the repeated call gets the promise already under way.
  useEffect(() => {
    if (!active || state !== 'unloaded') return;
    const handler = (name: string, text: string) => relay(name, text);
    // These objects have to exist before the manager's script runs, since it may report through
    // them from its first moment.
    Object.assign(window, {
      Corvanta: { handlePageEvent: handler },
      corvantaClient: { postNotification: handler },
    });
    loadManager().then(
      () => setState('loaded'),
      error => {
        log.error('manager not started', errorText(error));
        setState('failed');
      },
    );
  }, [active, state]);
  const { authToken, businessAuthToken } = config?.user ?? {};
  // The settings text carries no tokens, so the current ones are put back here. Reading them
  // inside an effect event keeps a token change from causing another setup.
  const setUp = useEffectEvent((text: string) => {
    const read = parseJson<SetupConfig>(text);
    return setUpManager({ ...read, user: read.user && { ...read.user, authToken, businessAuthToken } });
  });
  // The function returned by `setUpManager` becomes the effect's cleanup, so the old setup ends
  // before the next begins, and also on unmount.
  useEffect(() => (settings ? setUp(settings) : undefined), [settings]);
  useEffect(() => renewTokens({ authToken, businessAuthToken }), [authToken, businessAuthToken]);
  // `settings` is a dependency so that a fresh setup gets the search text already typed.
  useEffect(() => {
    if (settings) filterOwnTemplates(searchText);
  }, [settings, searchText]);
  useEffect(
    () =>
      receiveMessages(isFromApp, ({ name, info = '', opt }) => {
        // One with `opt` is a call of the manager, not something that it says.
        if (typeof name === 'string' && typeof info === 'string' && opt === undefined) relay(name, info);
      }),
    [],
  );
  useEffect(() => {
    const refresh = () => document.visibilityState === 'visible' && refreshOwnTemplates();
    document.addEventListener('visibilitychange', refresh);
    return () => document.removeEventListener('visibilitychange', refresh);
  }, []);

  const hasFailed = state === 'failed';
  // While inactive the element is hidden, not removed, because the manager draws into it and would
  // lose its place.
  return (
    <div className={className} hidden={!active}>
      <LoadingView
        extraClass={classes.host}
        loading={!settings}
        isRetry={hasFailed}
        onClick={hasFailed ? () => setState('unloaded') : undefined}
      >
        <div id={managerElementId} />
      </LoadingView>
    </div>
  );
}
