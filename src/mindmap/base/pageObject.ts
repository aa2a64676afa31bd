interface PageObject {
  execCommand(name: string, value?: unknown): unknown;
  notifyDelegator?: { notify(name: string, info: object): void };
}

/** What a core asks of the page that shows it. A core that stands alone has none. */
export const pageObject = (): PageObject | undefined => (globalThis as { VQ?: PageObject }).VQ;
