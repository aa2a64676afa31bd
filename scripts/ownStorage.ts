/** Test files run side by side in one browser, and would find what others have stored. */
class OwnStorage {
  [key: string]: unknown;

  get length(): number {
    return Object.keys(this).length;
  }

  key(index: number): string | null {
    return Object.keys(this)[index] ?? null;
  }

  getItem(key: string): string | null {
    return Object.hasOwn(this, key) ? String(this[key]) : null;
  }

  setItem(key: string, value: unknown): void {
    this[key] = String(value);
  }

  removeItem(key: string): void {
    delete this[key];
  }

  clear(): void {
    for (const key of Object.keys(this)) delete this[key];
  }
}

const storage = new OwnStorage();
Object.defineProperties(window, {
  Storage: { configurable: true, value: OwnStorage },
  localStorage: { configurable: true, get: () => storage },
});
