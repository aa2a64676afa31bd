/*
 * Keeps the hashes of a search in the shared searchHits and redraws the tiles whose mark may
 * change. The lists have to be set before the tiles are refreshed. The command's value is read
 * back from the attributes on the tiles, not from the lists, so it tells what is shown at that
 * moment.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { refreshSlug } from '../resources/refreshSlug';
import { allResources, isFileUI } from '../resources/resource';
import { searchHits } from './wideTile';

interface FindBlockRequest {
  /** Hashes of the files whose names match. */
  resource?: string[];
  /** Hashes of those that match by what is in them. */
  deepFindResource?: string[];
  clear?: boolean;
}

const isHit = (slug: Element) => slug.matches('[hit-find], [hit-deep-find]');

/** Marks the files that the host's search has found. */
export class FindBlock extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('FindBlock', 'findBlock');
  }

  override unregisterFieldObject(): void {
    // searchHits belongs to its module and outlives this plugin; without the reset the next editor
    // would start with the hits of the last one.
    searchHits.findHashList = null;
    searchHits.deepFindHashList = null;
    super.unregisterFieldObject();
  }

  override execCommand(_: string, request?: FindBlockRequest): true {
    const { resource = [], deepFindResource = [], clear = false } = request ?? {};
    searchHits.findHashList = clear ? null : resource;
    searchHits.deepFindHashList = clear ? null : deepFindResource;
    // Tiles marked before need a redraw as much as new hits do. If ab12 is marked and ef56 is now
    // found, both are refreshed: one loses its mark, the other gains it.
    const found = new Set([...resource, ...deepFindResource]);
    for (const slug of allResources(this.editor!.field).filter(isFileUI))
      if (isHit(slug) || found.has(slug.dataset.hash ?? '')) refreshSlug(slug, this.editor!);
    return true;
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override queryCommandValue(): { find: string[]; deepFind: string[] } {
    // The Set names a file once even if several tiles show it.
    const hashes = (selector: string) => [
      ...new Set(
        allResources(this.editor!.field)
          .filter(slug => slug.matches(selector))
          .map(({ dataset }) => dataset.hash ?? ''),
      ),
    ];
    // A tile that carries both marks counts as a deep hit.
    return { find: hashes('[hit-find]:not([hit-deep-find])'), deepFind: hashes('[hit-deep-find]') };
  }
}
