import { hostChannel, type InfoOf, jsonChannel } from '../../common/host/hostSender';
import type { DialogReply, DialogRequest } from '../../common/host/PlatformCapabilitiesApp';
import { getLogger } from '../../common/log/loggers';
import type { TemplateRecord } from '../store/catalogue/catalogueTypes';
import type { SetupConfig } from '../store/SetupConfig';
import type { PageInfo } from './galleryContext';

const channels = [
  hostChannel('brimPattern', 'handlePageEvent', (name, info) => [name, JSON.stringify({ name, info })]),
  jsonChannel('brimPattern', 'postNotification'),
];

/** What the host app reads of the notifications that it acts on. Each may carry more. */
export interface GalleryNotifications {
  ready: object;
  closeTemplate: object;
  baiduDocUrl: { url?: string };
  openWebview: PageInfo & { hash: string };
  closeWebview: object;
  applyTemplate: { template?: TemplateRecord };
  applyPersonalTemplate: { content: string };
  shareTemplate: { templateId: number | string; url?: string };
  deleteTemplateConfirmAlert: DialogRequest;
  updateTemplateFormDialog: DialogRequest;
}

/** The host gives an object, or its JSON text. */
export type Given<Value> = Value | string | null | undefined;

/** What the page puts on the host's object, each part when it can serve. */
export interface GalleryOperations {
  setup(config: Given<SetupConfig>): void;
  updateConfig(config: Given<SetupConfig>): void;
  updateAccountType(accountType?: string): void;
  onDualScreenChange(): void;
  setBottomBarHeight(): void;
  setPageInfo(info: Given<PageInfo>): void;
  webviewClosed(): void;
  execCommand(name: DialogReply, value?: unknown, extra?: unknown): unknown;
}

export const TemplateGalleryBridge = {
  /** Tells the app. One that has both methods hears it twice, and knows so. */
  notify<Name extends string, Info extends InfoOf<GalleryNotifications, Name>>(
    name: Name,
    info?: Info,
  ): void {
    getLogger('brimPattern').debug('notify:', name);
    for (const send of channels) send(name, info ?? {});
  },
};

/** The host's object is also where the page puts the operations by which the host drives it. */
export function offerToHost(operations: Partial<GalleryOperations>): void {
  const page = globalThis as { brimPattern?: object };
  page.brimPattern ??= {};
  Object.assign(page.brimPattern, operations);
}

export const closeGallery = (): void => TemplateGalleryBridge.notify('closeTemplate');

export function sendGalleryAnalytics(action = '', label = '', category = 's_Templates'): void {
  getLogger('analytics').debug(category, action, label);
  TemplateGalleryBridge.notify('analytics', { action, label, category });
}
