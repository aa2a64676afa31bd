const startsAsJson = (text: string) => text.startsWith('{') || text.startsWith('[');

/** A host hands objects over as JSON text. Text that only looks like JSON stays text. */
export function toObject(value: unknown): unknown {
  if (typeof value !== 'string' || !startsAsJson(value)) return value;
  try {
    return JSON.parse(value);
  } catch {
    return value;
  }
}

/** Commands that take a person's own words, each with the fields of the record that it takes as well. */
export type TextCommands = ReadonlyMap<string, readonly string[]>;

export const pasteFields = ['value', 'values', 'type', 'resources'];

/** Words such as `[1]` are JSON too, and stay what they are. */
export function toRecordOrText(value: unknown, fields: readonly string[]): unknown {
  const parsed = toObject(value);
  return fields.some(field => Object.hasOwn(Object(parsed), field)) ? parsed : value;
}

function argumentText(value: unknown): string {
  if (typeof value === 'object' && value !== null) return JSON.stringify(value, null, 2);
  if (typeof value !== 'string') return String(value);
  const isLiteral = startsAsJson(value) || /^(?:true|false|[\d.]+)$/.test(value);
  return isLiteral ? value : `'${value.replaceAll("'", "\\'")}'`;
}

/** A host call as it would stand in the console; the arguments are redacted before. */
export function callText(label: string, name: string, value?: unknown, extra?: unknown): string {
  const given = [value, extra].slice(0, extra !== undefined ? 2 : value !== undefined ? 1 : 0);
  return `${label}('${name}'${given.map(argument => `, ${argumentText(argument)}`).join('')})`;
}

/** An app that a page's command object hands host calls to. */
export interface HostApp {
  appType?: 'normal' | 'background';
  /** Commands of the page's own `run` that the app answers. */
  runCommands?: readonly string[];
  queries?: readonly string[];
  /** Host commands that a background app takes before the editor gets them. */
  execCommands?: readonly string[];
}

/** Who answers which name. A later app takes over the names of an earlier one. */
export class HostRoutes {
  readonly runCommands = new Map<string, string>();
  readonly queries = new Map<string, string>();
  readonly interceptExecCommands = new Map<string, string>();

  add(appName: string, app: HostApp): void {
    app.appType ??= 'normal';
    for (const name of app.runCommands ?? []) this.runCommands.set(name, appName);
    for (const name of app.queries ?? []) this.queries.set(name, appName);
    if (app.appType === 'background')
      for (const name of app.execCommands ?? []) this.interceptExecCommands.set(name, appName);
  }

  /** The name of the app that answers, or an error that names what nobody answers. */
  find(kind: 'command' | 'query', name: string): string {
    const routes = kind === 'command' ? this.runCommands : this.queries;
    const app = routes.get(name) ?? routes.get('*');
    assert(app, `no app registered to handle ${kind} ${name}`);
    return app;
  }
}

/** Background apps come first: others rely on what they have set up. */
export function inSetupOrder<App extends HostApp>(apps: Iterable<App>): App[] {
  const rank = (app: App) => (app.appType === 'background' ? 0 : 1);
  return [...apps].sort((a, b) => rank(a) - rank(b));
}

export function assert(condition: unknown, message: string): asserts condition {
  if (!condition) throw new Error(`Assert failed: ${message}`);
}
