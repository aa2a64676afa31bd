import { BasePlugin } from '../../base/plugins/BasePlugin';
import { removeOverlay } from './imageSlug';

/** The marks that the host lays over pictures it has found go as soon as the writer does something. */
export class AccentuateListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('dravo.listeners.AccentuateListener');
  }

  override handleSelectionChange(): void {
    const { field, config } = this.editor!;
    if (!config.accentuate.clearOnClickSelector || !this.editor!.getRange()) return;
    for (const image of field.querySelectorAll('img.vq-media')) removeOverlay(image);
  }
}
