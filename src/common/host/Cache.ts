import type { Router } from './Router';

/** Keeps fetched data in memory and, where the page may, in the host's cache on disk. */
export class Cache {
  readonly memCache = new Map<string, unknown>();

  constructor(
    private readonly router: Router,
    public diskEnabled = false,
  ) {}

  enableDisk(): void {
    this.diskEnabled = true;
  }

  disableDisk(): void {
    this.diskEnabled = false;
  }

  readMem(href: string): unknown {
    return this.memCache.get(href);
  }

  writeMem(href: string, data: unknown): void {
    this.memCache.set(href, data);
  }

  /** Nothing while the disk is off. */
  async readDiskAsync(href: string): Promise<unknown> {
    if (!this.diskEnabled) return;
    const { data } = await this.router.toHostAsync('getFromCache', { href });
    return data?.data || data;
  }

  writeDisk(href: string, data: unknown): void {
    if (this.diskEnabled) this.router.toHostAsync('saveInCache', { href, data });
  }

  write(href: string, data: unknown): void {
    this.writeMem(href, data);
    this.writeDisk(href, data);
  }
}
