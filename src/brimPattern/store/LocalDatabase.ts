import { openDatabase } from './openDatabase';
import type { Database, DatabaseConfig } from './openIndexedDb';

type Fields = Record<string, unknown>;

const instances = new Map<string, LocalDatabase>();

/**
 * A database that is opened when it is first needed, and again after it had to be closed. A collection is a
 * store whose record under the header key holds the fields of the whole; the others are its `items`.
 */
export class LocalDatabase {
  private opened?: Promise<Database>;

  /** A page has one instance for each database. */
  static getStorage<Store extends LocalDatabase>(
    this: new (
      name: string,
    ) => Store,
    name: string,
    kind = 'template',
  ): Store {
    const database = `${name}.${kind}`;
    if (!instances.has(database)) instances.set(database, new this(database));
    return instances.get(database) as Store;
  }

  constructor(
    private readonly name: string,
    private readonly config: DatabaseConfig,
    private readonly headerKey: string | number,
  ) {}

  protected open(): Promise<Database> {
    const forget = () => {
      this.opened = undefined;
    };
    if (!this.opened) {
      this.opened = openDatabase(this.name, this.config, forget);
      this.opened.catch(forget);
    }
    return this.opened;
  }

  protected async read<Value>(store: string, key: IDBValidKey): Promise<Value | undefined> {
    return (await this.open()).getItem<Value>(store, key);
  }

  protected async write(store: string, key: IDBValidKey, value: object): Promise<void> {
    await (await this.open()).setItem(store, key, value);
  }

  protected async readCollection<Collection>(store: string): Promise<Collection> {
    return this.toCollection(store, await (await this.open()).getAll<Fields>(store));
  }

  /** In one step: what others write meanwhile is not lost. */
  protected async changeCollection<Collection extends { items: object[] }>(
    store: string,
    change: (collection: Collection) => Collection,
  ): Promise<void> {
    await (await this.open()).updateAll<Fields>(store, records => {
      const { items, ...fields } = change(this.toCollection(store, records));
      return [{ ...fields, [this.config.stores[store]]: this.headerKey }, ...items];
    });
  }

  private toCollection<Collection>(store: string, records: Fields[]): Collection {
    const key = this.config.stores[store];
    const { [key]: _key, ...fields } = records.find(record => record[key] === this.headerKey) ?? {};
    return { ...fields, items: records.filter(record => record[key] !== this.headerKey) } as Collection;
  }
}
