/*
 * Works out the browser once from the user agent when the module loads, and lets that and the
 * client decide who carries out a copy.
 */
import { browserChecks } from '../../../common/dom/browserChecks';
import { platform } from '../config/platform';
import { HostNotifier } from '../host/hostNotifier';

function browserName(): string {
  const { userAgent } = navigator;
  // Edge and Opera also name Chrome and Safari in their user agents, and Chrome names Safari, so
  // the order of these tests matters.
  if (browserChecks.isFirefox || browserChecks.isOpera || /Edg(e|A|iOS)?\//.test(userAgent)) return '';
  if (/Chrom(e|ium)\/|CriOS\//.test(userAgent)) return 'chrome';
  return /Safari\//.test(userAgent) ? 'safari' : '';
}

const browser = browserName();

export const isChromeBrowser = (): boolean => browser === 'chrome';
export const isSafariBrowser = (): boolean => browser === 'safari';

/** Copies the selection, by the host where the web view may not do it itself. */
export function copyByPlatform(): void {
  const client = platform.getClient();
  if (['mac', 'win', 'ios'].includes(client) || (client === 'web' && !isChromeBrowser()))
    HostNotifier.send('copy');
  else document.execCommand('copy');
}
