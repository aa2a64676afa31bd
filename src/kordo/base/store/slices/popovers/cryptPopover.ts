/*
 * Drives the popovers for encrypting and decrypting note content, all in one state where `type`
 * tells which one is up. Each opener sends a record plus its fixed fields, and these are merged
 * over what is there. Dismissing and resetting don't merge, so no text or ciphertext stays in this
 * state.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { kordoL10n } from '../../../l10n/localizer';
import { editorSlice } from '../../editorSlice';
import { RESET_CONTEXT } from '../../resetActions';
import {
  CONFIRM_POPOVER,
  type CryptPopoverKind,
  FULL_POPOVER,
  OPTIONS_POPOVER,
  RECRYPT_POPOVER,
} from './cryptPopoverKinds';

/**
 * Every field is optional because the initial state is an empty object; a missing `show` reads as
 * hidden.
 */
export interface CryptPopoverState {
  show?: boolean;
  type?: CryptPopoverKind;
  title?: string;
  loading?: boolean;
  /** Where the encrypted block ends. */
  to?: number;
  text?: string;
  hint?: string;
  ciphertext?: string;
  /**
   * What the options popover offers: each entry names a popover kind and its text.
   */
  options?: { type: CryptPopoverKind; text: string }[];
}

export const CREATE_FULL_POPOVER = 'CREATE_FULL_POPOVER';
export const CREATE_RECRYPT_POPOVER = 'CREATE_RECRYPT_POPOVER';
export const CREATE_DECRYPT_POPOVER = 'CREATE_DECRYPT_POPOVER';
export const CREATE_CONFIRM_POPOVER = 'CREATE_CONFIRM_POPOVER';
export const CREATE_OPTIONS_POPOVER = 'CREATE_OPTIONS_POPOVER';
export const UPDATE_CRYPT_LOADING_STATUS = 'UPDATE_CRYPT_LOADING_STATUS';
export const DISMISS_CRYPT_POPOVER = 'DISMISS_CRYPT_POPOVER';

/**
 * The record is spread first, so the caller can't change the type or title. The title is
 * translated when the action is made, and the state keeps the finished string.
 */
export const showFullCryptPopover = (record?: CryptPopoverState) =>
  action(CREATE_FULL_POPOVER, {
    ...record,
    show: true,
    type: FULL_POPOVER,
    title: kordoL10n.t('Encrypt note content'),
  });
/**
 * Same title as the full popover; only `type` tells the two apart.
 */
export const showReCryptPopover = (record?: CryptPopoverState) =>
  action(CREATE_RECRYPT_POPOVER, {
    ...record,
    show: true,
    type: RECRYPT_POPOVER,
    title: kordoL10n.t('Encrypt note content'),
  });
/**
 * Sets no type or title of its own: the caller gives them in the record, or those already in the
 * state remain.
 */
export const showDeCryptPopover = (record?: CryptPopoverState) =>
  action(CREATE_DECRYPT_POPOVER, { ...record, show: true });
export const showConfirmCryptPopover = (record?: CryptPopoverState) =>
  action(CREATE_CONFIRM_POPOVER, {
    ...record,
    show: true,
    type: CONFIRM_POPOVER,
    title: kordoL10n.t('New Encryption Passphrase?'),
  });
/**
 * The title is left to the record, unlike the type.
 */
export const showOptionsCryptPopover = (record?: CryptPopoverState) =>
  action(CREATE_OPTIONS_POPOVER, { ...record, type: OPTIONS_POPOVER, show: true });
export const showCryptLoadingStatus = (loading: boolean) => action(UPDATE_CRYPT_LOADING_STATUS, { loading });
/**
 * The reducer doesn't merge this payload; it builds the same two fields as a whole new state.
 */
export const dismissCryptPopover = () => action(DISMISS_CRYPT_POPOVER, { loading: false, show: false });

const initialState: CryptPopoverState = {};

export const cryptPopover: Reducer<CryptPopoverState> = editorSlice(() => initialState, {
  [CREATE_FULL_POPOVER]: merge,
  [CREATE_RECRYPT_POPOVER]: merge,
  [CREATE_DECRYPT_POPOVER]: merge,
  [CREATE_CONFIRM_POPOVER]: merge,
  [CREATE_OPTIONS_POPOVER]: merge,
  [UPDATE_CRYPT_LOADING_STATUS]: merge,
  // Nothing stays of what it held: it may be the text that was just locked.
  [DISMISS_CRYPT_POPOVER]: () => ({ loading: false, show: false }),
  [RESET_CONTEXT]: () => initialState,
});
