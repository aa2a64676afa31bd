import { boxKindOf } from '../../base/blocks/boxKinds';
import { isListKind } from '../../base/lists/lists';

export const isHeading = (type: string) => /^h[1-6]$/.test(type);

/** What a block can be made. */
export const isTarget = (type: string) =>
  isHeading(type) || isListKind(type) || type === 'p' || type === 'codeblock' || !!boxKindOf(type);

/** Whether blocks of the type turn into others. */
export const isConvertible = (type: string): boolean => type === 'li' || isTarget(type);
