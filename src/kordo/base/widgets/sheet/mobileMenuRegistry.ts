import type { ComponentType } from 'react';
import type { MobileComponentKey } from '../MobileComponentKeys';

type Load = () => Promise<ComponentType<any>>;

/** What the bottom sheet of phones shows, by name; each feature adds what is its own. */
export const mobileMenuRegistry: { [name in MobileComponentKey]?: Load } = {};
