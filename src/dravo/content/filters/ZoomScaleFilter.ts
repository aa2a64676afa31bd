import { BasePlugin } from '../../base/plugins/BasePlugin';

/** The zoom belongs to the view, not to the note. */
export class ZoomScaleFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.ZoomScaleFilter');
  }

  override cleanContentsDom(copy: HTMLElement): void {
    (copy.firstElementChild as HTMLElement | null)?.style?.removeProperty('zoom');
  }
}
