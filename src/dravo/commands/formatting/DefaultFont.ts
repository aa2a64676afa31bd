import { SingleCommand } from '../../base/plugins/SingleCommand';

interface Font {
  fontFamily?: string;
  fontSize?: string;
  plainTextFont?: string;
}

/** The font of all text that has none of its own, and that of plain text. */
export class DefaultFont extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('DefaultFont', 'setDefaultFont');
  }

  /** A read-only note has no changes to tell. */
  override isSilentCommand(): boolean {
    return this.editor!.readOnly;
  }

  override execCommandInternal(_: string, font?: Font): boolean {
    if (!font) return false;
    const { field, config } = this.editor!;
    const { fontFamily, fontSize, plainTextFont } = font;
    if (plainTextFont) config.defaults.plainTextFont = plainTextFont;
    if (fontFamily) field.style.fontFamily = `"${fontFamily.replace(/["\\]/g, '')}"`;
    if (fontSize) field.style.fontSize = fontSize;
    return true;
  }
}
