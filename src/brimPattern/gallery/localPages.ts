import { deployment } from '../../common/deployment';

/**
 * How a window message names a page on the device: as the app serves it, or as a file. Any sandboxed frame
 * has the origin of a file, so that counts only where this page is a file itself.
 */
export const isLocalOrigin = (origin: string): boolean =>
  origin === deployment.localPageOrigin ||
  (location.protocol === 'file:' && /^(null|file:\/\/)$/.test(origin));

/** Frames inside the page may show anybody's content, and one that is leaving names no window at all. */
export const isFromApp = ({ origin, source }: MessageEvent): boolean =>
  (source === window || source === window.parent) && isLocalOrigin(origin);
