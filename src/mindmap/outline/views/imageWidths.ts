import { localStore } from '../../../common/storage/localStore';
import { DEFAULT_IMAGE_WIDTH, MAX_IMAGE_WIDTH, MIN_IMAGE_WIDTH, RATIO } from '../constants';
import { appStore } from '../store/appStore';

const storageKey = 'userScaleImageWidthMap';

const widths = (): Record<string, string> => ({ ...(localStore.getJson(storageKey) as object) });

/** The widths that the user gave images are kept on the device, by note and node. */
export const imageKey = (nodeId: string): string => `${appStore.getState().noteGuid}/${nodeId}`;

export const getImageWidth = (key: string): number => Number(widths()[key]) || DEFAULT_IMAGE_WIDTH;

export function keepImageWidth(key: string, width: number): void {
  localStore.setItem(storageKey, JSON.stringify({ ...widths(), [key]: String(Math.ceil(width)) }));
}

export function forgetImageWidth(key: string): void {
  const known = widths();
  if (known[key]) localStore.setItem(storageKey, JSON.stringify({ ...known, [key]: '' }));
}

/** The size that an image may take when the user pulls it to a width. */
export function repairAngle(width: number, naturalWidth: number, naturalHeight: number) {
  const least = Math.min(MIN_IMAGE_WIDTH, naturalWidth);
  const allowed = Math.max(least, Math.min(MAX_IMAGE_WIDTH, width));
  const ratio = naturalWidth / naturalHeight || RATIO;
  return { width: allowed, height: Math.max(Math.round(allowed / ratio), 0) };
}
