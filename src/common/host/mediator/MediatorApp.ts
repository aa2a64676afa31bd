import type { HostApp } from '../hostCalls';
import type { Mediator } from './Mediator';

export type SetupConfig = Record<string, any>;
export type Notify = (name: string, info?: object) => unknown;

/** What an app is handed when it joins a mediator. */
export interface AppHandles {
  notify: Notify;
  /** Sends once the current call has returned. */
  notifyAsync: Notify;
  /** Hands a notification to the apps that listen to it, and not to the host. */
  trigger: Notify;
}

type Answer = (name: string, value?: any) => unknown;

export interface MediatorApp extends HostApp {
  /** Its keys name the sections of the setup payload that the app is given. */
  config?: Record<string, unknown>;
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

  run(name: string, ...args: any[]): unknown;
  query?(name: string, ...args: any[]): unknown;
  execCommand?(name: string, value?: any, extra?: any): unknown;
  queryCommandEnabled?: Answer;
  queryCommandValue?: Answer;
  queryCommandState?: Answer;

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
