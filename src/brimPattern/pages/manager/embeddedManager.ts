/*
 * Starts the template manager's script inside the gallery page and wraps its global objects in a
 * few functions. `loadManager` has to succeed before `setUpManager` is called, as the latter takes
 * both globals for granted; the function it returns ends that setup. The remaining functions pass
 * on changes to a running manager and do nothing if it isn't loaded.
 */
import { PlatformCapability } from '../../../common/host/PlatformCapabilitiesApp';
import { offerToHost } from '../../gallery/hostBridge';
import { setViewport } from '../../looks/setViewport';
import type { SetupConfig } from '../../store/SetupConfig';
import type { TemplateManagerApp } from '../../template-manager/app/TemplateManagerApp';
import type { TemplateMediator } from '../../template-manager/app/TemplateMediator';
import type { Tokens } from '../../template-manager/store/TemplateManagerStore';

/** The manager's script brings both: its own command object, and one for the host's native dialogs. */
const page = globalThis as {
  TM?: TemplateMediator;
  VQ?: Pick<TemplateMediator, 'init' | 'setup' | 'cleanup' | 'execCommand'>;
};

const galleryViewport =
  'width=device-width,initial-scale=1,minimum-scale=1,maximum-scale=1,user-scalable=no,viewport-fit=cover';

/**
 * The host component gives this id to an empty `div`, and `setUpManager` names it as the place to
 * draw, so both must use the same constant.
 */
export const managerElementId = 'vq-templatemanager';

/**
 * Shared by all callers in the page. It keeps its promise after success and is emptied after a
 * failure.
 */
let started: Promise<void> | undefined;

const loadScript = () =>
  new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = './template-manager/templatemanager.js';
    script.onload = resolve;
    // The error event of a script element doesn't say what went wrong, so an `Error` is made for
    // the log.
    script.onerror = () => reject(new Error('script not loaded'));
    document.head.append(script);
  });

async function start(): Promise<void> {
  // If an earlier start failed after the script had run, `TM` is already there and the script
  // isn't added a second time.
  if (!page.TM) await loadScript();
  const { TM, VQ } = page as Required<typeof page>;
  await TM.loadViews();
  await Promise.all([TM.init(), VQ.init()]);
  // Commands named in a capability's `resolve` are answers meant for `VQ`; any other name goes to
  // `TM`. The host is offered `execCommand` only after both have finished `init`.
  const answers: string[] = Object.values(PlatformCapability).map(({ resolve }) => resolve);
  offerToHost({
    execCommand: (name: string, value?: unknown, extra?: unknown) =>
      (answers.includes(name) ? VQ : TM).execCommand(name, value, extra),
  });
}

/** Loads the manager into this page, once. */
export function loadManager(): Promise<void> {
  // Clearing `started` lets the next call try afresh, while throwing again tells those waiting now
  // that it failed. Without the second throw they would take the manager as loaded.
  started ??= start().catch(error => {
    started = undefined;
    throw error;
  });
  return started;
}

/** Has the loaded manager draw its list for that user. Returns how to end that. */
export function setUpManager(config: SetupConfig): () => void {
  const { TM, VQ } = page as Required<typeof page>;
  VQ.setup({ platform: config.platform, defaultApp: 'platformcapabilities', enabledApps: [] });
  // The spreads come first so that the fixed values win over whatever the config says about
  // embedding, id or apps.
  TM.setup({
    ...config,
    note: config.note ?? {},
    templates: { ...config.templates, embedded: true, id: managerElementId, enabled: true },
    defaultApp: 'templatemanager',
    enabledApps: [],
  });
  // The manager's own setting lacks the screen's edges.
  setViewport(galleryViewport);
  return () => {
    TM.cleanup();
    VQ.cleanup();
  };
}

/** The list and its dialog stay as they are. */
export function renewTokens(tokens: Tokens): void {
  // Before a setup there is no enabled manager to renew; the tokens then arrive with the setup
  // itself.
  const manager = page.TM?.registry.templatemanager as TemplateManagerApp | undefined;
  if (manager?.enabled) manager.store?.renew(tokens);
}

export const filterOwnTemplates = (text: string): void => page.TM?.updateTemplateFilter(text);

export function refreshOwnTemplates(): void {
  const { TM } = page;
  if (!TM?.isEnabled('templatemanager')) return;
  TM.templateStore?.sync();
  // A failed refresh is dropped here, so it doesn't surface as an unhandled rejection.
  TM.query('template-list', { forceRefresh: true, forcePublicRefresh: true }).catch(() => {});
}
