/** What only some browsers have. */
const page = globalThis as Record<string, unknown> & {
  opr?: { addons?: unknown };
  safari?: { pushNotification?: unknown };
};
const { userAgent, platform = '', vendor = '' } = navigator;

const isOpera = Boolean(page.opr?.addons || page.opera) || userAgent.includes(' OPR/');
const isChrome = Boolean(page.chrome) && !isOpera;
const isIE = Boolean((document as { documentMode?: number }).documentMode);

/** What the browser is, as far as the pages care. */
export const browserChecks = Object.freeze({
  cssVariablesSupported: CSS.supports('color', 'var(--primary)'),
  inputTypeSupported: 'inputType' in new InputEvent('input'),
  isMac: platform.includes('Mac'),
  isOpera,
  isFirefox: typeof page.InstallTrigger !== 'undefined',
  isSafari:
    /constructor/i.test(String(page.HTMLElement)) ||
    String(page.safari?.pushNotification) === '[object SafariRemoteNotification]',
  /** Safari, and every web view on Apple's devices, whatever its app calls it. */
  isWebKit: vendor.startsWith('Apple'),
  isIE,
  isEdge: !isIE && Boolean(page.StyleMedia),
  isChrome,
  isBlink: (isChrome || isOpera) && Boolean(page.CSS),
  isWinClient: /qotl windows/i.test(userAgent),
});
