import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import { zeroWidthSpace } from '../../base/dom/emptiness';
import { closest } from '../../base/dom/walkNodes';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { selectRange } from '../../base/range/rangePoints';
import { formatNatively } from './formatNatively';

type Decoration = 'underline' | 'strikethrough';

/** A line under or through the text. */
class DecorationCommand extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor(
    className: string,
    private readonly decoration: Decoration,
    private readonly other: Decoration,
  ) {
    super(className, decoration);
  }

  override execCommand(): boolean {
    const editor = this.editor!;
    const { state } = editor.context.style;
    const range = editor.getRange();
    if (range && !range.collapsed) {
      editor.dispatchBeforeChange();
      formatNatively(editor, this.decoration);
      editor.dispatchChange();
      editor.dispatchStyleChange();
    } else if (state[this.other]) this.decoratePlaceholder();
    else {
      const before = state[this.decoration];
      runBrowserCommand(this.decoration);
      editor.dispatchStyleChange({
        state: { [this.decoration]: !before, [this.other]: Boolean(state[this.other]) },
      });
    }
    return true;
  }

  /** The browser forgets one of two lines at a caret: a character that isn't seen carries both. */
  private decoratePlaceholder(): void {
    const { editor } = this;
    runBrowserCommand('insertText', zeroWidthSpace);
    const caret = editor!.getRange()!;
    const placeholder = document.createRange();
    placeholder.setStart(caret.startContainer, Math.max(caret.startOffset - 1, 0));
    placeholder.setEnd(caret.startContainer, caret.startOffset);
    selectRange(placeholder);
    runBrowserCommand(this.decoration);
    const decorated = editor!.getRange()!.cloneRange();
    decorated.collapse(false);
    selectRange(decorated);
  }

  override queryCommandValue(): unknown {
    return document.queryCommandState(this.decoration);
  }
}

export class Strikethrough extends DecorationCommand {
  constructor() {
    super('Strikethrough', 'strikethrough', 'underline');
  }
}

export class Underline extends DecorationCommand {
  constructor() {
    super('Underline', 'underline', 'strikethrough');
  }

  /** A link's own line says nothing of the text. */
  override queryCommandValue(): unknown {
    const range = this.editor!.getRange();
    const around = closest(range?.startContainer, 'a')?.parentElement;
    if (around) return String(getComputedStyle(around).textDecoration.includes('underline'));
    return range ? super.queryCommandValue() : 'false';
  }
}
