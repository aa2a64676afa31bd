/*
 * Describes the payload that a host passes in, by section: `rte` for the editor, `env` for the
 * client and its defaults, `user` for the account, and beside them settings of the whole page.
 * Only those three sections must be there; their own members are optional, and the configuration
 * fills in defaults for many of them.
 */
import type { AIConfig } from './AIConfig';

/** What the host hands to `initializeKordo`. It may say more than is read here. */
export interface InitConfig {
  rte: {
    active?: boolean;
    locale?: string;
    imageConfig?: ImageConfig;
    /**
     * Has the same effect as `resize` in `imageConfig`; either one turns it on.
     */
    imageResizing?: boolean;
    fontPalette?: string;
    resourceConfig?: { disableResourceSave?: boolean };
    aiWriteMode?: boolean;
    aiRequestInfo?: object | null;
    showNoteHeader?: boolean;
    mode?: string;
    aiConfig?: AIConfig;
    cryptReadOnly?: boolean;
    placeholder?: string;
    smartMarginThreshold?: number | false;
    /** Refused: it belongs beside `rte`. */
    darkmode?: unknown;
  };
  env: {
    client?: string;
    defaultNoteFont?: string;
    defaultFontDisplayName?: string;
    defaultNoteForeColor?: string;
    defaultFontSize?: string;
    isWKWebview?: boolean;
    userDeviceID?: string;
    osVersion?: string;
    /**
     * Null and missing both mean that the user's `businessID` decides.
     */
    isSabrotel?: boolean | null;
    margin?: { note?: NoteMargin };
    defaultPlainTextFont?: string;
  };
  user: InitUser;
  templates?: { enabled?: boolean; url?: string; embedded?: boolean };
  find?: Record<string, unknown>;
  realtime?: { url?: string };
  darkmode?: boolean;
  debug?: boolean;
  /**
   * Only the names that `configOf` lists reach the configuration.
   */
  platform?: Record<string, string>;
  clipboard?: { intercept?: boolean };
  selectDateTaskId?: string;
  includeResourceSimulations?: boolean;
  /**
   * When this is no boolean, the menu is enabled for the clients mac, win and web.
   */
  topMenuEnabled?: boolean;
  watermarkContent?: string;
  printMode?: boolean;
  preview?: unknown;
  search?: string;
  components?: { counter?: boolean };
  saveLogInfo?: boolean;
  keyboard?: unknown;
  topMenuDisabled?: boolean;
}

export interface ImageConfig {
  path?: string;
  ocr?: boolean;
  preview?: boolean;
  resize?: boolean;
  rotate?: boolean;
  disableImageSave?: boolean;
}

export interface NoteMargin {
  top?: number;
  bottom?: number;
  left?: number;
  right?: number;
}

export interface InitUser {
  displayName?: string;
  userID?: string | number;
  serviceHost?: string;
  authToken?: string;
  avatar?: string;
  accountType?: string;
  formalName?: string;
  shardID?: string;
  email?: string;
  isBusiness?: boolean | string;
  businessID?: string | number;
  businessAuthToken?: string;
  isBusinessAdmin?: number;
}
