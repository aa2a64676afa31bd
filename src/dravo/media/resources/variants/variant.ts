import { android } from './android';
import { generic } from './generic';
import { ios } from './ios';
import { mac } from './mac';
import type { ResourceVariant } from './ResourceVariant';
import { win } from './win';

const variants = new Map<string, ResourceVariant>(Object.entries({ android, generic, ios, mac, win }));
let current: ResourceVariant = generic;

/** How the page's host shows files. */
export const variant = (): ResourceVariant => current;

/** A client without a variant of its own leaves the one that is there. */
export function setClient(client: string): void {
  current = variants.get(client) ?? current;
}
