import { isRecord } from '../../../common/data/isRecord';
import { withoutNulls } from '../../../common/data/withoutNulls';
import type { MindMap } from '../MindMap';

/** Answers with true when it acted, and false when it had nothing to act on. */
export type CoreCommand = (core: MindMap, value: unknown) => unknown;

/** The layout of a core that is ready: commands run only then. */
export const layoutOf = (core: MindMap) => core.layout!;

/** Hosts hand values over as JSON text or as they are; what can't be read is nothing. */
export function readValue(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch {
    return undefined;
  }
}

export function readRecord(value: unknown): Record<string, unknown> | undefined {
  const read = readValue(value);
  return isRecord(read) ? withoutNulls(read) : undefined;
}

export const readText = (value: unknown): string => (typeof value === 'string' ? value : '');
