import type { Untie } from '../../../common/note/NoteLife';
import type { NodeView } from '../render/NodeView';
import type { TreeLayout } from '../TreeLayout';

const doubleTapTime = 250;

/** On phones a tap selects its node once no second tap can follow; two taps open its text. */
export class Taps {
  private cancel?: Untie;
  private waiting?: NodeView;

  constructor(private readonly layout: TreeLayout) {}

  tap(view: NodeView, event: MouseEvent): void {
    const { layout } = this;
    if (!this.cancel) {
      this.waiting = view;
      this.cancel = layout.life.setTimeout(() => {
        this.cancel = undefined;
        this.settle();
      }, doubleTapTime);
      return;
    }
    this.forget();
    layout.handler.handleNodeClick(view.node, event, true);
    layout.handler.handleNodeEditStart(view.node, event);
    layout.track({ category: 'mindmap_editor', action: 'double_click_edit', label: 'mode_mindmap' });
  }

  /** A command that follows a tap means the tapped node, not the one that was selected before. */
  settle(): void {
    const { waiting } = this;
    this.waiting = undefined;
    if (waiting) this.layout.handler.handleNodeClick(waiting.node);
  }

  forget(): void {
    this.cancel?.();
    this.cancel = undefined;
    this.waiting = undefined;
  }
}
