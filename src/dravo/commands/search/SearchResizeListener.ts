import type { Editor } from '../../base/editor/Editor';
import { BasePlugin } from '../../base/plugins/BasePlugin';

/** In a window of another width the hits stand elsewhere, and so they do once a picture has come or the zoom is another. */
export class SearchResizeListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    super('dravo.listeners.SearchResizeListener');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    const { field, life } = editor;
    const follow = () => document.querySelector('vq-search') && this.handleWindowResize();
    const sizes = new ResizeObserver(follow);
    // What stands before the note moves it.
    for (const element of [field, document.body]) sizes.observe(element);
    life.onEnd(() => sizes.disconnect());
    // A picture that has come moves what is below it, and a wide table what is in it.
    for (const name of ['load', 'scroll']) life.listen(field, name, follow, true);
  }

  override handleWindowResize(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.editor?.queryCommandValue('search'), 300);
  }
}
