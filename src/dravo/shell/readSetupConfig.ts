import { isRecord } from '../../common/data/isRecord';
import type { SetupConfig } from '../../common/host/mediator/SetupConfig';

type Kind = 'text' | 'list' | { readonly [member: string]: Kind };

const markup = { vqml: 'text', html: 'text' } as const;

/** What the page takes apart. Switches and what it only passes on may be of any kind. */
const expected: Kind = {
  ...markup,
  enabledApps: 'list',
  env: { client: 'text', margin: {} },
  user: { serviceHost: 'text' },
  note: { title: 'text', source: 'text', sourceURL: 'text', contentClass: 'text' },
  rte: {
    ...markup,
    locale: 'text',
    placeholder: 'text',
    imageConfig: {},
    resourceConfig: {},
    layoutManager: {},
    typebehind: {},
    aiConfig: {},
    trackStateChanges: 'list',
    trackValueChanges: 'list',
    trackEnabledChanges: 'list',
  },
  template: markup,
  realtime: {},
  clipboard: {},
  components: {},
  logging: {},
  platform: {},
  templates: {},
};

/** Without these the note would be shown empty, and saved so. */
const holdsNote = /^(?:rte|template|(?:rte\.|template\.)?(?:vqml|html))?$/;

function isOfKind(value: unknown, kind: Kind): boolean {
  if (kind === 'text') return typeof value === 'string';
  return kind === 'list' ? Array.isArray(value) : isRecord(value);
}

function read(value: unknown, kind: Kind | undefined, path: string[]): unknown {
  if (!kind) return value ?? undefined;
  if (!isOfKind(value, kind)) {
    if (value && holdsNote.test(path.join('.'))) throw new TypeError(`unreadable setup ${path.join('.')}`);
    return;
  }
  if (typeof kind === 'string') return value;
  const members = Object.entries(Object(value)).map(([name, member]) => [
    name,
    read(member, Object.hasOwn(kind, name) ? kind[name] : undefined, [...path, name]),
  ]);
  return Object.fromEntries(members.filter(([, member]) => member !== undefined));
}

/** A copy of the host's payload, in which a null or a value of the wrong kind counts as left out. */
export const readSetupConfig = (payload: unknown): SetupConfig => read(payload, expected, []) ?? {};
