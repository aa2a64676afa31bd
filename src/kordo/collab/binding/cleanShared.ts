import type { MarkType, NodeType } from 'prosemirror-model';
import { addressRuns, sourceRuns } from '../../../common/trust/addresses';
import { cleanStyle } from '../../../common/trust/noteStyles';
import type { AttrSpec, Attrs } from '../../base/schema/specTypes';
import { checkedValue } from './checkedValue';

const links = ['href', 'cite', 'link', 'meetingLink', 'baiduLink', 'path'];
const sources = ['src', 'url', 'avatar', 'thumbnail', 'icon'];

function harmless(name: string, value: unknown, level: 'text' | 'block'): unknown {
  if (typeof value !== 'string') return value;
  if (name === 'style') return cleanStyle(value, { level });
  const runs = links.includes(name) ? addressRuns(value) : sources.includes(name) && sourceRuns(value);
  return runs ? undefined : value;
}

/** What is private to a client is never taken from another; what a spec doesn't allow gives way to its default. */
function clean(specs: Record<string, AttrSpec>, shared: Attrs, level: 'text' | 'block'): Attrs {
  const cleaned: Attrs = {};
  for (const name in shared) {
    if (!Object.hasOwn(specs, name) || specs[name].yPrivate) continue;
    const value = harmless(name, checkedValue(specs[name], shared[name]), level);
    if (value !== undefined) cleaned[name] = value;
  }
  return cleaned;
}

/** A shared element's attributes without what this page couldn't draw or save, or would run. */
export const cleanNodeAttrs = ({ spec }: NodeType, shared: Attrs): Attrs =>
  clean(spec.attrs ?? {}, shared, 'block');

export const cleanMarkAttrs = ({ spec }: MarkType, value: unknown): Attrs =>
  typeof value === 'object' && value !== null ? clean(spec.attrs ?? {}, value, 'text') : {};
