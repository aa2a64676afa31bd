import { createContext, useContext } from 'react';
import type { Edition } from '../Edition';

export interface OutlineSettings {
  platform: string;
  /** By the host, or for the time of a search. */
  readonly: boolean;
  edition: Edition;
}

/** What every item needs to know, so that not each has to follow the store for it. */
export const Settings = createContext<OutlineSettings | undefined>(undefined);

export const useSettings = (): OutlineSettings => useContext(Settings)!;
