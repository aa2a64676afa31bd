import { createContext, useContext } from 'react';

export interface OutlineSettings {
  platform: string;
  readonly: boolean;
}

/** What every item needs to know, so that not each has to follow the store for it. */
export const Settings = createContext<OutlineSettings>({ platform: '', readonly: true });

export const useSettings = (): OutlineSettings => useContext(Settings);
