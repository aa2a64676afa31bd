/*
 * Builds the starting state of a status bar and the switches that go with it. Both depend on
 * realtime: without it the bar has no debug or archive action and doesn't start as loading, and
 * two of the four switches are left out. Building a switch only reads its saved flag, for the
 * checked state; the editor's own value changes when the handler runs.
 */
import { pageCommands } from '../host/pageCommands';
import type { DravoEditorConfig } from './DravoEditorConfig';
import type { EditorContext } from './EditorContext';
import { featureFlags } from './featureFlags';

interface DebugInfo {
  debugURL?: string;
}

export interface Feature {
  name: string;
  checked: boolean;
  handler: (checked: boolean) => void;
}

/**
 * On web and pelvane the page opens in a new tab that gets no reference to this window; elsewhere
 * the host is asked to open it.
 */
function openDebugPage({ client }: DravoEditorConfig): void {
  const href = (globalThis as { TALINFO?: DebugInfo }).TALINFO?.debugURL;
  if (client === 'web' || client === 'pelvane') window.open(href, '_blank', 'noopener');
  else pageCommands().notifyAsync('openLink', { href, kind: 'debug', sharing: false });
}

/** What the status bar of developers shows and offers. */
export function createStatusBar(config: DravoEditorConfig, readonly: boolean) {
  const { enabled, commenting } = config.realtime;
  return {
    version: '',
    actions: {
      debug: enabled && config.debug ? () => openDebugPage(config) : undefined,
      archive:
        enabled && commenting
          ? () => pageCommands().execCommand('comment', { action: 'openarchive' })
          : undefined,
      switch: () => pageCommands().run('switch-editor'),
    },
    users: [],
    features: [] as Feature[],
    realtime: enabled,
    loading: enabled,
    error: false,
    readonly,
    dirty: false,
    focus: false,
  };
}

export type StatusBar = ReturnType<typeof createStatusBar>;

/** Switches for developers: each sets what the editor reads now, and what the next one starts with. */
export function createFeatures(context: EditorContext, config: DravoEditorConfig): Feature[] {
  // The flag has to be among the names that featureFlags knows: with another one, checked starts
  // as false and nothing is saved.
  const feature = (name: string, flag: string, store: (checked: boolean) => void): Feature => ({
    name,
    checked: featureFlags.read(flag),
    // Call it on the feature object itself, since it updates this.checked. Saving comes last, and
    // a failed save is only logged, so the running editor has switched all the same.
    handler(checked) {
      store(checked);
      this.checked = checked;
      featureFlags.save(flag, checked);
    },
  });
  const common = [
    feature('Backspace Undo Typebehind', 'undotypebehind', on => {
      context.typebehind.undo = on;
    }),
    feature('Image Popover Menu', 'imagepopovermenu', on => {
      context.images.popoverMenu = on;
    }),
  ];
  if (!config.realtime.enabled) return common;
  return [
    ...common,
    feature('RTE Artificial Delay', 'realtimedelay', on => {
      context.realtime.delay = on;
    }),
    feature('RTE Undo/Redo', 'realtimeundo', on => {
      config.realtime.undo = on;
    }),
  ];
}
