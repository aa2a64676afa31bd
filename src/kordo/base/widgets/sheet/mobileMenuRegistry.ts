import type { FunctionComponent } from 'react';
import type { MobileComponentKey } from '../MobileComponentKeys';

/** Each has properties of its own, which whoever opens the sheet gives it. */
type Load = () => Promise<FunctionComponent<never>>;

/** What the bottom sheet of phones shows, by name; each feature adds what is its own. */
export const mobileMenuRegistry: { [name in MobileComponentKey]?: Load } = {};
