/*
 * Takes the result of a search for files, keeps it in the shared `searchHits` and draws the tiles
 * concerned again. The drawing reads those lists, so they are set before the first tile is
 * renewed. The query goes the other way: it reads the marks on the tiles in the field, not the
 * lists.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { renewSlug } from '../resources/renewSlug';
import { allResources, dictFromElement } from '../resources/resource';
import { convertMediaToSlug, createMediaFromDict } from '../resources/slugs';
import { searchHits } from './drawTile';

interface FindBlockRequest {
  /** Hashes of the files whose names match. */
  resource?: string[];
  /** Hashes of those that match by what is in them. */
  deepFindResource?: string[];
  clear?: boolean;
}

/**
 * The marks on the element tell what the last drawing showed, which can differ from the lists
 * while a new search comes in.
 */
const isHit = (slug: Element) => slug.matches('[hit-find], [hit-deep-find]');

/** Marks the files that the host's search has found. */
export class FindBlock extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('FindBlock', 'findBlock');
  }

  override execCommand(_: string, request?: FindBlockRequest): true {
    const { resource = [], deepFindResource = [], clear = false } = request ?? {};
    searchHits.findHashList = clear ? null : resource;
    searchHits.deepFindHashList = clear ? null : deepFindResource;
    const found = new Set([...resource, ...deepFindResource]);
    for (const slug of allResources(this.editor!.field)) {
      // Tiles with an old mark are renewed too, or they would keep it. If A was found before and B
      // is now, both are drawn again and C is left alone.
      if (!isHit(slug) && !found.has(slug.dataset.hash ?? '')) continue;
      const known = Object.entries(dictFromElement(slug)).filter(([, value]) => value !== null);
      const dict = { ...Object.fromEntries(known), style: slug.getAttribute('style') ?? undefined };
      renewSlug(slug, convertMediaToSlug(createMediaFromDict(dict), dict, this.editor!));
    }
    return true;
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override queryCommandValue(): { find: string[]; deepFind: string[] } {
    const hashes = (selector: string) => [
      ...new Set(
        allResources(this.editor!.field)
          .filter(slug => slug.matches(selector))
          .map(({ dataset }) => dataset.hash ?? ''),
      ),
    ];
    // A tile with both marks counts as found by content only, and a file that is in the note twice
    // is named once.
    return { find: hashes('[hit-find]:not([hit-deep-find])'), deepFind: hashes('[hit-deep-find]') };
  }
}
