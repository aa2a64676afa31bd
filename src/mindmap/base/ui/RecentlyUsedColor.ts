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

let colorStore: string[] | undefined;

/** The colours that the user picked last, the newest first. Every picker of the page shows them. */
export const RecentlyUsedColor = {
  getColorList(): readonly string[] {
    colorStore ??= load();
    return colorStore;
  },

  setColor(colour: string): void {
    const others = RecentlyUsedColor.getColorList().filter(other => other !== colour);
    colorStore = [colour, ...others].slice(0, capacity);
    localStore.setItem(storageKey, JSON.stringify(colorStore));
  },
};
