import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import {
  all,
  allPending,
  allPlain,
  allUndecorated,
  canDecorate,
  decorate,
  removeCardMarks,
  setPending,
  undecorate,
} from './richlink';

/** Links to documents are cards in the editor, and links in the note. */
export class RichlinkFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.RichlinkFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    // Only this page makes cards: what calls itself one would be believed at the next save.
    for (const claimed of all(content)) removeCardMarks(claimed);
    if (!this.editor!.config.richlinks.enabled) return;
    const isPasted = this.editor!.context.format === format.CLIPBOARD;
    const found = (isPasted ? allPlain : allUndecorated)(content).filter(canDecorate);
    for (const anchor of found) setPending(anchor, true);
    if (found.length) this.editor!.life.setTimeout(() => this.decoratePending(isPasted), isPasted ? 400 : 0);
  }

  private decoratePending(isPasted: boolean): void {
    const { editor } = this;
    if (!editor) return;
    for (const anchor of allPending(editor.field)) {
      setPending(anchor, false);
      if (isPasted) editor.undoRedo?.updateCurrentState_();
      decorate(anchor, editor);
    }
  }

  override cleanContentsDom(copy: HTMLElement): void {
    for (const anchor of allPending(copy)) setPending(anchor, false);
    for (const card of all(copy)) undecorate(card);
  }
}
