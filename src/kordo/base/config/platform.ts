/**
 * Keeps one set of flags about the client for the whole page. `init` derives them all from the
 * client's name and, for pads, from the user agent too; the getters only read them, so answers
 * given before `init` can differ from those after it.
 */
const inUserAgent = (pattern: RegExp) => pattern.test(navigator.userAgent);

/** Which client shows the page. Until the host says so, only the user agent tells a phone from a desktop. */
class Platform {
  client = 'mac';
  isMobile = inUserAgent(/android|iphone/i);
  isMobileClient = false;
  isMac = false;
  isWin = false;
  isAndroid = false;
  isIos = false;
  isPad = false;
  isIPad = false;
  isWeb = false;
  isApplet = false;

  init(client: string): void {
    this.client = client;
    this.isMobileClient = client === 'ios' || client === 'android';
    // Replaces the guess from the user agent. An applet counts as mobile without being a mobile
    // client.
    this.isMobile = this.isMobileClient || client === 'applet';
    this.isMac = client === 'mac';
    this.isWin = client === 'win';
    this.isAndroid = client === 'android';
    this.isIos = client === 'ios';
    this.isWeb = client === 'web';
    this.isApplet = client === 'applet';
    // Needs `isMobile` from above, so it has to come after it.
    this.isPad = this.isMobile && inUserAgent(/Pad/);
    this.isIPad = this.isIos && inUserAgent(/Pad/);
  }

  /**
   * Arrow functions keep `this`, so a getter can be passed on by itself.
   */
  getClient = () => this.client;
  getIsMobile = () => this.isMobile;
  getIsMobileClient = () => this.isMobileClient;
  getIsDesktop = () => !this.isMobile;
  getIsPcClient = () => this.isMac || this.isWin;
  getIsMac = () => this.isMac;
  getIsWin = () => this.isWin;
  getIsAndroid = () => this.isAndroid;
  getIsIos = () => this.isIos;
  getIsWeb = () => this.isWeb;
  getIsPad = () => this.isPad;
  getIsIPad = () => this.isIPad;
  getIsApplet = () => this.isApplet;
}

export const platform = new Platform();
