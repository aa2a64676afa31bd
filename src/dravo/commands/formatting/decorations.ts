/*
 * Switches underline and strikethrough on or off over the selection. Executing asks isOn and
 * passes the opposite to formatSelection, so a selection that has the line only in part gets it
 * throughout. The queries use the same isOn, except that underline looks at the surroundings of a
 * link first.
 */
import { closest } from '../../base/dom/walkNodes';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { formatSelection, isFormatOn } from './formatSelection';

/** A line under or through the text. */
class DecorationCommand extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor(
    className: string,
    private readonly decoration: 'underline' | 'strikethrough',
  ) {
    super(className, decoration);
  }

  override execCommand(): true {
    const { editor, decoration } = this;
    formatSelection(editor!, decoration, !this.isOn());
    editor!.dispatchStyleChange();
    return true;
  }

  protected isOn(): boolean {
    return isFormatOn(this.editor!, this.decoration);
  }

  override queryCommandValue(): unknown {
    return this.isOn();
  }
}

export class Strikethrough extends DecorationCommand {
  constructor() {
    super('Strikethrough', 'strikethrough');
  }
}

export class Underline extends DecorationCommand {
  constructor() {
    super('Underline', 'underline');
  }

  /** A link's own line says nothing of the text. */
  override queryCommandValue(): unknown {
    const { editor } = this;
    const range = editor!.getRange();
    // A choice made at the caret outranks what stands around a link: the surroundings are looked
    // at only while this is undefined.
    const chosen = editor!.caretFormat.chosen('underline');
    const around = chosen === undefined && closest(range?.startContainer, 'a')?.parentElement;
    if (around) return String(getComputedStyle(around).textDecoration.includes('underline'));
    return range ? this.isOn() : 'false';
  }
}
