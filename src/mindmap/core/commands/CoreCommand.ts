import type { MindMap } from '../MindMap';

/** Answers with true when it acted, and false when it had nothing to act on. */
export type CoreCommand = (core: MindMap, value: any, ...more: any[]) => unknown;

/** The layout of a core that is ready: commands run only then. */
export const layoutOf = (core: MindMap) => core.layout!;

/** Hosts hand records over as JSON text or as they are; what can't be read is nothing. */
export function toRecord(value: unknown): any {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch {
    return undefined;
  }
}
