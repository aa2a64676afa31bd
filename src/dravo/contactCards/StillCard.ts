import { BasePlugin } from '../base/plugins/BasePlugin';

/** On paper, in a picture and in a document a card shows its values, and not what they are written and chosen with. */
export class StillCard extends BasePlugin {
  constructor() {
    super('dravo.template.StillCard');
  }

  override drawIntoCopy(copy: HTMLElement): void {
    for (const unseen of copy.querySelectorAll('select, .vq-editable-hidden')) unseen.remove();
    // A picture is drawn from the copies of single fields.
    for (const text of [copy, ...copy.querySelectorAll('.vq-editable')]) {
      text.removeAttribute('contenteditable');
      text.classList.remove('vq-editable-placeholder');
    }
  }
}
