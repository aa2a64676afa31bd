import { localStore } from '../../../common/storage/localStore';

const storageKey = 'recentlyUsedColor';
const capacity = 8;

function load(): string[] {
  try {
    const stored = JSON.parse(localStore.getItem(storageKey) ?? '[]');
    return Array.isArray(stored) ? [...new Set<string>(stored)].slice(0, capacity) : [];
  } catch {
    return [];
  }
}

let colours: string[] | undefined;

/** The colours that the user picked last, the newest first. Every picker of the page shows them. */
export const recentColours = (): readonly string[] => {
  colours ??= load();
  return colours;
};

export function rememberColour(colour: string): void {
  colours = [colour, ...recentColours().filter(other => other !== colour)].slice(0, capacity);
  localStore.setItem(storageKey, JSON.stringify(colours));
}
