/*
 * Pairs the name of each notification with the shape of its payload, and has no effect at run
 * time. `HostNotifier.send` looks a name up here to type its `info` argument, so a changed field
 * shows up as a type error where that notification is sent. An entry typed `object` promises no
 * readable field.
 */
import type { StyleState } from '../store/slices/toolbar/styleState';

/** What the host app reads of the notifications that it acts on. Each may carry more. */
export interface KordoNotifications {
  setupDone: object;
  contentLoaded: object;
  contentChanged: object;
  titleChanged: { title: string };
  styleChanged: StyleState;
  copy: object;
  cut: object;
  pasteRequested: object;
  createlink: object;
  /**
   * Both fields may be absent, and `href` may also be null, so a reader has to cope with neither
   * being there.
   */
  openLink: { href?: string | null; url?: string };
  linkMenu: { href: string };
  attachementMenu: { hash?: string; filename?: string; pos: number; rect: object };
  showCodeblockMenu: { pos: number; hotLanguages: readonly string[] };
  previewResource: { url?: string };
  bookmark: { type: string; url: string };
  selectResource: { accept?: string };
  insertVideo: object;
  startrecordaudio: object;
  aiWriteButtonClick: object;
  aiMoreButtonClick: object;
  fetchResourceState: { hash: string };
  rename: { hash: string; newname: string };
  openTemplate: object;
  getAudioWaveData: { hash: string; url: string; count: number };
  attachmentStatusChanged: { pos?: number; viewAsAttachment: boolean };
  fullsize: { action: string };
  snapshotReady: { success: boolean };
  /**
   * `success` tells the two shapes apart: `data`, `pageTotal` and `pageIndex` can be read only
   * after checking that it is true.
   */
  snapshotData: { success: false } | { success: true; data: string; pageTotal: number; pageIndex: number };
  awarenessChange: { userList: readonly { userID?: string | number }[] };
  rteWebsocketStatus: { status: string };
  /** These two are the older editor's. */
  realtimeConnectStateChanged: { connected: boolean };
  resourcesChanged: object;
  rteConvertFinished: { code: number };
  requestAuth: { serviceName: string };
  getFromCache: { href: string; correlationId: number };
  saveInCache: { href: string; data: string };
}
