/*
 * Passes a picture to the page's app under the command "annotations-load": the one that the host
 * describes or else the selected one, whose address, file name and reference are read from its
 * data attributes. It also reports the resource behind the selection.
 */
import type { ResourceDict } from '../../base/editor/EditorContext';
import { pageCommands } from '../../base/host/pageCommands';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { containerElement } from '../../base/range/rangePoints';
import { allResources, toDict } from '../resources/resource';
import { getSelectedImage, isSelected } from './imageSelection';

export interface AnnotationRequest {
  data?: unknown;
  url?: string;
  filename?: string;
  reference?: string;
}

/** Hands a picture to the page's app for annotations. */
export class Annotate extends SingleCommand {
  override readonly activeOnRangeOutsideOfEditor = true;

  constructor() {
    super('Annotate', 'annotate');
  }

  override execCommand(_: string, given?: AnnotationRequest): boolean {
    const { url, filename, reference } = getSelectedImage()?.dataset ?? {};
    // A given request replaces the selected picture's details as a whole; the two are never mixed.
    // Either data or an address is needed, otherwise nothing is sent and the command fails.
    const { data, ...named } = given ?? { url, filename, reference };
    if (data === undefined && !named.url) return false;
    return Boolean(
      pageCommands().run('annotations-load', {
        data,
        url: named.url,
        filename: named.filename,
        reference: named.reference,
      }),
    );
  }

  /** A picture that the host names needs no selection. */
  override queryCommandEnabled(_: string, given?: AnnotationRequest): boolean {
    return Boolean(given) || isSelected(this.editor!.getRange());
  }

  override queryCommandValue(): ResourceDict {
    const range = this.editor!.getRange();
    if (!range || !isSelected(range)) return {};
    // Only a selection with exactly one resource has a value; none or several give an empty
    // object.
    const [slug, ...others] = allResources(containerElement(range));
    return slug && !others.length ? toDict(slug) : {};
  }
}
