import { PLATFORM } from './pageConstants';

/** The client that shows the page; set once, before anything is drawn. */
class PlatformEnvironment {
  platform = '';

  setPlatform(platform = ''): void {
    this.platform = platform;
  }
  getPlatform(): string {
    return this.platform;
  }
  isWeb(): boolean {
    return this.platform === PLATFORM.WEB || this.isZentova();
  }
  isMac(): boolean {
    return this.platform === PLATFORM.MAC;
  }
  isWindows(): boolean {
    return this.platform === PLATFORM.WIN;
  }
  isZentova(): boolean {
    return this.platform === PLATFORM.ZENTOVA;
  }
  isMobileClient(): boolean {
    return isMobile(this.platform);
  }
}

export const env = new PlatformEnvironment();

export const isMobile = (platform: string | undefined): boolean =>
  platform === PLATFORM.ANDROID || platform === PLATFORM.IOS;

/** Where messages show in the page; elsewhere the host shows them. */
export const isDesktopClient = (platform: string | undefined): boolean =>
  platform === PLATFORM.MAC || platform === PLATFORM.WIN;
