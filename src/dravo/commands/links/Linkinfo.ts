import { SingleCommand } from '../../base/plugins/SingleCommand';

/** Hands what the host knows of a link to the panel that shows it. */
export class Linkinfo extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Linkinfo', 'linkinfo');
  }

  override execCommand(_: string, info: unknown): true {
    window.dispatchEvent(new CustomEvent('showLinkInfo', { detail: info }));
    return true;
  }
}
