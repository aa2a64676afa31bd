import type { TemplateCollection, TemplateEntry, TemplateItem } from './templateTypes';

const isPending = (entry: TemplateEntry) =>
  entry.pending_create || entry.pending_delete || entry.pending_update || entry.pending_fetch;

/**
 * The collection with the user's own and team templates as the service lists them. What the user
 * changed here and the service hasn't heard yet stays.
 */
export function mergeOwnTemplates(
  fetched: TemplateItem[],
  collection: TemplateCollection,
): TemplateCollection {
  const lastServiceFetch = Date.now();
  const entries = new Map(
    collection.items.filter(entry => entry.public || isPending(entry)).map(entry => [entry.id, entry]),
  );
  for (const template of fetched) {
    const item = { ...template, public: false };
    const known = entries.get(item.guid);
    if (!known) entries.set(item.guid, { id: item.guid, lastServiceFetch, item });
    else if (!known.pending_delete && (known.pending_create || !known.pending_update)) {
      const {
        pending_create: _created,
        pending_fetch: _fetched,
        tmp: _tmp,
        public: _public,
        ...rest
      } = known;
      entries.set(item.guid, { ...rest, lastServiceFetch, item });
    }
  }
  return { ...collection, lastServiceFetch, items: [...entries.values()] };
}

/** The collection with the gallery's templates as the service lists them now. */
export function mergePublicTemplates(
  fetched: TemplateItem[],
  collection: TemplateCollection,
): TemplateCollection {
  const lastPublicServiceFetch = Date.now();
  const before = new Map(
    collection.items.filter(entry => entry.public).map(({ id, item }) => [id, item] as const),
  );
  const items = collection.items.filter(entry => !entry.public);
  for (const template of fetched) {
    const { guid, last_edited_ts } = template;
    const known = before.get(guid);
    // What changed and wasn't fetched yet has still to be fetched.
    const contentChanged = known && (known.contentChanged || known.last_edited_ts !== last_edited_ts);
    const item = { ...template, public: true, ...(known && { contentChanged }) };
    items.push({ id: guid, public: true, lastPublicServiceFetch, item });
  }
  return { ...collection, lastPublicServiceFetch, items };
}
