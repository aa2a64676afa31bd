import type { AttrSpec } from '../specTypes';

/** Kinds of attributes that recur in the specs. */
export const local: AttrSpec = { default: null };
export const markup: AttrSpec = { default: null, vqml: true };
export const declared: AttrSpec = { default: null, vqml: true, vqStyleAttr: true };
export const declaredWithData: AttrSpec = { ...declared, dataAttr: true };

/** A size or a count: markup holds it as text, hosts and commands may give a number. */
export const orNumber = (spec: AttrSpec): AttrSpec => ({ ...spec, also: ['number'] });
export const orBoolean = (spec: AttrSpec): AttrSpec => ({ ...spec, also: ['boolean'] });

export const wholeNumber = (usual: number, least: number, most: number): AttrSpec => ({
  default: usual,
  allows: value => Number.isInteger(value) && Number(value) >= least && Number(value) <= most,
});

/** Connects a block with the request to the writing assistant that made it. */
export const aiAttributes: Record<string, AttrSpec> = {
  aiRequestId: { default: '', yPrivate: true },
  aiBlockId: { default: '', yPrivate: true },
};

/** The same attribute specs under several names. */
export const each = (spec: AttrSpec, ...names: string[]): Record<string, AttrSpec> =>
  Object.fromEntries(names.map(name => [name, spec]));
