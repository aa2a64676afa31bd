import type { MarkType, NodeType } from 'prosemirror-model';
import { addressRuns } from '../../../common/trust/addresses';
import type { KordoNodeSpec } from '../../base/schema/specTypes';

type Attrs = Record<string, any>;

const addresses = [
  'href',
  'src',
  'url',
  'avatar',
  'cite',
  'link',
  'meetingLink',
  'baiduLink',
  'thumbnail',
  'icon',
];
const pictures = /^\s*data:(?:image|audio|video)\//i;

/** Attributes that become names of elements. */
const elementNames: Record<string, (value: unknown) => unknown> = {
  'p.tagName': value => (value === 'p' ? 'p' : 'div'),
  'h.level': value => (Number.isInteger(value) ? Math.min(Math.max(value as number, 1), 6) : 1),
};

function cleanValue(owner: string, name: string, value: unknown): unknown {
  const toName = elementNames[`${owner}.${name}`];
  if (toName) return toName(value);
  const runs = addresses.includes(name) && typeof value === 'string' && addressRuns(value);
  return runs && !(name !== 'href' && pictures.test(value)) ? null : value;
}

function clean(owner: string, attrs: Attrs): Attrs {
  let cleaned = attrs;
  for (const name in attrs) {
    const value = cleanValue(owner, name, attrs[name]);
    if (value === attrs[name]) continue;
    if (cleaned === attrs) cleaned = { ...attrs };
    cleaned[name] = value;
  }
  return cleaned;
}

/** A shared element's attributes without what another client could make this page run. */
export function cleanNodeAttrs({ name, spec }: NodeType, shared: Attrs): Attrs {
  const known: Attrs = {};
  const { attrs = {} } = spec as KordoNodeSpec;
  for (const attribute in shared)
    if (Object.hasOwn(attrs, attribute) && shared[attribute] !== undefined)
      known[attribute] = shared[attribute];
  return clean(name, known);
}

export const cleanMarkAttrs = ({ name }: MarkType, value: unknown): Attrs =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? clean(name, value) : {};
