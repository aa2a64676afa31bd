/**
 * Local storage, which a web view may have switched off or filled up. What can't be stored is remembered
 * as long as the page lives, so nobody has to care. (Other pages share the real storage: it is never cached.)
 */
const unstored = new Map<string, string | null>();

function change(key: string, value: string | null): boolean {
  try {
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
    unstored.delete(key);
    return true;
  } catch {
    unstored.set(key, value);
    return false;
  }
}

function getItem(key: string): string | null {
  if (unstored.has(key)) return unstored.get(key) ?? null;
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export const localStore = {
  getItem,
  keys(): string[] {
    const remembered = [...unstored.keys()].filter(key => unstored.get(key) !== null);
    try {
      const stored = Object.keys(localStorage).filter(key => !unstored.has(key));
      return [...stored, ...remembered];
    } catch {
      return remembered;
    }
  },
  /** False if only this page will know of it. */
  setItem: (key: string, value: string): boolean => change(key, value),
  removeItem: (key: string): boolean => change(key, null),
  /** What is stored as JSON; nothing if there is none, or it is damaged. */
  getJson(key: string): unknown {
    try {
      return JSON.parse(getItem(key) ?? '') ?? undefined;
    } catch {
      return undefined;
    }
  },
};
