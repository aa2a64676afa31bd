import { SingleCommand } from '../../../base/plugins/SingleCommand';

const components = () => document.querySelector<HTMLElement>('vq-components');

/** Hides what the page shows beside the note, so that only the note is printed. */
export class PrintMode extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('PrintMode', 'printmode');
  }

  override execCommand(_: string, value: unknown): boolean {
    const layer = components();
    if (!layer) return false;
    layer.style.display = value === 'true' ? 'none' : '';
    return true;
  }

  override queryCommandValue(): boolean {
    return components()?.style.display === 'none';
  }
}
