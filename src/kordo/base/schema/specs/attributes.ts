import type { AttrSpec } from '../specTypes';

/** Kinds of attributes that recur in the specs. */
export const local: AttrSpec = { default: null };
export const markup: AttrSpec = { default: null, vqml: true };
export const declared: AttrSpec = { default: null, vqml: true, vqStyleAttr: true };
export const declaredWithData: AttrSpec = { ...declared, dataAttr: true };

/** Connects a block with the request to the writing assistant that made it. */
export const aiAttributes: Record<string, AttrSpec> = {
  aiRequestId: { default: '', yPrivate: true },
  aiBlockId: { default: '', yPrivate: true },
};

/** The same attribute specs under several names. */
export const each = (spec: AttrSpec, ...names: string[]): Record<string, AttrSpec> =>
  Object.fromEntries(names.map(name => [name, spec]));
