import { SingleCommand } from '../../base/plugins/SingleCommand';

interface FieldBounds {
  left: number;
  top: number;
  width: number;
  height: number;
  right: number;
  bottom: number;
  x: number;
  /** From the field's lower edge to the end of the page. */
  y: number;
}

/** Where the note is on the page. */
export class Bounds extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Bounds', 'bounds');
  }

  override queryCommandValue(): FieldBounds {
    const box = this.editor!.field.getBoundingClientRect();
    const { width, height } = box;
    const left = box.left + window.scrollX;
    const top = box.top + window.scrollY;
    const bottom = top + height;
    return {
      left,
      top,
      width,
      height,
      right: left + width,
      bottom,
      x: left,
      y: document.body.scrollHeight - bottom,
    };
  }
}
