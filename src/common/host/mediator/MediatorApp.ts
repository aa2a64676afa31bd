import type { HostApp } from '../hostCalls';
import type { Mediator } from './Mediator';
import type { SetupConfig } from './SetupConfig';

export type Notify = (name: string, info?: object) => unknown;

/** What an app is handed when it joins a mediator. */
export interface AppHandles {
  notify: Notify;
  /** Sends once the current call has returned. */
  notifyAsync: Notify;
  /** Hands a notification to the apps that listen to it, and not to the host. */
  trigger: Notify;
}

export interface MediatorApp extends HostApp {
  /** Its keys name the sections of the setup payload that the app is given. */
  config?: object;
  /** An editor is given every section. */
  isEditor?: boolean;
  /** Notifications that its `notify` sees. */
  listenTo?: readonly string[];
  notify?: Notify;

  init(mediator: Mediator, handles: AppHandles): void;
  /** True when the app can work. */
  setup(config: SetupConfig, async?: boolean): unknown;
  setupAsync?(config: SetupConfig): Promise<unknown>;
  cleanup(): unknown;
  /** False refuses; a name says which app to activate instead. */
  activate(): boolean | string;
  deactivate(): unknown;

  run(name: string, ...args: unknown[]): unknown;
  query?(name: string, ...args: unknown[]): unknown;
  execCommand?(name: string, value?: unknown, extra?: unknown): unknown;
  queryCommandEnabled?(name: string, argument?: unknown): unknown;
  queryCommandValue?(name: string, argument?: unknown): unknown;
  queryCommandState?(name: string, argument?: unknown): unknown;

  /** What the page's component layer shows while the app is the active one. */
  getComponentManager?(): unknown;
  getEditor?(): unknown;

  // Kept by the mediator.
  name?: string;
  enabled?: boolean;
  /** Where its last activation led. */
  redirectedTo?: string;
}

export interface AppDescriptor {
  getApp(): Promise<MediatorApp>;
  /** Loaded as soon as the page stands; any other app waits until a setup wants it. */
  bundled?: boolean;
}
