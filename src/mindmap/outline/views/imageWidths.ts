/*
 * Keeps the image widths chosen by the user in one JSON record in local storage.
 */
import { localStore } from '../../../common/storage/localStore';
import { DEFAULT_IMAGE_WIDTH } from '../constants';
import { appStore } from '../store/appStore';

const storageKey = 'userScaleImageWidthMap';

/**
 * Spreading null gives an empty object, so callers needn't care whether anything has been stored
 * yet.
 */
const widths = (): Record<string, string> => ({ ...(localStore.getJson(storageKey) as object) });

/** The widths that the user gave images are kept on the device, by note and node. */
export const imageKey = (nodeId: string): string => `${appStore.getState().noteGuid}/${nodeId}`;

/**
 * A missing or unreadable entry falls back to the default width.
 */
export const getImageWidth = (key: string): number => Number(widths()[key]) || DEFAULT_IMAGE_WIDTH;

/**
 * Rounds up: 240.2 is kept as "241". The other entries are written back with it.
 */
export function keepImageWidth(key: string, width: number): void {
  localStore.setItem(storageKey, JSON.stringify({ ...widths(), [key]: String(Math.ceil(width)) }));
}

export function forgetImageWidth(key: string): void {
  const known = widths();
  if (known[key]) localStore.setItem(storageKey, JSON.stringify({ ...known, [key]: '' }));
}
