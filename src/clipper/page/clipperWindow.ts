/** The host's answer to a style-sheet request. */
export interface TextResourceResponse {
  /** The address exactly as it was requested. */
  href: string;
  responseText: string;
}

/** The host's object in the clipped page. */
export interface PageClipInterface {
  getResource(href: string): void;
  articleReady(url: string): void;
  clipFailed(): void;
  /** JSON text: the hosts whose pages are clipped as their biggest image. */
  getImageSites(): string;
}

/** Each handler knows the message of its name. */
export type MessageHandlers = Record<string, { handle(message: unknown): void }['handle']>;

/** The bridge through which the clipper's scripts reach the host. */
export interface Bridge {
  handler?: ((response: TextResourceResponse) => void) | null;
  addMessageHandlers(handlers: MessageHandlers): void;
  /** False when the host has refused the message. */
  sendToExtension(message?: { name?: string; href?: string; [field: string]: unknown }): unknown;
  handleResourceResponse?(response: TextResourceResponse): void;
  articleReady?(url: string): void;
  addKeyboardHandlers?(handlers: Record<string, () => void>): void;
  i18n?: { getMessage(key: string): string };
}

/** What the clipper's scripts, evaluated one by one, leave for each other in the clipped page; rooms add their own. */
export interface ClipperGlobals {
  PageClipInterface?: PageClipInterface;
  Browser?: Bridge;
  SAFARI?: boolean;
  OPERA?: boolean;
  YANDEX?: boolean;
  global?: unknown;
  console: unknown;
  startArticleTime?: number;
  articleDetectionTime?: number;
  [name: string]: unknown;
}

export const clipperWindow = globalThis as unknown as ClipperGlobals;

/**
 * Puts a global in place, also where the page has one of that name that can't be assigned. A page that
 * has locked the name keeps it, and the clip fails where it is needed.
 */
export function publish(name: string, value: unknown): void {
  const own = { value, writable: true, enumerable: true, configurable: true };
  // What the page has declared with `var` can only be assigned.
  if (!Reflect.defineProperty(globalThis, name, own) && !Reflect.set(globalThis, name, value))
    console.warn(`The page keeps ${name} to itself`);
}
