/*
 * Brings up the editor's side of the page from the host's configuration. User, looks, language and
 * default font go into the store and the document first, so that the header, the mediator and the
 * panels mounted afterwards find them there. The mediator gets the apps that answer commands and
 * is then published as the global `VQ`, through which the host reaches the editor.
 */
import { PlatformCapabilitiesApp } from '../../../common/host/PlatformCapabilitiesApp';
import { getLogger } from '../../../common/log/loggers';
import { editorConfig } from '../../base/config/editorConfig';
import type { InitConfig } from '../../base/config/initConfig';
import { HostNotifier } from '../../base/host/hostNotifier';
import { templateManager } from '../../base/host/templateManager';
import { kordoL10n } from '../../base/l10n/localizer';
import { applyThemeVariables } from '../../base/looks/themeVariables';
import {
  setDarkmode,
  setDefaultFont,
  setEditorInfo,
  setUserInfo,
  showCounter,
  type UserState,
} from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { followRelatedContent } from '../context/followRelatedContent';
import { mountNoteHeader } from '../header/mountNoteHeader';
import { mountPanels } from '../panels/mountPanels';
import { keepRoomForToolbar } from '../panels/toolbarRoom';
import { ClientManagerApp } from './ClientManagerApp';
import { EditorMediator } from './EditorMediator';
import { KordoApp } from './KordoApp';

const platformCapabilities = () =>
  new PlatformCapabilitiesApp<unknown>({
    log: getLogger('platformcapabilitiesapp'),
    notify: (name, info) => HostNotifier.send(name, info),
    declared: () => editorConfig.getConfig().platform,
  });

/** Everything of the page's initialisation that the store, the editor and the panels take part in. */
export function startEditor(option: InitConfig, argument: InitConfig | string): void {
  const { rte, env, user, components, templates } = option;
  // Needs both a surrounding frame and an explicit `embedded: true`. Set first, so that it already
  // holds for messages sent by the steps below.
  HostNotifier.isForParent = window.parent !== window && templates?.embedded === true;
  const darkmode = option.darkmode ?? false;
  const { displayName, userID, serviceHost, authToken, avatar, accountType } = user;
  const { formalName, shardID, email, isBusiness, businessID, businessAuthToken, isBusinessAdmin } = user;
  // `isBusiness` may come as text: only true and 'true' count, so 'false' does not pass as a
  // truthy string.
  dispatchToStore(
    setUserInfo({
      ...{ displayName, userID, serviceHost, authToken, avatar, accountType, formalName, shardID, email },
      isBusiness: isBusiness === true || isBusiness === 'true',
      ...{ businessID, businessAuthToken, isBusinessAdmin },
    } as UserState),
  );
  dispatchToStore(showCounter(components?.counter ?? false));
  dispatchToStore(setDarkmode(darkmode));
  kordoL10n.setLocale(rte.locale as string);
  document.body.classList.toggle('aiWriteMode', rte.aiWriteMode === true);
  // `parseInt` stops at the first letter that is no digit, so '14px' gives 14.
  dispatchToStore(
    setDefaultFont({
      defaultFontFamily: env.defaultNoteFont ?? '',
      defaultFontSize: Number.parseInt(env.defaultFontSize as string, 10),
    }),
  );
  const { top, bottom } = env.margin?.note ?? {};
  // `||` turns 0 and an empty text into null as well, so a margin of 0 counts as none given.
  dispatchToStore(setEditorInfo({ paddingTop: top || null, paddingBottom: bottom || null }));
  applyThemeVariables(darkmode);
  mountNoteHeader();
  const mediator = EditorMediator.getInstance({
    kordo: new KordoApp(),
    platformcapabilities: platformCapabilities(),
    clientmanager: new ClientManagerApp(),
    templatemanager: templateManager,
  });
  // Kept in the form it was handed over, text or object, not as the parsed `option`.
  mediator.initConfig = argument;
  (globalThis as { VQ?: unknown }).VQ = mediator;
  keepRoomForToolbar();
  mountPanels();
  followRelatedContent();
}
