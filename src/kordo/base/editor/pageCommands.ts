/** The command object that the host drives the page with, as code inside the page uses it. */
export interface PageCommands {
  execCommand(name: string, value?: unknown, extra?: unknown): unknown;
  queryCommandValue(name: string, value?: unknown): unknown;
  queryCommandState(name: string, value?: unknown): unknown;
  queryCommandEnabled(name: string, value?: unknown): unknown;
  run(name: string, ...args: unknown[]): boolean;
  query(name: string, ...args: unknown[]): Promise<unknown>;
  notify(name: string, info?: object): boolean;
}

/** The page global `VQ` after initialisation: runs commands exactly as the host would. */
export function pageCommands(): PageCommands {
  return (globalThis as unknown as { VQ: PageCommands }).VQ;
}
